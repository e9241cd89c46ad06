/** The events and the target platforms of webhooks. */

export const webhookEvents = [
  ['client_become_resource', '顾客成为客资'],
  ['client_send_msg', '顾客发送消息'],
  ['im_enter_msg', '抖音进线事件'],
  ['update_client_attr', '更新顾客'],
  ['event_type_end_chat_session', '生成AI印象'],
  ['event_type_common_end_chat_session', '对话结束'],
  ['channel_push_auth_event', '渠道账号状态变更'],
] as const
/**
 * The union of the ids in the table above. A new row there extends the type without a change here.
 */
export type WebhookEventType = (typeof webhookEvents)[number][0]

/**
 * satisfies checks the id against the table but keeps the literal type. The form offers exclusions
 * for this event alone.
 */
export const leadEvent = 'client_become_resource' satisfies WebhookEventType
const ofCustomers: readonly WebhookEventType[] = [leadEvent, 'update_client_attr']
/**
 * Derived from the table, so a new event is offered for custom URLs at once.
 */
const everything = webhookEvents.map(([id]) => id)

/** The settings that only one platform has. */
export type PlatformPart = 'workec' | 'xiao_shou_yi' | 'wx_push'

export type PushPlatform = 'FeiShu' | 'Lark' | 'DingDing' | 'WeCom' | 'WxPush' | 'WorkEC' | 'XiaoShouYi' | 'Custom'

/**
 * The type demands an entry for each platform. The order of the entries is the order in which
 * platformsFor offers them.
 */
export const pushPlatforms: Readonly<
  Record<
    PushPlatform,
    {
      label: string
      /**
       * platformsFor searches these lists. "client_send_msg" is in the list of Custom alone, so
       * the choice has one member and is fixed.
       */
      events: readonly WebhookEventType[]
      /** The URL belongs to a group robot. The merchant selects the fields of its messages. */
      robot?: true
      /**
       * Tells isWebhookReady which settings to check. A platform without a part needs a URL
       * instead.
       */
      part?: PlatformPart
      /** The cloud doesn't support this platform yet: webhooks can be saved but not enabled. */
      staysOff?: true
    }
  >
> = {
  FeiShu: { label: '飞书', events: ofCustomers, robot: true },
  Lark: { label: 'Lark', events: ofCustomers, robot: true },
  DingDing: { label: '钉钉', events: ofCustomers, robot: true },
  WeCom: { label: '企业微信', events: ofCustomers, robot: true },
  WxPush: {
    label: '微信服务号-Morvia AI',
    events: [leadEvent, 'channel_push_auth_event'],
    part: 'wx_push',
    staysOff: true,
  },
  WorkEC: { label: 'EC', events: ofCustomers, part: 'workec' },
  XiaoShouYi: { label: '销售易', events: [leadEvent], part: 'xiao_shou_yi', staysOff: true },
  Custom: { label: '自定义', events: everything },
}

/**
 * These apply to the lead event; choosing another event empties the selection.
 */
export const leadExclusions = [
  ['wechat_copy', '复制小红书名片卡（个人微信）'],
  ['added_qiye_wx_list', '添加小红书名片卡（企业微信）'],
  ['open_transaction_card', '点击小红书交易卡'],
  ['manual_tag_resource', '手动标记为客资'],
] as const
export type LeadExclusion = (typeof leadExclusions)[number][0]

export const pushLogStatuses = [
  ['succeeded', '成功'],
  ['failed', '失败'],
  ['queued', '等待推送'],
  ['running', '正在推送'],
  ['unknown', '回执待核对'],
  ['cancelled', '已取消'],
] as const
export type PushLogStatus = (typeof pushLogStatuses)[number][0]

/**
 * An id that the table lacks is returned as it is, so a log entry with an unknown event or status
 * still shows something.
 */
const labelIn = (table: readonly (readonly [string, string])[], id: string) =>
  table.find(([each]) => each === id)?.[1] ?? id
export const eventLabel = (id: string): string => labelIn(webhookEvents, id)
export const pushLogLabel = (id: string): string => labelIn(pushLogStatuses, id)

/** The data that can be written into a CRM's own fields. */
export const ecValueFields = [
  ['chat_entry', '聊天入口'],
  ['chat_history', '聊天记录'],
  ['sub_source', '渠道账号'],
  ['resourced_at', '留资时间'],
  ['tags', '顾客标签'],
] as const

/**
 * The rows for source and sub_source are part of every blank configuration and can't be removed in
 * the form. Both need a field id as well as a name.
 */
export const salesValueFields = [
  ['source', '渠道'],
  ['sub_source', '渠道账号'],
  ['agent_name', '客服昵称'],
  ['weixin', '微信'],
  ['chat_history', '聊天记录'],
  ['resourced_at', '留资时间'],
  ['tags', '顾客标签'],
] as const
