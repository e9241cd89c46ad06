import {
  COMMENT_REPLY_STATES,
  type CommentData,
  type CommentFilter,
  type CommentPlatform,
} from '#common/channels/comments.ts'
import { searchedText } from '#common/checks.ts'

const DAY_END = 86_399

/** Parses the value of a date input as local midnight. Undefined if it is no date. */
export function startOfDay(day: string): number | undefined {
  const seconds = new Date(`${day}T00:00:00`).getTime() / 1000
  return Number.isFinite(seconds) ? seconds : undefined
}
export function endOfDay(day: string): number | undefined {
  const seconds = new Date(`${day}T23:59:59`).getTime() / 1000
  return Number.isFinite(seconds) ? seconds : undefined
}

const localDay = new Intl.DateTimeFormat('sv-SE')
/** Formats a time for a date input, in the local time zone. */
export const toDateInputValue = (seconds: number): string =>
  // Years below 1000 occur while a year is being typed.
  localDay.format(seconds * 1000).padStart(10, '0')

function today(): Pick<CommentFilter, 'start' | 'end'> {
  const start = new Date().setHours(0, 0, 0, 0) / 1000
  return { start, end: start + DAY_END }
}

export const defaultCommentFilter = (platform: CommentPlatform): CommentFilter => ({
  platform,
  q: '',
  ...today(),
  channel_ids: [],
  states: [],
})

/**
 * The search request. The tab for videos has no date inputs, so it always searches the current day, even in a window
 * left open overnight.
 */
export const searchOf = (filter: CommentFilter): CommentFilter => ({
  ...filter,
  q: searchedText(filter.q),
  ...(filter.platform === 'wx_video' && today()),
})

export function replyStateLabel(platform: CommentPlatform, data: CommentData): string {
  if (platform === 'xiaohongshu') {
    return { timeout: '已超时', replied: '已回复', unreplied: '未回复' }[data.reply_state] ?? '未回复'
  }
  const answered = [data.public_replied && '评论区回复', data.private_replied && '私信回复'].filter(Boolean)
  return answered.join('、') || (COMMENT_REPLY_STATES.find(([id]) => id === data.reply_state)?.[1] ?? '未回复')
}

const receipts: Record<string, string> = {
  succeeded: '渠道操作已完成',
  unknown: '渠道操作结果待确认，请查询原请求',
  failed: '渠道操作失败',
  cancelled: '渠道操作已取消',
}
/** The platform has refused the reply or interaction. */
export const isRejected = (status: string): boolean => status === 'failed' || status === 'cancelled'
export const receiptText = (status: string): string => receipts[status] ?? '操作已提交，可通过菜单查询回执'

export const commentPlatforms = [
  { platform: 'xiaohongshu', label: '小红书', menu: 'comments_xiaohongshu' },
  { platform: 'wx_video', label: '视频号', menu: 'comments_wx_video' },
] as const
