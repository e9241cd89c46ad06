import type { RecordPage } from '../console/records.ts'

/** What customers write below the shop's notes and videos. */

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
  /** The note or video below which it stands. */
  source_title?: string
  /** Unix seconds. */
  comment_at: number
  reply_state: CommentReplyState
  public_replied?: boolean
  private_replied?: boolean
  /** The commenter's first video was liked, or hearted. */
  fav_status?: boolean
  like_status?: boolean
  /** The commenter has videos of their own. */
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

/** "like" is a heart here; flows and others mean something else by it. */
export type CommentAct = 'public_reply' | 'private_reply' | 'fav' | 'like'
export type CommentAction = { expected_version: number; action: CommentAct; text: string }

/** How an answer or an interaction stands with the platform. */
export type CommentReceipt = { status: string }

export type CommentCustomer = {
  name: string
  conversation_id?: string
  /** Absent where the member may not see customers. */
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
