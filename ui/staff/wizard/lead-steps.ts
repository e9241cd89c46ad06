/*
 * Defines the lead questions as data and picks the option to illustrate. The wizard makes a step
 * of each entry, stores the chosen `value` in the draft under the entry's `key`, and shows the
 * `lines` of the option that `shownOption` returns.
 */
import type { StaffData } from '#common/staff/records.ts'

/** The three questions about obtaining contact details, with an example conversation for each answer. */

type LeadKey = 'lead_scope' | 'lead_method' | 'after_lead'
type DialogueLine = readonly [role: 'AI' | '顾客' | '事件', text: string]

/**
 * `value` is what the draft stores, while the title and description are only displayed.
 */
type LeadOption = {
  value: string
  title: string
  description: string
  /** The title and the messages of the example conversation. */
  scene: string
  lines: readonly DialogueLine[]
}
/**
 * `key` names the property of the staff data that holds the answer, so it must exist there.
 */
export type LeadStep = {
  key: LeadKey
  question: string
  hint: string
  options: readonly [LeadOption, LeadOption]
  /** The option whose conversation is shown for unknown values. */
  usual: string
}

/**
 * Both answers about the time after the lead begin with these lines, so their conversations differ
 * only in the ending.
 */
const afterNumber: readonly DialogueLine[] = [
  ['顾客', '我的电话是13XXXXXXXXXX'],
  ['AI', '好的，稍后联系'],
  ['事件', '提取顾客手机号，标记顾客成为客资'],
]
const askNumber: DialogueLine = ['AI', '请问您准备什么时候拍摄呢？ 可以留个联系方式给您详细介绍']

/**
 * The order here is the order of the steps and gives the questions their numbers. The wizard's
 * step constants count on three entries.
 */
export const LEAD_STEPS: readonly LeadStep[] = [
  {
    key: 'lead_scope',
    question: '怎样向顾客索取联系方式？',
    hint: '决定来咨询就要、还是先判断目标客户。',
    usual: 'all',
    options: [
      {
        value: 'all',
        title: '所有顾客都索取',
        description: '来咨询就要联系方式',
        scene: '所有进线顾客都要联系方式',
        lines: [askNumber],
      },
      {
        value: 'conditions',
        title: '满足条件才索取',
        description: '先筛掉非目标客户，再要联系方式',
        scene: '满足需要的才需要联系方式',
        lines: [
          ['AI', '你好，请问您要在哪里拍摄呢？'],
          ['顾客', '成都能拍吗？'],
          ['AI', '抱歉我们只做上海本地拍摄哦'],
        ],
      },
    ],
  },
  {
    key: 'lead_method',
    question: '用什么方式索取联系方式？',
    hint: '两种方式对应不同的对话组件',
    usual: 'request_card',
    options: [
      {
        value: 'request_card',
        title: '问顾客要（留资卡）',
        description: '发送留资卡片，引导顾客填写电话',
        scene: '问名片方式',
        lines: [askNumber, ['AI', '【一张留资卡】']],
      },
      {
        value: 'send_card',
        title: '发我的名片引导添加',
        description: '推送名片卡，引导顾客主动加微信',
        scene: '发名片方式',
        lines: [
          ['AI', '请问您准备什么时候拍摄呢？ 可以加我给您详细介绍'],
          ['AI', '【一张名片卡】'],
        ],
      },
    ],
  },
  {
    key: 'after_lead',
    question: '拿到联系方式后，AI还继续接待吗？',
    hint: '决定留资后是否继续答疑。',
    usual: 'continue',
    options: [
      {
        value: 'stop',
        title: '不再接待',
        description: '完成留资即可',
        scene: '拿到联系方式后 选择【不接待】',
        lines: [...afterNumber, ['事件', 'AI 停止接待']],
      },
      {
        value: 'continue',
        title: '继续接待，回答问题',
        description: '留资后继续解答顾客疑问',
        scene: '拿到联系方式后 选择【继续接待】',
        lines: [...afterNumber, ['顾客', '这个产品可以再给我详细介绍下吗？'], ['AI', '好的，您有什么问题可以随时联系']],
      },
    ],
  },
]

/**
 * Looks for the stored answer, then for the usual one. An unknown `lead_scope` thus shows the
 * conversation of 'all'. The first option is the last resort, needed because `find` may return
 * nothing.
 */
export const shownOption = ({ key, options, usual }: LeadStep, data: StaffData): LeadOption =>
  options.find(({ value }) => value === data[key]) ?? options.find(({ value }) => value === usual) ?? options[0]
