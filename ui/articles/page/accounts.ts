import {
  type AuthorizationRecord,
  finishedSyncs,
  type GrowthAccount,
  type ManualArticle,
  type SyncReceipt,
} from '#common/articles/records.ts'

type Sync = Pick<SyncReceipt, 'state'>

/** Its draft may still come into being: another sync of the article would make a second one. */
export const isUnfinished = ({ state }: Sync) => !finishedSyncs.includes(state)

/** Goes on by itself; one that was never sent waits for the user. */
export const isMoving = (sync: Sync) => isUnfinished(sync) && sync.state !== 'not_submitted'

/** What the user can do about a sync in this state. */
export const nextFor = ({ state }: Sync): 'check' | 'retry' | 'copy' | null => {
  if (state === 'unknown' || state === 'verifying') return 'check'
  if (state === 'failed' || state === 'not_submitted') return 'retry'
  return state === 'conflict' || state === 'missing' ? 'copy' : null
}

/** The binding that still waits for a scan. */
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

/** One past article as its form holds it: everything is text. */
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

/** A day without a time is that day here, and not in Greenwich. */
const localDay = (text: string) =>
  new Date(/^\d{4}-\d\d-\d\d$/.test(text) ? `${text}T00:00` : text).toLocaleDateString('zh-CN')

/** The line below a past article's title. */
export const manualLine = ({ publishedAt, reads, likes, watching, comments }: ManualArticle) =>
  `${localDay(publishedAt)} · 阅读 ${count(reads)} · 点赞 ${count(likes)} · 在看 ${count(watching)} · 评论 ${count(comments)}`
