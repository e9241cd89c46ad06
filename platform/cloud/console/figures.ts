/*
 * Reduces conversations to plain facts and adds these up into counts, rates, reply times, daily
 * entries and usage. `factsIn` picks the conversations by the time they began and by account, and
 * the functions after it work on that list without going back to the messages. Leads and new
 * customers are the exception: they come from the customer rows, by their own times, and so
 * needn't match the conversations of the same span.
 */
import type { ConversationMessage } from '#common/console/conversations.ts'
import type {
  ConversationFigures,
  EfficiencyFigures,
  ReportMetric,
  ReportMode,
  ReportPeriod,
  UsageKey,
} from '#common/console/figures.ts'
import { dateOf, dayOf, startOf } from './days.ts'
import { isOpen } from './inbox/talks.ts'
import type { Records, Row } from './records.ts'

export type Span = { start: number; end: number; accounts?: readonly string[] }

/** The label of the platform's automatic replies. */
export const PLATFORM_ANSWER = '平台自动回复'

const modes = ['manual', 'smart_reply', 'collaboration', 'platform'] as const
/**
 * Both ends belong to the span, so two spans that share a boundary second would both count it. A
 * missing time is in no span.
 */
const within = (at: number | undefined, { start, end }: Span) => at !== undefined && at >= start && at <= end
/** A span without accounts covers all of them. */
const isOf = ({ accounts }: Span, { channel_id = '' }: { channel_id?: string }) =>
  !accounts?.length || accounts.includes(channel_id)
/**
 * A percentage with two decimals: 1 of 3 gives 3333 / 100 = 33.33. An empty whole gives 0 instead
 * of NaN. The cap matters where the part isn't drawn from the whole, as with leads against
 * customers met in `periodOf`.
 */
const rate = (part: number, whole: number) => (whole ? Math.min(100, Math.round((part / whole) * 10_000) / 100) : 0)
/**
 * Rounded to one decimal: 4, 5 and 5 give 4.7. An empty list gives 0, which can't be told from a
 * true mean of 0.
 */
const mean = (values: readonly number[]) =>
  values.length ? Math.round((values.reduce((sum, value) => sum + value, 0) / values.length) * 10) / 10 : 0

/** What one conversation counts for in the figures. */
function factsOf(records: Records, talk: Row<'conversation'>) {
  const { messages = [], created_at, updated_at, data } = talk
  const customer = records.find('customer', data.customer_id)
  const answersOf = (test: (message: ConversationMessage) => boolean) => messages.filter(test).length
  // Automatic replies have the role of an assistant too, so only their label keeps them out of the
  // answers.
  const answers = answersOf(({ role, data }) => role === 'assistant' && data.label !== PLATFORM_ANSWER)
  const byStaff = answers > 0
  const byPerson = answersOf(({ role }) => role !== 'assistant' && role !== 'user') > 0
  const byPlatform = !byPerson && answersOf(({ role }) => role === 'assistant') > 0
  // Assistant answers decide first. With only automatic replies the mode is `platform`, but as
  // soon as a person has written as well it is `manual`. A conversation that nobody answered is
  // `manual` too.
  const mode: ReportMode = byStaff ? (byPerson ? 'collaboration' : 'smart_reply') : byPlatform ? 'platform' : 'manual'
  const waits: number[] = []
  // The wait runs from the first unanswered customer message to the next message of another role.
  // Customer messages at 100 and 110 with replies at 130 and 140 give one wait of 30. A question
  // still open at the end adds no wait, so it doesn't show in the reply times.
  let since: number | null = null
  for (const { role, created_at: at } of messages) {
    if (role === 'user') since ??= at
    else if (since !== null) {
      waits.push(at - since)
      since = null
    }
  }
  const spoken = messages.filter(({ role }) => role === 'user').length
  // Stays undefined for a missing customer or one who is no lead, and `within` then answers false.
  const leadAt = customer?.data.is_lead ? customer.data.lead_at : undefined
  return {
    at: created_at,
    channel: data.channel_id ?? '',
    customer: data.customer_id,
    mode,
    waits,
    byStaff,
    opened: spoken > 0,
    active: spoken >= 3,
    // A lead counts for the conversation during which the contact details were left.
    lead: within(leadAt, { start: created_at, end: isOpen(talk) ? Number.POSITIVE_INFINITY : updated_at }),
    answers,
    pictures: messages.filter(({ role, data }) => role === 'user' && data.message_type === 'image').length,
  }
}
export type Facts = ReturnType<typeof factsOf>

/** Every figure of the console is computed from these facts, so that its pages agree. */
export const factsIn = (records: Records, span: Span): Facts[] =>
  records
    .list('conversation')
    .filter(({ created_at, data }) => within(created_at, span) && isOf(span, data))
    .map(talk => factsOf(records, talk))

/**
 * The metrics that can be decided for one conversation alone. Rates need a whole to divide by and
 * are added in `conversationFigures`.
 */
const counted: Partial<Record<ReportMetric, (facts: Facts) => boolean>> = {
  total_count: () => true,
  opened_count: ({ opened }) => opened,
  active_count: ({ active }) => active,
  resource_count: ({ lead }) => lead,
}

export function conversationFigures(facts: readonly Facts[]): ConversationFigures {
  // Applies the same count to all facts and again to the facts of each mode. Counts of the modes
  // add up to the total; rates don't, since each mode is measured against its own conversations.
  const split = (count: (facts: readonly Facts[]) => number) => ({
    total: count(facts),
    ...Object.fromEntries(modes.map(mode => [mode, count(facts.filter(fact => fact.mode === mode))])),
  })
  const figures: ConversationFigures = {}
  for (const [metric, test] of Object.entries(counted)) {
    figures[metric as ReportMetric] = split(some => some.filter(test).length)
  }
  // With 4 conversations of which 3 were opened, the total is 75. A mode without conversations
  // gets 0.
  figures.opened_rate = split(some => rate(some.filter(({ opened }) => opened).length, some.length))
  figures.resource_rate = split(some => rate(some.filter(({ lead }) => lead).length, some.length))
  return figures
}

/**
 * The rates are shares of waits, not of conversations. Waits of [10] and [20, 40] give a first
 * response of 15, a mean reply of 23.3, 33.33 within 15 seconds and 66.67 within 30. Conversations
 * without a wait have no influence.
 */
function efficiency(facts: readonly Facts[]): EfficiencyFigures {
  const of = (some: readonly Facts[]) => {
    const waits = some.flatMap(({ waits }) => waits)
    const quick = (seconds: number) => rate(waits.filter(wait => wait <= seconds).length, waits.length)
    return {
      first_resp: mean(some.flatMap(({ waits }) => waits.slice(0, 1))),
      reply: mean(waits),
      rate_15s: quick(15),
      rate_30s: quick(30),
      rate_60s: quick(60),
      rate_3m: quick(180),
    }
  }
  return {
    total: of(facts),
    ...Object.fromEntries(modes.map(mode => [mode, of(facts.filter(fact => fact.mode === mode))])),
  }
}

/** Customers who have left contact details in a span, on these accounts. */
export const leadsIn = (records: Records, span: Span) =>
  records.list('customer').filter(({ data }) => data.is_lead && within(data.lead_at, span) && isOf(span, data))

export function periodOf(records: Records, span: Span): ReportPeriod {
  const facts = factsIn(records, span)
  // Counts customers, not conversations: someone with three conversations in the span counts once.
  const people = (some: readonly Facts[]) => new Set(some.map(({ customer }) => customer)).size
  const met = people(facts)
  const spoke = people(facts.filter(({ opened }) => opened))
  // A lead may belong to a customer whose conversation began before the span, so this number can
  // exceed `met`.
  const leads = leadsIn(records, span).length
  const isNew = ({ created_at, data }: Row<'customer'>) => within(created_at, span) && isOf(span, data)
  return {
    conv_data: conversationFigures(facts),
    customer_data: {
      new_customer_count: records.list('customer').filter(isNew).length,
      chat_initiated_count: spoke,
      new_lead_count: leads,
      opened_rate: rate(spoke, met),
      lead_rate: rate(leads, met),
    },
    efficiency: efficiency(facts),
  }
}

/** One entry for each day of a span. */
export function byDay<Value extends object>(records: Records, span: Span, count: (facts: Facts[]) => Value) {
  // Each day is entered before the facts are sorted in, so days without conversations still get an
  // entry and the map's insertion order is the order of dates. A conversation belongs to the day
  // on which it began, even if it went on past midnight.
  const days = new Map<number, Facts[]>()
  for (let day = dayOf(span.start); day <= dayOf(span.end); day++) days.set(day, [])
  for (const fact of factsIn(records, span)) days.get(dayOf(fact.at))?.push(fact)
  return [...days].map(([day, facts]) => ({ date: dateOf(startOf(day)), ...count(facts) }))
}

/**
 * Answers leave out the platform's automatic replies. Customer pictures count only in
 * conversations where the assistant gave an answer of its own. The last two keys are fixed at 0.
 */
export const usageOf = (facts: readonly Facts[]): Record<UsageKey, number> => ({
  ai_reply: facts.reduce((sum, { answers }) => sum + answers, 0),
  ai_image: facts.reduce((sum, { byStaff, pictures }) => sum + (byStaff ? pictures : 0), 0),
  ai_task: 0,
  automation: 0,
})
