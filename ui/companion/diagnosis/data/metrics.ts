/*
 * Computes sums, medians, engagement and the publication period of a snapshot's works. `worksOf`
 * first brings the raw records into one form in which a missing figure is null, and the helpers
 * then leave nulls out instead of counting them as 0. `interactionMix` works on the finished
 * metrics.
 */
import type { DiagnosisSnapshot } from '#common/companion/state.ts'
import { ACTIONS, type Action, isMetric, sumOf, type Work, worksOf } from './works.ts'

/** One figure over the works that have it: `known` of `total`. */
export type Metric = { sum: number | null; median: number | null; known: number; total: number }
type Interactions = Record<Action, number> & { id: string; title: string; total: number }

export type DiagnosisMetrics = Record<Action | 'views', Metric> & {
  sample: number
  /** The works that have all four figures. */
  interactions: Interactions[]
  /**
   * `value` is a fraction, not a percentage. Null if no work has all four figures and views above
   * 0.
   */
  engagement: { value: number; works: number; actions: number; views: number } | null
  /** The first and the last publication, in seconds. */
  period: { from: number; to: number; known: number } | null
}

function medianOf(values: readonly number[]): number | null {
  const sorted = values.toSorted((one, other) => one - other)
  // Falls between two positions for an even count: 3, 5, 7, 9 give 1.5, so low is 5, high is 7 and
  // the median 6. For an odd count both are the same element.
  const middle = (sorted.length - 1) / 2
  const [low, high] = [sorted[Math.floor(middle)], sorted[Math.ceil(middle)]]
  // Only an empty list gets undefined here.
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

/**
 * Returns a list of one or none, so that `flatMap` drops incomplete works.
 */
function interactionsOf({ id, title, likes, comments, saves, shares }: Work): Interactions[] {
  if (likes === null || comments === null || saves === null || shares === null) return []
  return [{ id, title, likes, comments, saves, shares, total: likes + comments + saves + shares }]
}

function engagementOf(works: readonly Work[]): DiagnosisMetrics['engagement'] {
  // Missing views become 0 and fall out on the next line, together with works that have no views.
  const counted = works.flatMap(work => interactionsOf(work).map(({ total }) => ({ total, views: work.views ?? 0 })))
  const seen = counted.filter(({ views }) => views > 0)
  if (!seen.length) return null
  const [actions, views] = [sumOf(seen.map(({ total }) => total)), sumOf(seen.map(each => each.views))]
  // A ratio of sums, so works with many views weigh more: 10/100 and 30/900 give 40/1000 = 0.04.
  return { value: actions / views, works: seen.length, actions, views }
}

function periodOf(works: readonly Work[]): DiagnosisMetrics['period'] {
  const times = works.map(({ publishedAt }) => publishedAt).filter(isMetric)
  // Without the length check, an empty list would yield infinite bounds.
  return times.length ? { from: Math.min(...times), to: Math.max(...times), known: times.length } : null
}

/** What can be said of the returned works, and of nothing else. */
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

/** The parts of all interactions; none while a figure is missing somewhere, which would distort the others. */
export function interactionMix(metrics: DiagnosisMetrics): { name: Action; value: number }[] {
  // If 9 of 10 works have saves, the result is empty. An empty sample passes this check, but its
  // sums count as 0 and are filtered out.
  if (ACTIONS.some(name => metrics[name].known !== metrics.sample)) return []
  return ACTIONS.map(name => ({ name, value: metrics[name].sum ?? 0 })).filter(({ value }) => value > 0)
}
