import type { ChannelPlatform } from '../console/platforms.ts'
import type { ConsoleRecord } from '../console/records.ts'

/** The shop's accounts on other platforms: how they are connected, and how each of them handles customers. */

export { type ChannelPlatform, channelPlatforms as CHANNEL_PLATFORMS } from '../console/platforms.ts'

export type ChannelAuthorizationMode = 'oauth' | 'manual' | 'shop' | 'scan' | 'device' | 'association' | 'guide'

/** What the cloud supports on one platform. */
export type ChannelContract = {
  id: ChannelPlatform
  name: string
  description: string
  /** In the order of their buttons. */
  modes: readonly ChannelAuthorizationMode[]
  /** The platform's authorisation service is set up. */
  configured: boolean
  revoke_configured: boolean
  scan_provinces: readonly string[]
  /** The platform's page for partners. Accounts are connected there by hand. */
  entry_url?: string
}

/** Which events create a conversation on Douyin. */
export type ConversationSettings = {
  create_on: 'enter' | 'message'
  platform_messages: 'create' | 'existing'
}
export const conversationDefaults: ConversationSettings = { create_on: 'message', platform_messages: 'create' }

export type ChannelData = {
  platform: ChannelPlatform
  remark?: string
  /** Enabled unless false. */
  reception_enabled?: boolean
  conversation_settings?: Partial<ConversationSettings>
  /** Present while the outcome of revoking the authorisation is unclear: its idempotency key. */
  revocation_key?: string
  /** The account can send messages. */
  authorized?: boolean
}
/** A change of one setting of an account. */
export type ChannelControl =
  | { operation: 'remark'; value: string }
  | { operation: 'reception'; value: boolean }
  | { operation: 'conversation_settings'; value: ConversationSettings }
export type ChannelAccount = ConsoleRecord<ChannelData>
export type ChannelAccounts = { contracts: readonly ChannelContract[]; items: readonly ChannelAccount[] }

export const CHANNEL_STATUS_LABELS: Readonly<Record<string, string>> = {
  authorized: '已授权',
  expired: '授权过期',
  failed: '授权异常',
  revoked: '授权失效',
  starting: '授权处理中',
  pending: '等待扫码或授权',
  querying: '正在查询授权',
  unknown: '授权结果尚未确认',
  succeeded: '授权成功',
}

/** One attempt to connect an account. */
export type ChannelAuthorization = {
  status: string
  message: string
  qr_url?: string
  /** The main process validates this URL and opens it in a window. */
  authorization_url?: string
  platform?: string
  mode?: string
  /** Unix seconds. */
  expires_at?: number
}
export const isFinalAuthorization = (status: string) => ['succeeded', 'failed', 'expired'].includes(status)

type FormFields = readonly (readonly [key: string, label: string])[]

export const MANUAL_AUTH_FIELDS: FormFields = [
  ['name', '名称'],
  ['app_key', 'AppKey'],
  ['app_secret', 'AppSecret'],
  ['token', 'Token'],
  ['encoding_aes_key', 'EncodingAESKey'],
]
export const SHOP_AUTH_FIELDS: FormFields = [
  ['app_id', '小店id'],
  ['app_secret', '小店密钥'],
]

/** The provinces where a device can be located. Two of them need a city, too. */
export const CHANNEL_PROVINCES: readonly { name: string; cities?: readonly string[] }[] = [
  ...['北京市', '天津市', '河北省', '山西省', '内蒙古自治区', '辽宁省', '吉林省', '黑龙江省', '上海市'],
  ...['江苏省', '浙江省', '安徽省', '福建省', '江西省', '山东省', '河南省', '湖北省', '湖南省', '广东省'],
  ...['广西壮族自治区', '海南省', '重庆市', '四川省', '贵州省', '云南省', '西藏自治区', '陕西省', '甘肃省'],
  ...['青海省', '宁夏回族自治区', '新疆维吾尔自治区', '台湾省', '香港特别行政区', '澳门特别行政区'],
].map(name => {
  const cities = { 河南省: ['郑州市', '平顶山市'], 广东省: ['深圳市', '东莞市', '佛山市'] }[name]
  return cities ? { name, cities } : { name }
})

/** The platform's own cards that can be edited here for Douyin accounts. */
export const CHANNEL_CARD_TYPE_LABELS = { question_card: '问题引导卡片', lead_card: '留资卡片' } as const
export type ChannelCardType = keyof typeof CHANNEL_CARD_TYPE_LABELS
export const channelCardTypes = Object.keys(CHANNEL_CARD_TYPE_LABELS) as ChannelCardType[]

export type ChannelCard = { id: string; name: string; type: ChannelCardType; updated_at: number; version: number }
/** `configured` is false if the account's card service isn't set up. */
export type ChannelCards = { items: ChannelCard[]; configured: boolean }

export const LEAD_FIELDS = { name: '姓名', phone: '手机号', city: '城市' } as const
export type LeadField = keyof typeof LEAD_FIELDS

type QuestionCard = { guide: string; questions: readonly string[] }
export type LeadCard = { guide: string; asset_id: string; fields: readonly LeadField[] }

export type ChannelCardContent =
  { type: 'question_card'; definition: QuestionCard } | { type: 'lead_card'; definition: LeadCard }

export type ChannelCardOperation =
  | ({ operation: 'create' } & ChannelCardContent)
  | ({ operation: 'update'; card_id: string; expected_version: number } & ChannelCardContent)
  | { operation: 'delete'; type: ChannelCardType; card_id: string; expected_version: number }

/** The state of an operation on the platform. `completed` and `failed` are final; `unknown` has to be looked up. */
export type OperationAnswer = { status: string; message: string }
