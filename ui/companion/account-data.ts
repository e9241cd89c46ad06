import { isRecord } from '#common/checks.ts'
import type { DiagnosisSnapshot } from '#common/companion/state.ts'
import { formatBeijingTime, formatLocalDateTime } from '#ui/kit/dates.ts'

const ACTIONS = ['likes', 'comments', 'saves', 'shares'] as const
export type Action = (typeof ACTIONS)[number]
export const actionNames: Record<Action, string> = { likes: '点赞', comments: '评论', saves: '收藏', shares: '分享' }

/** A published work. Null marks a figure that the platform didn't return; it is never treated as 0. */
export type Work = Record<Action | 'views', number | null> & {
  id: string
  title: string
  /** Seconds since the epoch. */
  publishedAt: number | null
}

export const isMetric = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0
export const metricOf = (value: unknown): number | null => (isMetric(value) ? value : null)

const MILLISECONDS_ABOVE = 1_000_000_000_000

/** Normalises a publication time to seconds; platforms return 0 for an unknown one. */
function timeOf(value: unknown): number | null {
  if (!isMetric(value) || value === 0) return null
  return value > MILLISECONDS_ABOVE ? value / 1000 : value
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** Parses the works of a snapshot. */
export const worksOf = ({ works }: Pick<DiagnosisSnapshot, 'works'>): Work[] =>
  works.filter(isRecord).map(({ id, title, publishedAt, likes, comments, saves, shares, views }) => ({
    id: String(id),
    title: textOf(title),
    publishedAt: timeOf(publishedAt),
    likes: metricOf(likes),
    comments: metricOf(comments),
    saves: metricOf(saves),
    shares: metricOf(shares),
    views: metricOf(views),
  }))

export const sumOf = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0)

/** The calendar's store refuses a diagnosis with more works. */
export const MOST_WORKS = 200

/** Appends the next page of works. A repeated work is updated in place. */
export function joinPages(earlier: DiagnosisSnapshot, next: DiagnosisSnapshot): DiagnosisSnapshot {
  const works = [...earlier.works, ...next.works]
  const byId = new Map(works.map(work => [isRecord(work) ? work.id : work, work]))
  return { ...next, works: [...byId.values()].slice(0, MOST_WORKS) }
}

/** An unknown figure shows as a dash. */
export const formatCount = (value: number | null): string => (value === null ? '—' : value.toLocaleString('zh-CN'))

/** The local date of a time in seconds. */
export const formatDay = (seconds: number): string => formatLocalDateTime(seconds).slice(0, 10)

/** Sum and median of a figure over the works that have it: `known` of `total`. */
type Metric = { sum: number | null; median: number | null; known: number; total: number }
type Interactions = Record<Action, number> & { id: string; title: string; total: number }

export type DiagnosisMetrics = Record<Action | 'views', Metric> & {
  sample: number
  /** Only the works for which all four figures are known. */
  interactions: Interactions[]
  engagement: { value: number; works: number; actions: number; views: number } | null
  /** The first and the last publication time, in seconds. */
  period: { from: number; to: number; known: number } | null
}

function medianOf(values: readonly number[]): number | null {
  const sorted = values.toSorted((one, other) => one - other)
  const middle = (sorted.length - 1) / 2
  const [low, high] = [sorted[Math.floor(middle)], sorted[Math.ceil(middle)]]
  return low === undefined || high === undefined ? null : (low + high) / 2
}

function metricOver(works: readonly Work[], name: Action | 'views'): Metric {
  const values = works.map(work => work[name]).filter(isMetric)
  return {
    sum: values.length ? sumOf(values) : null,
    median: medianOf(values),
    known: values.length,
    total: works.length,
  }
}

function interactionsOf({ id, title, likes, comments, saves, shares }: Work): Interactions[] {
  if (likes === null || comments === null || saves === null || shares === null) return []
  return [{ id, title, likes, comments, saves, shares, total: likes + comments + saves + shares }]
}

function engagementOf(works: readonly Work[]): DiagnosisMetrics['engagement'] {
  const counted = works.flatMap(work => interactionsOf(work).map(({ total }) => ({ total, views: work.views ?? 0 })))
  const seen = counted.filter(({ views }) => views > 0)
  if (!seen.length) return null
  const [actions, views] = [sumOf(seen.map(({ total }) => total)), sumOf(seen.map(each => each.views))]
  return { value: actions / views, works: seen.length, actions, views }
}

function periodOf(works: readonly Work[]): DiagnosisMetrics['period'] {
  const times = works.map(({ publishedAt }) => publishedAt).filter(isMetric)
  return times.length ? { from: Math.min(...times), to: Math.max(...times), known: times.length } : null
}

/** Statistics over the captured sample of works, which isn't the whole account. */
export function diagnosisMetrics(snapshot: Pick<DiagnosisSnapshot, 'works'>): DiagnosisMetrics {
  const works = worksOf(snapshot)
  return {
    sample: works.length,
    likes: metricOver(works, 'likes'),
    comments: metricOver(works, 'comments'),
    saves: metricOver(works, 'saves'),
    shares: metricOver(works, 'shares'),
    views: metricOver(works, 'views'),
    interactions: works.flatMap(interactionsOf),
    engagement: engagementOf(works),
    period: periodOf(works),
  }
}

/** The total of each kind of interaction; empty if a work lacks a figure, which would distort the shares. */
export function interactionMix(metrics: DiagnosisMetrics): { name: Action; value: number }[] {
  if (ACTIONS.some(name => metrics[name].known !== metrics.sample)) return []
  return ACTIONS.map(name => ({ name, value: metrics[name].sum ?? 0 })).filter(({ value }) => value > 0)
}

const MOST_DAYS = 10

/** The number of works published on each of the latest days with works, in Beijing time. */
export function cadenceOf(snapshot: Pick<DiagnosisSnapshot, 'works'>): { day: string; count: number }[] {
  const counts = new Map<string, number>()
  for (const { publishedAt } of worksOf(snapshot)) {
    if (publishedAt === null) continue
    const day = formatBeijingTime(publishedAt)
    counts.set(day, (counts.get(day) ?? 0) + 1)
  }
  return [...counts]
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .slice(-MOST_DAYS)
    .map(([day, count]) => ({ day: day.slice(5), count }))
}

type Account = Pick<DiagnosisSnapshot, 'platform'> & { account: { id: string } }

/** The followers of an account at each capture, leaving out captures that only loaded a further page of works. */
export function followerTrend(
  runs: readonly DiagnosisSnapshot[],
  { platform, account }: Account,
): { date: string; followers: number | null }[] {
  const own = runs.filter(run => run.platform === platform && run.account.id === account.id && !run.cursor)
  return own
    .sort((one, other) => one.capturedAt - other.capturedAt)
    .map(run => ({ date: formatLocalDateTime(run.capturedAt), followers: metricOf(run.account.followers) }))
}

/** A statement about the data that the mentor's advice can cite by its id. */
export type DiagnosisFact = { id: string; text: string }

const numbers = new Intl.NumberFormat('zh-CN', { maximumFractionDigits: 2 })
const written = (value: number) => numbers.format(value)

function accountFacts({ account }: DiagnosisSnapshot): DiagnosisFact[] {
  const facts = [
    { id: 'followers', label: '账号主页粉丝', value: account.followers },
    { id: 'account-likes', label: '账号主页累计获赞', value: account.likes },
  ]
  return facts.flatMap(({ id, label, value }) =>
    isMetric(value) ? [{ id, text: `${label} ${written(value)}，来源：账号主页快照` }] : [],
  )
}

function sampleFacts(metrics: DiagnosisMetrics): DiagnosisFact[] {
  const { sample } = metrics
  const facts = ACTIONS.flatMap(action => {
    const { sum, median, known } = metrics[action]
    const label = `样本${actionNames[action]}`
    if (sum === null || median === null) return []
    return [
      { id: `${action}-sum`, text: `${label}合计 ${written(sum)}，${known}/${sample} 条返回有效值` },
      { id: `${action}-median`, text: `${label}中位数 ${written(median)}，口径同上` },
    ]
  })
  return [{ id: 'sample', text: `本次作品样本 ${sample} 条；未覆盖的作品不计入统计` }, ...facts]
}

function commentsPerLike(snapshot: DiagnosisSnapshot): DiagnosisFact[] {
  const works = worksOf(snapshot).filter(({ likes, comments }) => likes !== null && comments !== null)
  const likes = sumOf(works.map(work => work.likes ?? 0))
  const comments = sumOf(works.map(work => work.comments ?? 0))
  if (likes === 0) return []
  const share = written((comments / likes) * 100)
  const base = `${works.length} 条，评论 ${written(comments)}／点赞 ${written(likes)}`
  return [{ id: 'comments-per-like', text: `样本评论／点赞 ${share}%（${base}；不是播放互动率）` }]
}

function likesConcentration(snapshot: DiagnosisSnapshot): DiagnosisFact[] {
  const likes = worksOf(snapshot)
    .map(work => work.likes)
    .filter(isMetric)
    .sort((one, other) => other - one)
  const sum = sumOf(likes)
  if (sum === 0) return []
  const count = Math.max(1, Math.ceil(likes.length / 5))
  const share = written((sumOf(likes.slice(0, count)) / sum) * 100)
  const text = `样本前 ${count} 条贡献点赞占比 ${share}%（含置顶／较早作品，不能直接推断近期流量依赖）`
  return [{ id: 'likes-concentration', text }]
}

/** All facts that the mentor may cite. Figures that the platform didn't return yield none. */
export const diagnosisFacts = (snapshot: DiagnosisSnapshot, metrics: DiagnosisMetrics): DiagnosisFact[] => [
  ...accountFacts(snapshot),
  ...sampleFacts(metrics),
  ...commentsPerLike(snapshot),
  ...likesConcentration(snapshot),
  ...(metrics.engagement
    ? []
    : [
        {
          id: 'views-unavailable',
          text: '缺少同作品的完整播放与互动分母，不能计算播放互动率、完播率或涨粉转化。',
        },
      ]),
]
