import {
  type AuthorizationRecord,
  finishedSyncs,
  type GrowthAccount,
  type ManualArticle,
  type SyncReceipt,
} from '#common/articles/records.ts'

type Sync = Pick<SyncReceipt, 'state'>

/** The draft may still be created, so a further sync of the article could create a duplicate. */
export const isUnfinished = ({ state }: Sync) => !finishedSyncs.includes(state)

/** Whether to poll the sync: one that was never submitted makes no progress until the user retries it. */
export const isMoving = (sync: Sync) => isUnfinished(sync) && sync.state !== 'not_submitted'

/** The action that a sync in this state offers to the user. */
export const nextFor = ({ state }: Sync): 'check' | 'retry' | 'copy' | null => {
  if (state === 'unknown' || state === 'verifying') return 'check'
  if (state === 'failed' || state === 'not_submitted') return 'retry'
  return state === 'conflict' || state === 'missing' ? 'copy' : null
}

/**
 * How the article's latest changes get into its draft, if this sync is of an earlier revision; "" otherwise. A further
 * draft is made of the present text anyway.
 */
export function wayForChanges(sync: Pick<SyncReceipt, 'state' | 'revisionId'>, revisionId: string): string {
  if (sync.revisionId === revisionId || nextFor(sync) === 'copy') return ''
  return `请${isUnfinished(sync) ? '等这次同步结束' : '关闭这里'}，再点一次“同步到微信”`
}

/** The newest binding whose QR code can still be scanned. */
export const newestPending = (authorizations: readonly AuthorizationRecord[], now: number) =>
  authorizations.findLast(({ status, expiresAt }) => status === 'pending' && expiresAt * 1000 > now) ?? null

export const bindingEnd = ({ status, message }: AuthorizationRecord) =>
  status === 'expired' ? '二维码已过期，请重新扫码' : message || '授权已结束'

const manualFields = [
  'title',
  'publishedAt',
  'reads',
  'summary',
  'author',
  'watching',
  'likes',
  'comments',
  'url',
] as const

/** The form of one recorded article: all values are strings. */
export type ManualForm = { id?: string } & Record<(typeof manualFields)[number], string>

const twoDigits = (value: number) => String(value).padStart(2, '0')
const dayOf = (date: Date) => `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`

function manualForm(stored: Partial<ManualArticle>): ManualForm {
  const texts = Object.fromEntries(manualFields.map(field => [field, String(stored[field] ?? '')]))
  return { ...(texts as Omit<ManualForm, 'id'>), ...(stored.id && { id: stored.id }) }
}

export const todaysForm = () => manualForm({ publishedAt: dayOf(new Date()) })

export const manualForms = (account: GrowthAccount | undefined): ManualForm[] =>
  account?.manualArticles?.length ? account.manualArticles.map(manualForm) : [todaysForm()]

const count = (value: number | null | undefined) => value ?? '—'

/** Parses a date without a time as local time; `new Date` would take it as UTC. */
const localDay = (text: string) =>
  new Date(/^\d{4}-\d\d-\d\d$/.test(text) ? `${text}T00:00` : text).toLocaleDateString('zh-CN')

/** Date and figures of a recorded article, in one line. */
export const manualLine = ({ publishedAt, reads, likes, watching, comments }: ManualArticle) =>
  `${localDay(publishedAt)} · 阅读 ${count(reads)} · 点赞 ${count(likes)} · 在看 ${count(watching)} · 评论 ${count(comments)}`
