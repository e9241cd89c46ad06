import type { DiagnosisSnapshot } from '#common/companion/state.ts'
import { formatBeijingTime, formatLocalDateTime } from '#ui/kit/dates.ts'
import { metricOf, worksOf } from './works.ts'

const MOST_DAYS = 10

/** How many of the works came out on each of the latest days, in Beijing. */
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

/** The followers of one account at each capture. A further page of works is no capture of its own. */
export function followerTrend(
  runs: readonly DiagnosisSnapshot[],
  { platform, account }: Account,
): { date: string; followers: number | null }[] {
  const own = runs.filter(run => run.platform === platform && run.account.id === account.id && !run.cursor)
  return own
    .sort((one, other) => one.capturedAt - other.capturedAt)
    .map(run => ({ date: formatLocalDateTime(run.capturedAt), followers: metricOf(run.account.followers) }))
}
