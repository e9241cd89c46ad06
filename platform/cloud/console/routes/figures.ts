/*
 * Computes the dashboard, the reports and the usage tables from stored conversations on each
 * request. A request is first turned into a span of seconds; the helpers of the figures module
 * collect the facts in it, and the functions here arrange them by day, by account or as totals.
 * The usage table also feeds the background export, so page and file share one calculation. The
 * only setting written here is the one for understanding images, which is guarded by a version
 * number.
 */
import type { PlainRecord } from '#common/checks.ts'
import {
  type DashboardData,
  type ReportData,
  type ReportRange,
  type UsageData,
  usageSeries,
} from '#common/console/figures.ts'
import type { Core } from '../../core/core.ts'
import { checkVersion, type Route, refusal } from '../../core/route.ts'
import type { OnRequest } from '../console-route.ts'
import { DAY, dateOf, dayOf, startOf } from '../days.ts'
import { byDay, conversationFigures, factsIn, leadsIn, periodOf, type Span, usageOf } from '../figures.ts'
import { type Access, menusOf } from '../permissions.ts'
import type { Records, Session } from '../records.ts'
import type { Workspaces } from '../workspaces.ts'
import { exportRoutes } from './exports.ts'

/**
 * Both ends of a span count as inside, hence the minus one: a day ends one second before the next
 * one starts, and no second belongs to two days.
 */
const spanOfDay = (day: number): Span => ({ start: startOf(day), end: startOf(day + 1) - 1 })

/** The AI staff's figures of a day. */
function metricsOf(records: Records, day: number) {
  const facts = factsIn(records, spanOfDay(day)).filter(({ byStaff }) => byStaff)
  // New leads count only when the customer also had a staff conversation on that day. A customer
  // with two such conversations adds two to ai_conv_cnt but at most one to
  // new_resource_client_cnt.
  const met = new Set(facts.map(({ customer }) => customer))
  return {
    ai_conv_cnt: facts.length,
    ai_msg_cnt: usageOf(facts).ai_reply,
    new_resource_client_cnt: leadsIn(records, spanOfDay(day)).filter(({ id }) => met.has(id)).length,
    has_resource_conv_cnt: facts.filter(({ lead }) => lead).length,
  }
}

/** The figures by account. */
const channelsOf = (records: Records, span: Span) =>
  records.list('channel').map(({ id, data }) => {
    // The account list of the incoming span is replaced by this one account, so a caller that
    // wants fewer accounts has to filter the result.
    const { conv_data, customer_data } = periodOf(records, { ...span, accounts: [id] })
    return {
      id,
      platform: String(data.platform),
      new_lead_count: customer_data.new_lead_count ?? 0,
      opened_count: conv_data.opened_count?.total ?? 0,
      resource_count: conv_data.resource_count?.total ?? 0,
    }
  })

const trendOf = (records: Records, span: Span) =>
  byDay(records, span, facts => ({ conv_data: conversationFigures(facts) }))

function dashboardOf({ records, me, now }: Session, canReport: boolean): DashboardData {
  // The dashboard stops at the last complete day, so its figures don't move with today's
  // conversations. With yesterday as day 100, the metrics compare days 100 and 99, and the trend
  // covers the seven days 94 to 100.
  const yesterday = dayOf(now / 1000) - 1
  const span = spanOfDay(yesterday)
  // Starts at 0 to take in the whole history, but ends with yesterday like the other figures.
  const all = factsIn(records, { start: 0, end: span.end })
  return {
    display_name: me.name,
    date: dateOf(span.start),
    can_report: canReport,
    metrics: metricsOf(records, yesterday),
    previous_metrics: metricsOf(records, yesterday - 1),
    daily: { conv_data: conversationFigures(factsIn(records, span)) },
    trend: trendOf(records, { start: startOf(yesterday - 6), end: span.end }),
    channels: channelsOf(records, span),
    channel_count: records.list('channel').length,
    cumulative: {
      conversation_count: all.length,
      resource_client_cnt: leadsIn(records, { start: 0, end: span.end }).length,
      pure_ai_conv_cnt: all.filter(({ mode }) => mode === 'smart_reply').length,
      ai_task_cnt: 0,
      automation_run_cnt: 0,
    },
  }
}

function reportOf({ records }: Session, range: ReportRange, online: number): ReportData {
  const accounts = range.sub_sources
  const span = { start: range.current_start_time, end: range.current_end_time, accounts }
  // Exactly 366 days still pass, which leaves room for a leap year.
  if (span.end < span.start || span.end - span.start > 366 * DAY) throw refusal(422, '日期范围最多为一年')
  // An empty account list stands for all accounts. The channels need their own filter below
  // because channelsOf ignores the accounts in the span.
  return {
    current: periodOf(records, span),
    previous: periodOf(records, { start: range.previous_start_time, end: range.previous_end_time, accounts }),
    trend: trendOf(records, span),
    channels: channelsOf(records, span).filter(({ id }) => !accounts.length || accounts.includes(id)),
    online_count: online,
  }
}

/**
 * Flattens each day into one row per resource, in the order of usageSeries, with the day order of
 * byDay reversed. Zero amounts are dropped: a day with 3 of one resource and 0 of another gives a
 * single row.
 */
const detailsOf = (records: Records, span: Span): UsageData['details'] =>
  byDay(records, span, usageOf)
    .reverse()
    .flatMap(({ date, ...used }) =>
      usageSeries.map(([resource, name]) => ({ resource, name, quantity: used[resource], date })),
    )
    .filter(({ quantity }) => quantity > 0)

const usageFeatures = (records: Records) => {
  const row = records.list('features')[0]
  // Without a stored row the version is 0 and image understanding is on; only a stored false turns
  // it off.
  const view = {
    version: row?.version ?? 0,
    image_understanding: row?.data.image_understanding !== false,
    can_edit: true,
  }
  return { row, view }
}

/**
 * Takes a reader instead of an object because the page passes its span in the query and the export
 * passes it in the body.
 */
const spanOf = (read: (name: string) => unknown): Span => ({ start: Number(read('start')), end: Number(read('end')) })

/** Dashboard, report and usage, computed from the stored conversations. */
export const figureRoutes = (
  on: OnRequest,
  core: Pick<Core, 'jobs' | 'clock'>,
  { workspaces, access }: { workspaces: Workspaces; access: Access },
): Route[] => [
  on('GET', '/dashboard', session => dashboardOf(session, menusOf(session, access).includes('reports'))),
  on('GET', '/reports/resources', ({ records }) => ({
    items: records.list('channel').map(({ id, name }) => ({ id, name })),
  })),
  on('POST', '/reports', (session, { body }) =>
    reportOf(session, body as ReportRange, session.records.list('member').filter(workspaces.isOnline).length),
  ),
  on('GET', '/usage', ({ records }, { query }): UsageData => {
    const span = spanOf(name => query.get(name))
    return {
      features: usageFeatures(records).view,
      trend: byDay(records, span, usageOf),
      details: detailsOf(records, span),
      totals: usageOf(factsIn(records, span)),
    }
  }),
  on('GET', '/usage/features', ({ records }) => usageFeatures(records).view),
  on('PUT', '/usage/features', ({ records }, { body }) => {
    const { row, view } = usageFeatures(records)
    // The first save has no row yet, so the client sends the version 0 it was shown.
    checkVersion(body.expected_version, view.version)
    const data = { image_understanding: body.image_understanding }
    if (row) records.save(row, row.version, { data })
    else records.add('features', '', data)
    // Reads again so that the answer carries the version after the write, which the client needs
    // for its next change.
    return usageFeatures(records).view
  }),
  ...exportRoutes(on, core, workspaces.recordsOf, {
    kind: 'usage',
    path: '/usage/exports',
    // Runs when the export job finishes, with the body stored at its creation: the dates are those
    // asked for, the figures those of that later moment.
    rows: (records: Records, body: PlainRecord) => [
      ['日期', '资源', '用量'],
      ...detailsOf(
        records,
        spanOf(name => body[name]),
      ).map(({ date, name, quantity }) => [date, name, quantity]),
    ],
  }),
]
