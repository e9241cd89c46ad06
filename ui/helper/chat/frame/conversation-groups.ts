/*
 * Sorts conversations into titled groups for display. Each row goes to the first of the ordered
 * rules in `places` that accepts it, and titles without rows are left out.
 */
import type { SessionRow } from '#common/agent/wire.ts'

export type Group = { title: string; rows: readonly SessionRow[] }

const day = 24 * 60 * 60 * 1000

/** Pinned ones first, then by the day of the last change. */
export function groupsOf(rows: readonly SessionRow[], now: number): Group[] {
  const midnight = new Date(now).setHours(0, 0, 0, 0)
  // A pinned row changed today fits several rules and lands under the first. With midnight on the
  // 10th, the widest date limit is the 4th: seven days, counting today.
  const places: [string, (row: SessionRow) => boolean][] = [
    ['置顶', ({ pinned }) => pinned],
    ['今天', ({ updatedAt }) => updatedAt >= midnight],
    ['昨天', ({ updatedAt }) => updatedAt >= midnight - day],
    ['最近 7 天', ({ updatedAt }) => updatedAt >= midnight - 6 * day],
    ['更早', () => true],
  ]
  const groups = new Map<string, SessionRow[]>()
  for (const row of [...rows].sort((one, other) => other.updatedAt - one.updatedAt)) {
    const [title = ''] = places.find(([, fits]) => fits(row)) ?? []
    groups.set(title, [...(groups.get(title) ?? []), row])
  }
  return places.flatMap(([title]) => {
    const found = groups.get(title)
    return found ? { title, rows: found } : []
  })
}
