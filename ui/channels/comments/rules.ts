import {
  COMMENT_REPLY_STATES,
  type CommentData,
  type CommentFilter,
  type CommentPlatform,
} from '#common/channels/comments.ts'

const DAY_END = 86_399

/** Local midnight of a day that a date field gives; undefined for what is no day. */
export function startOfDay(day: string): number | undefined {
  const seconds = new Date(`${day}T00:00:00`).getTime() / 1000
  return Number.isFinite(seconds) ? seconds : undefined
}
export function endOfDay(day: string): number | undefined {
  const seconds = new Date(`${day}T23:59:59`).getTime() / 1000
  return Number.isFinite(seconds) ? seconds : undefined
}

const localDay = new Intl.DateTimeFormat('sv-SE')
/** The day as a date field shows it, on this computer's calendar. */
export const toDateInputValue = (seconds: number): string =>
  // While a year is typed it is one of the first centuries.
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

/** What is asked for. The videos' page shows no days: a window left open over midnight would stay with yesterday. */
export const searchOf = (filter: CommentFilter): CommentFilter =>
  filter.platform === 'wx_video' ? { ...filter, ...today() } : filter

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
/** The channel has said no: nothing was answered or liked. */
export const isTurnedDown = (status: string): boolean => status === 'failed' || status === 'cancelled'
export const receiptText = (status: string): string => receipts[status] ?? '操作已提交，可通过菜单查询回执'

export const commentPlatforms = [
  { platform: 'xiaohongshu', label: '小红书', menu: 'comments_xiaohongshu' },
  { platform: 'wx_video', label: '视频号', menu: 'comments_wx_video' },
] as const
