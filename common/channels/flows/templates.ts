/*
 * Holds the ready-made automations that a new flow can start from, and picks the ones to show on a
 * tab. Each entry pairs its descriptive members with a fill function; build makes a base flow with
 * templateFlow, lets fill set the trigger and nodes in place, and returns it. Filtering reads just
 * the categories and the event, so no flow is built until one is wanted. The conditions and nodes
 * are created inside the fill functions, which keeps flows of one template independent.
 */
import {
  assignNode,
  automationCondition,
  dialogSourceCondition,
  ifNode,
  newAutomationFlow,
  newAutomationNode,
  newNodeId,
  sendTextNode,
  waitNode,
} from './factories.ts'
import type { AutomationCondition, AutomationFlowData, ConditionValue } from './records.ts'
import { MESSAGE_FIELD, UNLIMITED } from './vocabularies.ts'

type TemplateCategory = 'popular' | 'xiaohongshu' | 'video'

/** A template for new flows. `build` creates a new flow at each call. */
export type AutomationTemplate = {
  name: string
  description: string
  /**
   * May be empty: such a template appears under the "event" and "all" tabs but under no category.
   */
  categories: readonly TemplateCategory[]
  /**
   * The same event that build puts into the trigger, kept here so that filtering needs no build.
   */
  event: string
  build(): AutomationFlowData
}

/** `choosesChannels`: the user has to select the accounts. */
export const templateFlow = (event: string, limit = 1, choosesChannels = false): AutomationFlowData => ({
  ...newAutomationFlow(),
  execution_limit: limit,
  ...(choosesChannels && { channel_scope: 'selected' }),
  trigger: { event, first_only: false, mode: 'any' },
})

/**
 * Switches a flow to a custom trigger in which any one of the items is enough. A null firstOnly
 * leaves that choice unselected.
 */
export function setCustomTrigger(
  flow: AutomationFlowData,
  items: AutomationCondition[],
  firstOnly: boolean | null = false,
): void {
  // The trigger is replaced as a whole and just its event survives. A timeout, sender or frequency
  // must therefore be set after this call, or it is lost.
  const { event } = flow.trigger
  flow.trigger = { event, first_only: firstOnly, mode: 'custom', conditions: { mode: 'any', items } }
}

/**
 * The defaults allow one run for each customer and don't ask for a selection of accounts.
 */
export const automationTemplate = (
  name: string,
  description: string,
  categories: readonly TemplateCategory[],
  event: string,
  fill: (flow: AutomationFlowData) => void,
  limit = 1,
  choosesChannels = false,
): AutomationTemplate => ({
  name,
  description,
  categories,
  event,
  build() {
    // The base must exist before fill runs, since fill changes it in place and returns nothing.
    // Nodes or conditions created outside fill would be shared by all flows of the template, along
    // with their ids.
    const flow = templateFlow(event, limit, choosesChannels)
    fill(flow)
    return flow
  },
})

const message = (op: string, value: ConditionValue) => automationCondition(MESSAGE_FIELD, op, value)
/**
 * A function rather than a constant, so that each flow gets a condition object of its own.
 */
const isNoLead = () => automationCondition('is_resource', 'eq', false)

/**
 * The order matters to the tests, which name templates by position. Filtering keeps this order.
 */
export const AUTOMATION_TEMPLATES: readonly AutomationTemplate[] = [
  automationTemplate(
    '根据顾客不同条件发送消息',
    '顾客发送消息后，根据顾客的不同条件自动发送消息',
    ['popular'],
    'customer_message',
    flow => {
      // No conditions yet: the user adds them in the editor. The text to send is left open too.
      flow.nodes = [ifNode([], [sendTextNode()])]
    },
    1,
    true,
  ),
  automationTemplate(
    '欢迎语',
    '每段对话开启时，自动向顾客发送一段欢迎语',
    [],
    'conversation_opened',
    flow => {
      flow.nodes = [sendTextNode('您好，请问有什么可以帮您呢？')]
    },
    UNLIMITED,
  ),
  automationTemplate(
    '顾客进入聊天窗口时发送消息',
    '来自网站和抖音的顾客进入聊天窗口时发送消息',
    [],
    'customer_enter',
    flow => {
      // The empty frequency means that nothing is selected yet, so the user has to choose.
      flow.trigger.frequency = ''
      flow.nodes = [ifNode([dialogSourceCondition('eq')], [sendTextNode(), sendTextNode(), sendTextNode()])]
    },
  ),
  automationTemplate(
    '客服未及时响应自动发送消息',
    '客服一段时间未响应顾客消息时，自动向顾客发送一段消息',
    [],
    'agent_no_reply',
    flow => {
      // Adds members to the trigger from templateFlow and keeps its event, first_only and mode.
      Object.assign(flow.trigger, { timeout_seconds: 0, frequency: 'once' })
      flow.nodes = [sendTextNode()]
    },
    UNLIMITED,
  ),
  automationTemplate(
    '跟进不活跃顾客',
    '顾客一段时间没有响应客服消息时，自动向他发送一段消息',
    [],
    'customer_no_reply',
    flow => {
      Object.assign(flow.trigger, { timeout_seconds: 0, sender: 'agent' })
      flow.nodes = [sendTextNode()]
    },
  ),
  automationTemplate(
    '顾客不活跃时结束对话',
    '顾客一段时间没有再发送消息，自动结束对话',
    [],
    'customer_no_reply',
    flow => {
      // 1,800 seconds is half an hour without a customer message.
      Object.assign(flow.trigger, { timeout_seconds: 1800, sender: 'agent' })
      // The order counts: the farewell is sent first, then the conversation ends.
      flow.nodes = [
        sendTextNode('您好，由于很久没有收到您的消息，系统自动结束了对话。如果还有需要，欢迎随时联系我们。'),
        newAutomationNode('end'),
      ]
    },
  ),
  automationTemplate(
    '关键词自动回复',
    '根据顾客消息的关键词自动回复',
    ['popular'],
    'customer_message',
    flow => {
      // The keyword list starts empty for the user to fill. The final true limits the trigger to
      // the first match, while the template's limit of 3 still applies to each customer.
      setCustomTrigger(flow, [message('contain', [])], true)
      flow.nodes = [sendTextNode()]
    },
    3,
  ),
  automationTemplate(
    '评论自动回复',
    '收到顾客的小红书评论时自动回复顾客',
    [],
    'xhs_comment',
    flow => {
      setCustomTrigger(flow, [message('contain', [])])
      flow.nodes = [newAutomationNode('xhs_reply')]
    },
    UNLIMITED,
  ),
  automationTemplate(
    '自动分配客服',
    '根据指定条件自动分配对话，可以依次判断条件',
    [],
    'conversation_opened',
    flow => {
      // The callback runs once for each element, so the three branches get separate nodes and ids.
      // Filling an array with one node would repeat the same id three times.
      flow.nodes = [1, 2, 3].map(() => ifNode([], [assignNode()]))
    },
    UNLIMITED,
  ),
  automationTemplate(
    '关键词自动添加顾客标签',
    '根据顾客消息的关键词自动添加顾客标签',
    ['popular'],
    'customer_message',
    flow => {
      // Null leaves the first-only choice unselected, unlike the default false.
      setCustomTrigger(flow, [message('eq', '')], null)
      flow.nodes = [newAutomationNode('tag')]
    },
  ),
  automationTemplate(
    '延误转接',
    '顾客发送消息后客服超过一段时间没有回复，可以分配给其他客服',
    [],
    'agent_no_reply',
    flow => {
      Object.assign(flow.trigger, { timeout_seconds: 0, frequency: '' })
      flow.nodes = [assignNode('assigned')]
    },
    UNLIMITED,
  ),
  automationTemplate(
    '自动唤醒未留电话顾客',
    '对话结束一段时间后，主动向电话为空的顾客发送消息',
    [],
    'conversation_ended',
    flow => {
      // The value stays empty because not_exist compares with nothing.
      const hasNoPhone = automationCondition('phone', 'not_exist', '')
      // Day 1 is the day of the event, so day 2 at 10:00:00 is the next morning. With "all", both
      // conditions must hold before the message is sent.
      flow.nodes = [
        { id: newNodeId(), type: 'wait', mode: 'until', day: 2, time: '10:00:00' },
        ifNode([hasNoPhone, dialogSourceCondition('eq')], [sendTextNode()], 'all'),
      ]
    },
  ),
  automationTemplate(
    '开场语根据不同小红书号自动发对应小红书名片卡',
    '',
    ['xiaohongshu'],
    'conversation_opened',
    flow => {
      // The spread comes first so that message_type overrides the text type of the new node. Its
      // id and other members are kept, and the empty list means that no cards are selected yet.
      flow.nodes = [ifNode([dialogSourceCondition()], [{ ...sendTextNode(), message_type: 'contact_card', cards: [] }])]
    },
  ),
  automationTemplate(
    '未留资对话自动追问-24小时',
    '对话开启后24小时顾客未留资，自动追问',
    ['xiaohongshu'],
    'conversation_opened',
    flow => {
      const hasNotSpoken = automationCondition('is_spoken', 'eq', false)
      // 24 hours are 86,400 seconds; the wait is one second longer, so the conditions are tested
      // after the full day has passed.
      flow.nodes = [
        waitNode(86_401),
        ifNode([hasNotSpoken, dialogSourceCondition('eq'), isNoLead()], [sendTextNode()], 'all'),
      ]
    },
  ),
  automationTemplate(
    '关键词自动回复文案+卡片',
    '',
    ['popular', 'xiaohongshu'],
    'customer_message',
    flow => {
      setCustomTrigger(flow, [message('contain', ['价格', '多少钱']), message('not_contain', [])], true)
      flow.nodes = [ifNode([isNoLead()], [sendTextNode()])]
    },
    1,
    true,
  ),
  automationTemplate(
    '意向评论自动回复',
    '',
    ['xiaohongshu'],
    'xhs_comment',
    flow => {
      flow.nodes = [waitNode(), ifNode([dialogSourceCondition()], [newAutomationNode('xhs_reply')])]
    },
    1,
    true,
  ),
  automationTemplate(
    '跟进不活跃客户',
    '',
    ['xiaohongshu'],
    'customer_no_reply',
    flow => {
      // 3,600 seconds is one hour.
      Object.assign(flow.trigger, { timeout_seconds: 3600, sender: 'agent' })
      flow.nodes = [ifNode([dialogSourceCondition('eq'), isNoLead()], [sendTextNode()], 'all')]
    },
    1,
    true,
  ),
  automationTemplate('留资后打标签', '', ['popular', 'xiaohongshu'], 'customer_message', flow => {
    // Makes one condition for the phone and one for the WeChat contact. Exist needs no value,
    // hence the empty text.
    const left = ['phone', 'wechat'].map(field => automationCondition(field, 'exist', ''))
    flow.nodes = [waitNode(10), ifNode(left, [newAutomationNode('tag')])]
  }),
  automationTemplate('用户点击小红书名片卡后自动回复', '', ['popular', 'xiaohongshu'], 'customer_message', flow => {
    setCustomTrigger(flow, [message('contain', ['微信联系', '微信联系~'])])
    flow.nodes = [waitNode(), sendTextNode()]
  }),
  automationTemplate(
    '根据不同小红书号指定分配不同客服接待',
    '',
    ['xiaohongshu'],
    'conversation_opened',
    flow => {
      flow.nodes = [ifNode([dialogSourceCondition()], [assignNode('unassigned', 'round_robin')])]
    },
    UNLIMITED,
  ),
  automationTemplate(
    '视频号新增关注后主动私信',
    '',
    ['video'],
    'video_follow',
    flow => {
      flow.nodes = [ifNode([dialogSourceCondition()], [newAutomationNode('tag'), sendTextNode()])]
    },
    1,
    true,
  ),
  automationTemplate(
    '视频号收到评论后互动',
    '收到评论后可以在评论区回复、私信回复、对视频号身份的顾客进行主页互动',
    ['video'],
    'video_comment',
    flow => {
      // Takes back the "any" that templateFlow sets, so the mode counts as not selected yet.
      flow.trigger.mode = ''
      // One branch holds three actions in a row: a private message, a reply to the comment, and a
      // like. Here too the spreads come first, so that the new text and like win over the node's
      // defaults.
      flow.nodes = [
        ifNode(
          [dialogSourceCondition()],
          [
            sendTextNode('你好'),
            { ...newAutomationNode('video_reply'), text: '你好' },
            { ...newAutomationNode('video_interact'), like: true },
          ],
        ),
      ]
    },
  ),
]

/**
 * "event" and "all" are tabs but not categories: both start from the full list, and just "event"
 * heeds the event filter.
 */
export type TemplateTab = TemplateCategory | 'event' | 'all'

/** A platform's tab ignores the event filter that was set on another tab. */
export function filterAutomationTemplates(tab: TemplateTab, event?: string): AutomationTemplate[] {
  // An empty event counts as no filter. With "conversation_opened", the popular tab offers
  // nothing, as its templates use "customer_message", while the "xiaohongshu" tab still offers all
  // eight of its own.
  const byEvent = Boolean(event) && (tab === 'popular' || tab === 'event')
  return AUTOMATION_TEMPLATES.filter(
    template =>
      (tab === 'all' || tab === 'event' || template.categories.includes(tab)) && (!byEvent || template.event === event),
  )
}
