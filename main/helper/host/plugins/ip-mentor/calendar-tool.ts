/*
 * Defines the tool with which the mentor's agent reads and changes the user's content calendar. A
 * read returns the calendar at once; any other action passes the permission check, reads the
 * current state, fills the model's partial topics from it and then runs. Both ways end in
 * `toldCalendar`, which keeps the answer to the model short.
 */
import type { Parameter } from '#common/agent/parameter.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { CompanionState, CompanionTopic } from '#common/companion/state.ts'
import { targetIds } from '#common/companion/targets.ts'
import { normalizeTargets } from '#common/companion/topics.ts'
import type { HostContext } from '#platform/agent/contract.ts'
import { defineTool } from '#platform/agent/index.ts'
import { checkMayChange } from '../../unlisted.ts'

/**
 * Each action answers with the whole state, so the result of a change can be told without another
 * read.
 */
type Calendar = { execute(action: string, input?: unknown): Promise<CompanionState> }
type Arguments = { action: string; input?: PlainRecord }

/** The progress label in the conversation. */
const labels: Record<string, string> = {
  read: '查看内容日历',
  save_batch: '保存候选选题',
  adopt: '加入内容日历',
  schedule: '调整排期',
  save_topic: '保存选题',
  remove_topic: '移出内容日历',
}

const text = (description: string): Parameter => ({ type: 'string', description })

const topic: Parameter = {
  type: 'object',
  description: '一条选题。adopt 和修改已有选题时只填 id 和要改的字段，其余照旧',
  properties: {
    id: { ...text('选题编号，只用字母、数字、冒号、句点、横线和下划线'), required: true },
    title: text('标题，一句短句'),
    date: text('日期，YYYY-MM-DD'),
    targets: { type: 'array', description: '适合做成什么', items: { type: 'string', enum: targetIds } },
    angle: text('从什么角度讲'),
    goal: text('想让客户做什么'),
    rationale: text('为什么值得讲'),
    prompt: text('制作时的要求'),
    copy: text('写好的正文'),
    evidence: { type: 'array', description: '依据；没有就留空，不编造', items: { type: 'string' } },
  },
}

/**
 * The actions offered to the model are the keys of `labels`: a new action needs its label there to
 * be selectable.
 */
const parameters: Record<string, Parameter> = {
  action: { type: 'string', description: '要做的事', enum: Object.keys(labels), required: true },
  input: {
    type: 'object',
    description: '这件事需要的内容；read 不需要',
    properties: {
      id: text('save_batch：新的批次编号，每批不同；remove_topic：选题编号'),
      topics: { type: 'array', description: 'save_batch：恰好十条；adopt：用户选中的一至十条', items: topic },
      batchId: text('adopt：批次编号'),
      items: {
        type: 'array',
        description: 'schedule：要改期的选题',
        items: {
          type: 'object',
          properties: {
            id: { ...text('选题编号'), required: true },
            date: { ...text('新日期，YYYY-MM-DD'), required: true },
          },
        },
      },
      topic,
    },
  },
}

const description = [
  '用户的内容日历。read 查看；save_batch 保存十条候选，由用户在日历里挑选；adopt 把选中的候选放进日历；',
  'schedule 改日期；save_topic 新增或修改一条；remove_topic 移出一条。',
  '准备选题时先用 save_batch；只有用户明确要求时才 adopt、schedule、save_topic 或 remove_topic。',
  '消息要求不写入日历时，不使用本工具的写入动作。',
].join('')

/**
 * Merges the model's changes into the stored topic: the store replaces whole topics, so an angle or a finished copy
 * would be lost.
 */
function completed({ topics, batches }: CompanionState, { action, input = {} }: Arguments): PlainRecord {
  // The order of the spreads decides: stored fields beat the default source, and given fields beat
  // the stored ones. With `{ id: 'a', title: 'T', angle: 'X' }` stored and `{ id: 'a', title: 'U'
  // }` given, the title becomes U and the angle stays X.
  const complete = (given: unknown, stored: readonly CompanionTopic[] = []) => {
    // Anything that is no record goes on unchanged, so the calendar's own `execute` decides about
    // it.
    if (!isRecord(given)) return given
    const known = stored.find(({ id }) => id === given.id)
    return {
      source: 'ai',
      ...known,
      ...given,
      ...(given.targets !== undefined && { targets: normalizeTargets(given.targets) }),
    }
  }
  if (action === 'save_topic') return { ...input, topic: complete(input.topic, topics) }
  // Actions without a topic list, such as `schedule` and `remove_topic`, pass through as they
  // came.
  if (!Array.isArray(input.topics)) return input
  // Candidates are looked up in their batch, since they aren't in the calendar yet. For
  // `save_batch` there is no batch to look in, so its topics are only given the source and
  // normalised targets.
  const batch = action === 'adopt' ? batches.find(({ id }) => id === input.batchId) : undefined
  return { ...input, topics: input.topics.map(each => complete(each, batch?.topics)) }
}

/**
 * Counted in characters of the JSON text. Up to and including this length the calendar is told
 * whole.
 */
const MOST_TOLD = 20_000
const MOST_TOPICS = 60

/**
 * Leaves out the long fields such as the copy, the angle and the prompt.
 */
const brief = ({ id, title, date, targets, status, version }: CompanionTopic) => ({
  id,
  title,
  date,
  targets,
  status,
  version,
})

/** The ids of the topics that the call was about; empty for one about the calendar. */
function namedIn({ topics, items, topic: one }: PlainRecord): unknown[] {
  // The three places where a call can name topics: `topics` for `save_batch` and `adopt`, `items`
  // for `schedule`, and a single `topic` for `save_topic`. What is missing or no record drops out.
  const named = [topics, items, [one]].flatMap(rows => (Array.isArray(rows) ? rows : []))
  return named.flatMap(row => (isRecord(row) ? [row.id] : []))
}

/**
 * The calendar for the model. A large one would fill its context: it is reduced to the topics of the call, or to a
 * summary of the days around today.
 */
export function toldCalendar(state: CompanionState, input: PlainRecord, now = Date.now()): string {
  const { revision, topics, batches } = state
  const whole = JSON.stringify({ revision, topics, batches })
  if (whole.length <= MOST_TOLD) return whole
  const named = namedIn(input)
  const distance = ({ date }: CompanionTopic) => Math.abs(Date.parse(date) - now)
  // Measured in both directions, so a topic of yesterday comes before one of next week.
  const near = topics.toSorted((one, other) => distance(one) - distance(other)).slice(0, MOST_TOPICS)
  // Topics named by the call replace the selection by date; the two are never mixed.
  const told = named.length ? topics.filter(({ id }) => named.includes(id)) : near
  // `adopt` names its batch in `batchId`, `save_batch` in `id`. If neither finds one, the last
  // batch in the list is told, and with no batches the list stays empty.
  const batch = batches.find(({ id }) => id === (input.batchId ?? input.id)) ?? batches.at(-1)
  // Topics are put back into calendar order here. Dates written as YYYY-MM-DD sort correctly as
  // text.
  return JSON.stringify({
    revision,
    /** Of these lists only a part follows. */
    topicCount: topics.length,
    topics: told.toSorted((one, other) => (one.date < other.date ? -1 : 1)).map(brief),
    batches: batch ? [{ id: batch.id, topics: batch.topics.map(brief), adopted: batch.adopted }] : [],
  })
}

/** The mentor's tool for reading and planning the user's calendar. */
export const calendarTool = (ctx: HostContext, calendar: Calendar) =>
  defineTool<Arguments, string>({
    name: 'ip_companion',
    label: ({ action }) => labels[String(action)] ?? '内容日历',
    description,
    parameters,
    async execute(args, exec) {
      const { action } = args
      if (action === 'read') return toldCalendar(await calendar.execute('read'), {})
      checkMayChange(ctx, exec)
      // The merged input is also what `toldCalendar` gets, so that it can find the topics the call
      // was about.
      const input = completed(await calendar.execute('read'), args)
      return toldCalendar(await calendar.execute(action, input), input)
    },
  })
