import { CARD_TYPE_LABELS } from '../../console/cards.ts'
import type { AutomationNodeType, SendMessageType } from './records.ts'

/** The `execution_limit` of flows without a limit. */
export const UNLIMITED = 1000

/** In the order of the editor's palette. */
export const AUTOMATION_NODE_LABELS: Readonly<Record<AutomationNodeType, string>> = {
  if: '如果',
  wait: '延迟等待',
  send: '发送消息',
  assign: '分配客服',
  end: '结束对话',
  tag: '添加顾客标签',
  ai: 'AI 接管',
  xhs_reply: '小红书 - 引用评论发消息',
  video_reply: '视频号 - 评论区回复评论',
  video_interact: '视频号 - 主页互动',
}

/** Actions on platforms that aren't connected yet. Flows that contain one can't be enabled. */
export const waitingForPlatform: readonly string[] = ['xhs_reply', 'video_reply', 'video_interact']

export const sendMessageTypes: readonly (readonly [SendMessageType, string])[] = [
  ['text', '文本'],
  ['image', '图片'],
  ...(
    [
      ...['note_card', 'landing_card', 'xhs_lead_card', 'contact_card', 'transaction_card'],
      ...['question_card', 'lead_card', 'appointment_card', 'collect_card', 'laike_lead_card'],
    ] as (keyof typeof CARD_TYPE_LABELS)[]
  ).map(type => [type, CARD_TYPE_LABELS[type]] as const),
  ['smart_card', '智能卡片'],
  ['smart_card_multi', '智能卡片（多账号）'],
]

export const WEEKDAY_LABELS = ['周一', '周二', '周三', '周四', '周五', '周六', '周日'] as const

/** Events with a message text, which conditions can test. */
export const messageEvents: readonly string[] = [
  ...['customer_message', 'xhs_comment', 'video_comment', 'xhs_ad_info', 'xhs_ad_enter'],
]

type Operator = readonly [op: string, label: string]

const equal: Operator = ['eq', '等于']
const unequal: Operator = ['neq', '不等于']
const containing: readonly Operator[] = [
  ['contain', '包含'],
  ['not_contain', '不包含'],
]

export const TEXT_CONDITION_OPERATORS: readonly Operator[] = [
  equal,
  unequal,
  ...containing,
  ['not_exist', '为空'],
  ['exist', '不为空'],
]

export type ConditionFieldType = 'bool' | 'id' | 'date' | 'channel' | 'tags' | 'multi' | 'string'

/** The operators for each type of field. */
export const conditionOperators: Readonly<Record<ConditionFieldType, readonly Operator[]>> = {
  bool: [equal],
  id: [equal],
  date: [
    ['range', '介于'],
    ['gt', '晚于'],
    ['lt', '早于'],
  ],
  channel: [equal, unequal, ...containing],
  tags: containing,
  multi: containing,
  string: TEXT_CONDITION_OPERATORS,
}

/** Fields of an unknown type, or of none, are treated as text. */
export const conditionFieldType = (type: string | undefined): ConditionFieldType =>
  type !== undefined && Object.hasOwn(conditionOperators, type) ? (type as ConditionFieldType) : 'string'

/** False for operators that need no value to compare with. */
export const needsNoValue = (op: string): boolean => op === 'exist' || op === 'not_exist'

/** The labels of false and true by field. Others use "否" and "是". */
export const booleanLabels: Readonly<Record<string, readonly [no: string, yes: string]>> = {
  is_resource: ['非留资', '留资'],
  is_spoken: ['未开口', '已开口'],
}

export const MESSAGE_FIELD = 'message_content'

export const automationLimits = {
  name: 160,
  text: 2000,
  channels: 100,
  cards: 100,
  periodsADay: 5,
  conditions: 20,
  keywords: 100,
  timeoutSeconds: 2_592_000,
} as const
