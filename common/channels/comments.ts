import type { RecordPage } from '../console/records.ts'

/** Comments on the shop's notes and videos. */

export type CommentPlatform = 'xiaohongshu' | 'wx_video'

export const COMMENT_REPLY_STATES = [
  ['unreplied', '未回复'],
  ['replied', '已回复'],
  ['timeout', '超时未回复'],
] as const
type CommentReplyState = (typeof COMMENT_REPLY_STATES)[number][0]

export type CommentData = {
  channel_id: string
  customer_name: string
  text: string
  /** The title of the commented note or video. */
  source_title?: string
  /** Unix seconds. */
  comment_at: number
  reply_state: CommentReplyState
  public_replied?: boolean
  private_replied?: boolean
  /** Whether the shop has liked or hearted the commenter's first video. */
  fav_status?: boolean
  like_status?: boolean
  /** The commenter has published videos. */
  has_finder?: boolean
}
export type CommentItem = { id: string; version: number; data: CommentData }
export type CommentPage = RecordPage<CommentItem>

export type CommentFilter = {
  platform: CommentPlatform
  q: string
  start: number
  end: number
  channel_ids: string[]
  states: CommentReplyState[]
}

/** Here "fav" is a like and "like" is a heart, as in the cloud's API. */
export type CommentAct = 'public_reply' | 'private_reply' | 'fav' | 'like'
export type CommentAction = { expected_version: number; action: CommentAct; text: string }

/** The state of a reply or an interaction on the platform. */
export type CommentReceipt = { status: string }

export type CommentCustomer = {
  name: string
  conversation_id?: string
  /** Absent if the member may not see customers. */
  customer?: {
    data: {
      is_lead?: boolean
      phone?: string
      wechat?: string
      tags?: string[]
      fields?: Partial<Record<'phone' | 'wechat' | 'remark_name' | 'description', string>>
    }
  }
}
