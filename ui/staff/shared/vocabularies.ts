/** The stored values of staff and tasks with their labels. */

/** The first three run in sequence, the others throughout the conversation. */
export const STAFF_SKILL_NODES = [
  ['filter', '筛选'],
  ['lead', '获线'],
  ['service', '服务'],
  ['silence', '沉默追问'],
  ['extract', '信息提取'],
] as const

export const SKILL_PANEL_SECTIONS = [
  ['role', '技能角色'],
  ['style', '对话风格'],
  ['scripts', '话术库'],
  ['flow', '对话流程'],
  ['target', '服务对象'],
] as const

type CardPlatform = {
  platform: string
  label: string
  types: readonly (readonly [type: string, label: string])[]
}
/** The cards that ask customers for their number. */
export const STAFF_CARD_TYPES: readonly CardPlatform[] = [
  {
    platform: 'douyin',
    label: '抖音',
    types: [
      ['smart_card', '智能卡片'],
      ['lead_card', '抖音留资卡'],
      ['appointment_card', '抖音预约卡'],
      ['collect_card', '抖音一键留电话'],
    ],
  },
  {
    platform: 'xiaohongshu',
    label: '小红书',
    types: [
      ['smart_card', '智能卡片'],
      ['lead_card', '小红书留资卡'],
      ['transaction_card', '小红书交易卡'],
    ],
  },
  {
    platform: 'douyin_local',
    label: '抖音来客广告',
    types: [
      ['smart_card', '智能卡片'],
      ['lead_card', '抖音来客广告留资卡'],
    ],
  },
]

export const SILENCE_CONDITION_OPERATORS = [
  ['eq', '等于'],
  ['ne', '不等于'],
  ['contains', '包含'],
  ['not_contains', '不包含'],
  ['empty', '为空'],
  ['not_empty', '不为空'],
] as const

export const FOLLOWUP_CONTENT_MODES = [
  ['ai', 'AI智能'],
  ['fixed', '指定内容'],
  ['reference', '参考话术'],
] as const

/** Events can be filtered for, but not created here: only the cloud makes such tasks. */
export const TASK_TRIGGER_TYPES = [
  ['keyword', '文本 · 关键词'],
  ['intent', '文本 · 意图'],
  ['note_card', '小红书笔记卡'],
  ['image', '图片'],
  ['event', '事件'],
] as const

export const TASK_MESSAGE_TYPES = [
  ['text', '文本'],
  ['image', '图片'],
  ['note_card', '小红书笔记卡'],
  ['contact_card', '小红书名片卡'],
] as const

export const TASK_ACTIONS = [
  ['message', '发送消息'],
  ['pause', '暂停 AI 接待'],
] as const

export const TASK_SCOPES = [
  ['all', '全部渠道'],
  ['partial', '指定渠道'],
] as const

/** Whether the customer has left contact details. */
export const TASK_LEAD_SCOPES = [
  ['all', '全部顾客'],
  ['known', '已留资'],
  ['unknown', '未留资'],
] as const

/** Customers' intentions with example messages. */
export const TASK_INTENT_TYPES = [
  { id: 'custom', label: '自定义', example: '' },
  { id: 'add_wechat', label: '顾客表示要加客服微信', example: '顾客说：加你微信' },
  { id: 'ask_contact', label: '顾客问客服要联系方式', example: '顾客说：给个你们的联系方式\n顾客说：我加你' },
  {
    id: 'refuse_contact',
    label: '顾客不愿意留联系方式',
    example: '顾客说：就在当前平台沟通\n顾客说：就在抖音上沟通\n顾客说：就在这里说',
  },
  { id: 'current_wechat', label: '视频号顾客表示这就是我的微信', example: '顾客说：就这个微信' },
] as const

/** The platforms whose own messages can pause the AI. */
export const PAUSE_PLATFORMS = [
  ['xiaohongshu', '小红书'],
  ['douyin', '抖音'],
  ['kuaishou', '快手'],
  ['wx_video', '视频号'],
  ['wecom', '企业微信'],
  ['wechat_personal', '个人微信'],
] as const

export const TEAM_ROLES = [
  { id: 'single', label: '单个 AI', help: '在指定接待范围下由当前 AI 独立接待' },
  {
    id: 'supervisor',
    label: '团队主管',
    help: '引导意图不明确的顾客，帮助他们发现并明确自己的真实需求，明确后交给团队内其他 AI 接待；需要与「自定义团队角色」配合使用',
  },
  {
    id: 'custom',
    label: '自定义团队角色',
    help: '自定义AI员工在团队中的角色；需要与「团队主管」配合使用',
  },
] as const
