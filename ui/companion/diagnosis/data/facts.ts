/*
 * Words a snapshot and its metrics as short statements with fixed ids. Each helper returns a list
 * that may be empty, and `diagnosisFacts` joins the lists in a fixed order. Sums and medians are
 * taken from the finished metrics, whereas the two ratios go back to the single works.
 */
import type { DiagnosisSnapshot } from '#common/companion/state.ts'
import type { DiagnosisMetrics } from './metrics.ts'
import { ACTIONS, actionNames, isMetric, sumOf, worksOf } from './works.ts'

/** Something about the data that an advice may lean on, by its id. */
export type DiagnosisFact = { id: string; text: string }

const numbers = new Intl.NumberFormat('zh-CN', { maximumFractionDigits: 2 })
const written = (value: number) => numbers.format(value)

function accountFacts({ account }: DiagnosisSnapshot): DiagnosisFact[] {
  const facts = [
    { id: 'followers', label: '账号主页粉丝', value: account.followers },
    { id: 'account-likes', label: '账号主页累计获赞', value: account.likes },
  ]
  // A value of 0 passes `isMetric` and is stated; a missing or negative one is left out.
  return facts.flatMap(({ id, label, value }) =>
    isMetric(value) ? [{ id, text: `${label} ${written(value)}，来源：账号主页快照` }] : [],
  )
}

function sampleFacts(metrics: DiagnosisMetrics): DiagnosisFact[] {
  const { sample } = metrics
  const facts = ACTIONS.flatMap(action => {
    const { sum, median, known } = metrics[action]
    const label = `样本${actionNames[action]}`
    // Both are null together, namely when no work has this figure; checking both satisfies the
    // types.
    if (sum === null || median === null) return []
    return [
      { id: `${action}-sum`, text: `${label}合计 ${written(sum)}，${known}/${sample} 条返回有效值` },
      { id: `${action}-median`, text: `${label}中位数 ${written(median)}，口径同上` },
    ]
  })
  return [{ id: 'sample', text: `本次作品样本 ${sample} 条；未覆盖的作品不计入统计` }, ...facts]
}

function commentsPerLike(snapshot: DiagnosisSnapshot): DiagnosisFact[] {
  // Both sums must cover the same works, or the ratio would compare different sets. After this
  // filter the `?? 0` below only serves the types.
  const works = worksOf(snapshot).filter(({ likes, comments }) => likes !== null && comments !== null)
  const likes = sumOf(works.map(work => work.likes ?? 0))
  const comments = sumOf(works.map(work => work.comments ?? 0))
  // Also covers an empty list. With 40 comments and 800 likes the share is 5%.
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
  // The top fifth, rounded up: 12 works with known likes give 3. For likes of 50, 20, 10, 10 and
  // 10 the count is 1 and the share 50%.
  const count = Math.max(1, Math.ceil(likes.length / 5))
  const share = written((sumOf(likes.slice(0, count)) / sum) * 100)
  const text = `样本前 ${count} 条贡献点赞占比 ${share}%（含置顶／较早作品，不能直接推断近期流量依赖）`
  return [{ id: 'likes-concentration', text }]
}

/** All that may be said of an account's data. What the platform hasn't returned yields no fact. */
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
