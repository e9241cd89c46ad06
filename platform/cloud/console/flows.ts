/*
 * Checks an automation flow before it is stored and reports the first fault as a sentence for the
 * user. `flowKind.check` hands the data to `flowTrouble`, which looks at the trigger, the nodes
 * with their branches, the scope, and last at whether an enabled flow could start. The checkers
 * share one convention: text is a fault, while undefined or false means sound. Input is of unknown
 * shape, so lists and records are read through helpers that turn anything else into an empty list.
 */
import {
  AUTOMATION_NODE_LABELS,
  automationLimits,
  MESSAGE_FIELD,
  messageEvents,
  needsNoValue,
  UNLIMITED,
  WEEKDAY_LABELS,
  waitingForPlatform,
} from '#common/channels/flows/vocabularies.ts'
import { isAmong, isFilledText, isRecord, isWhole, matches, type PlainRecord } from '#common/checks.ts'
import { refusal } from '../core/route.ts'
import { DAY } from './days.ts'
import type { KindRules } from './records.ts'

/** The events that can start a flow, in the editor's order. */
export const triggers: Readonly<Record<string, string>> = {
  customer_message: '顾客发送消息',
  conversation_opened: '对话开启',
  conversation_ended: '对话结束',
  customer_enter: '顾客进入聊天窗口',
  agent_no_reply: '客服一段时间未响应',
  customer_no_reply: '顾客一段时间未响应',
  xhs_comment: '收到小红书评论',
  xhs_ad_info: '小红书广告留资',
  xhs_ad_enter: '小红书广告进线',
  video_comment: '视频号收到评论',
  video_follow: '视频号新增关注',
}

/** Why a flow can't be stored: the first fault, in a sentence that says where it is. */
type Trouble = string | undefined | false

const listIn = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
/**
 * Entries that are no records are dropped before counting, so the step numbers in messages count
 * only those that remain.
 */
const recordsIn = (value: unknown): PlainRecord[] => listIn(value).filter(isRecord)
/**
 * One second short of 721 hours, so 720 hours with up to 59 minutes and 59 seconds on top still
 * pass: 2,595,599 seconds.
 */
const LONGEST_WAIT = 721 * 3600 - 1
const isClock = matches(/^([01]\d|2[0-3]):[0-5]\d:[0-5]\d$/)

/**
 * Places start at 1 because they go straight into the messages. The search stops at the first
 * fault.
 */
function firstOf<Item>(items: readonly Item[], look: (item: Item, place: number) => Trouble): Trouble {
  for (const [index, item] of items.entries()) {
    const trouble = look(item, index + 1)
    if (trouble) return trouble
  }
  return undefined
}

/**
 * Zero and false count as filled in, since their text is `0` and `false`; a plain test for falsy
 * values would refuse a condition such as "is spoken: false". Text of spaces alone is empty.
 */
const isEmptyValue = (value: unknown) =>
  value === undefined || value === null || (Array.isArray(value) ? value.length === 0 : `${value}`.trim() === '')

function conditionTrouble(group: unknown): Trouble {
  const items = recordsIn(isRecord(group) ? group.items : [])
  if (items.length === 0) return '请添加条件'
  if (items.length > automationLimits.conditions) return `最多${automationLimits.conditions}个条件`
  return firstOf(items, ({ op, value }, place) => {
    // Must come before the test for emptiness, or operators without a value could never pass.
    if (needsNoValue(String(op))) return undefined
    if (isEmptyValue(value)) return `第${place}个条件还没有填写`
    // A list turns into text joined by commas, so the second limit covers all its entries
    // together.
    const isTooLong = listIn(value).length > automationLimits.keywords || `${value}`.length > 200_000
    return isTooLong && `第${place}个条件的内容过多`
  })
}

const textTrouble = ({ text }: PlainRecord): Trouble =>
  !isFilledText(text, automationLimits.text) && `请填写消息内容，最多${automationLimits.text}字`

function sendTrouble(node: PlainRecord): Trouble {
  switch (node.message_type) {
    case 'text':
      return textTrouble(node)
    case 'image':
      return !node.asset_id && '请选择图片'
    case 'smart_card':
      return !node.smart_card_id && '请选择智能卡片'
    case 'smart_card_multi': {
      const cards = recordsIn(node.smart_cards)
      // The length is tested as well because `every` is true for an empty list.
      return !(cards.length && cards.every(card => card.channel_id && card.smart_card_id)) && '请选择账号和智能卡片'
    }
    // Takes in all other message types, so a type not named above is judged by its cards. For
    // `collect_card` one entry is enough; the others need a `card_id` in each.
    default: {
      const cards = recordsIn(node.cards)
      const isChosen = (card: PlainRecord) => node.message_type === 'collect_card' || card.card_id
      return !(cards.length && cards.every(isChosen)) && '请选择发送账号和卡片'
    }
  }
}

/**
 * The keys also decide which node types are allowed: `nodesTrouble` refuses a type that has no
 * entry here. That is why `end`, which has nothing to check, is listed.
 */
const nodeTroubles: Readonly<Record<string, (node: PlainRecord) => Trouble>> = {
  if: ({ conditions }) => conditionTrouble(conditions),
  // Only the fields of the chosen mode are checked. A wait of 0 seconds is allowed, but a date
  // needs both the day and the time.
  wait: ({ mode, seconds, day, time }) =>
    mode === 'until'
      ? !(isWhole(day, 1, 31) && isClock(time)) && '等待的日期要在第1到31天，并选择时刻'
      : !isWhole(seconds, 0, LONGEST_WAIT) && '等待时间最长720小时',
  send: sendTrouble,
  assign: ({ member_ids, policy }) =>
    listIn(member_ids).length === 0 ? '请选择客服' : !policy && '请选择可分配时的规则',
  end: () => undefined,
  tag: ({ tag_ids }) => listIn(tag_ids).length === 0 && '请选择顾客标签',
  ai: ({ staff_id }) => !staff_id && '请选择 AI 员工',
  // A reply written by the AI needs no text; with any other mode the text is required.
  xhs_reply: node => (node.reply_mode ? node.reply_mode !== 'ai' && textTrouble(node) : '请选择回复方式'),
  video_reply: textTrouble,
  video_interact: ({ like, heart }) => !(like || heart) && '请选择互动方式',
}

/** The nodes of one list, each followed by those in its branches. `where` names the branch. */
function nodesTrouble(nodes: unknown, where = ''): Trouble {
  return firstOf(recordsIn(nodes), (node, place) => {
    const type = String(node.type)
    // `where` carries the path down, so a fault in a branch names the outer step first:
    // "第1步“如果”的“否则”中第2步…". A type without a label appears as it is.
    const name = `${where}第${place}步“${AUTOMATION_NODE_LABELS[type as 'if'] ?? type}”`
    // `hasOwn` keeps a type such as `constructor` from finding a function that each object
    // inherits.
    const look = Object.hasOwn(nodeTroubles, type) ? nodeTroubles[type] : undefined
    // `where` is empty only for the outermost list, so a condition can't stand inside a branch.
    if (!look || (type === 'if' && where)) return `${name}不能放在这里`
    const trouble = look(node)
    if (trouble) return `${name}：${trouble}`
    // Nodes without branches pass here, since a missing list counts as empty. The node's own fault
    // is reported before those in its branches.
    return nodesTrouble(node.yes, `${name}的“如果”中`) || nodesTrouble(node.no, `${name}的“否则”中`)
  })
}

function triggerTrouble(trigger: PlainRecord): Trouble {
  const { event, first_only, mode, conditions, initiators, frequency, timeout_seconds } = trigger
  if (!isAmong(Object.keys(triggers))(event)) return '请选择触发事件'
  const name = `触发事件“${triggers[event]}”`
  // Null stands for a choice not yet made, so false has to be told apart from it.
  if (event === 'customer_message' && typeof first_only !== 'boolean') return `${name}：请选择触发限制`
  if (messageEvents.includes(event)) {
    if (!mode) return `${name}：请选择触发方式`
    const trouble = mode === 'custom' && conditionTrouble(conditions)
    if (trouble) return `${name}：${trouble}`
    // Runs after `conditionTrouble` has found at least one item, which is what makes the cast to a
    // record sound.
    if (mode === 'custom' && recordsIn((conditions as PlainRecord).items).some(({ field }) => field !== MESSAGE_FIELD))
      return `${name}：触发条件只能判断消息内容`
  }
  // Initiators may be left out altogether, but if the key is there it must hold at least one.
  if (initiators !== undefined && listIn(initiators).length === 0) return `${name}：请选择发起人`
  const isTimed = event === 'agent_no_reply' || event === 'customer_no_reply'
  if (isTimed && !isWhole(timeout_seconds, 1, automationLimits.timeoutSeconds))
    return `${name}：超时时间要在1到${automationLimits.timeoutSeconds}秒之间`
  // Gives false, not undefined, when the trigger is sound; `flowTrouble` then goes on to the
  // nodes.
  return (event === 'agent_no_reply' || event === 'customer_enter') && !frequency && `${name}：请选择触发频率`
}

function scopeTrouble({ execution_limit, channel_scope, channel_ids, schedule }: PlainRecord): Trouble {
  if (!isWhole(execution_limit, 1, UNLIMITED)) return `生效次数要在1到${UNLIMITED}之间`
  const count = listIn(channel_ids).length
  if (channel_scope === 'selected' && count === 0) return '请选择生效渠道'
  if (count > automationLimits.channels) return `最多选择${automationLimits.channels}个生效渠道`
  const periods = recordsIn(schedule)
  // Places count from 1 and stored days from 0, so the seventh label, 周日, belongs to day 6.
  return firstOf(WEEKDAY_LABELS, (weekday, place) => {
    const ofDay = periods.filter(({ day }) => day === place - 1)
    if (ofDay.length > automationLimits.periodsADay) return `${weekday}最多${automationLimits.periodsADay}个时间段`
    return firstOf(ofDay, ({ start, end }, number) => {
      // Seconds since midnight. `DAY` itself is allowed so that a period can last until midnight;
      // one that crosses midnight fails, because its end is smaller than its start.
      const isSound = isWhole(start, 0, DAY) && isWhole(end, 0, DAY) && start < end
      return !isSound && `${weekday}的第${number}个时间段：结束时间要晚于开始时间`
    })
  })
}

/**
 * Lists a node before those in its branches, so the first match in `startTrouble` is also the
 * first in reading order.
 */
const typesIn = (nodes: unknown): string[] =>
  recordsIn(nodes).flatMap(({ type, yes, no }) => [String(type), ...typesIn(yes), ...typesIn(no)])

/** Refuses to enable a flow that can be stored but not run. */
function startTrouble({ enabled, nodes }: PlainRecord): Trouble {
  // A flow that is switched off may be stored without nodes or with ones that are still waiting
  // for a channel.
  if (!enabled) return undefined
  const types = typesIn(nodes)
  if (types.length === 0) return '规则还没有动作，不能启用'
  const waiting = types.find(type => waitingForPlatform.includes(type))
  return waiting && `“${AUTOMATION_NODE_LABELS[waiting as 'if']}”要等渠道接通后才能启用`
}

/**
 * The order decides which fault is shown when there are several. A missing trigger is read as an
 * empty one and so asks for an event.
 */
export const flowTrouble = (flow: PlainRecord): Trouble =>
  triggerTrouble(isRecord(flow.trigger) ? flow.trigger : {}) ||
  nodesTrouble(flow.nodes) ||
  scopeTrouble(flow) ||
  startTrouble(flow)

/** Flows are checked and stored; the local cloud never runs them. */
export const flowKind: KindRules = {
  ordered: true,
  check(_, data) {
    const trouble = flowTrouble(data)
    if (trouble) throw refusal(422, trouble)
  },
  // The author isn't kept in the data: `created_by` is dropped here, and `derived` gives it from
  // the owner.
  stored: ({ created_by: _, ...data }) => data,
  derived: (_, { owner }) => ({ created_by: owner }),
}
