/*
 * Describes the requests for dashboard, reports and usage, including usage exports. `isSpan` is
 * shared by the usage query and the export body, each time behind an exact check of the two
 * members.
 */
import type { ExportFile, ExportTask } from '../../../console/customers.ts'
import type { DashboardData, ReportData, UsageData } from '../../../console/figures.ts'
import { sparse } from '../../answers/shapes.ts'
import { exactly, flag, list, whole } from '../../request-checks.ts'
import { bare } from '../../request-rows.ts'
import { both, type ConsoleRows, change, id, once, second, secondNumber } from './forms.ts'

/**
 * 31,536,000 seconds. A range that covers a whole leap year is a day longer and is refused.
 */
const year = 365 * 86_400
/** A time range in seconds, at most one year long. */
const isSpan = (value: unknown) => {
  // Queries bring texts and bodies bring numbers, hence both types. The cast relies on the exact
  // check that runs before.
  const { start, end } = value as { start: string | number; end: string | number }
  // Compared as numbers, because as texts `100` would sort before `99`. Equal ends pass as an
  // empty range.
  return Number(end) >= Number(start) && Number(end) - Number(start) <= year
}

/** Dashboard, reports and usage. */
export const figures = {
  'GET /dashboard': { ...bare, answer: sparse<DashboardData>() },
  'GET /reports/resources': { ...bare, answer: sparse<{ items: { id: string; name: string }[] }>() },
  'POST /reports': {
    ...change(
      exactly({
        current_start_time: secondNumber,
        current_end_time: secondNumber,
        previous_start_time: secondNumber,
        previous_end_time: secondNumber,
        sub_sources: list(id, 0, 100),
      }),
    ),
    answer: sparse<ReportData>(),
  },

  'GET /usage': {
    ...bare,
    query: both(exactly({ start: second, end: second }), isSpan),
    answer: sparse<UsageData>(),
  },
  'GET /usage/features': bare,
  'PUT /usage/features': change(exactly({ image_understanding: flag, expected_version: whole(0) })),
  'GET /usage/exports': { ...bare, answer: sparse<{ items: ExportTask[] }>() },
  'POST /usage/exports': {
    ...once(both(exactly({ start: secondNumber, end: secondNumber }), isSpan)),
    answer: sparse<ExportTask>(),
  },
  'GET /usage/exports/<id>/download': { ...bare, answer: sparse<ExportFile>() },
} as const satisfies ConsoleRows
