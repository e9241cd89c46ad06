import { isRecord } from '#common/checks.ts'
import type { Customer } from '#common/console/customers.ts'
import { AVATAR_HOSTS } from '#common/product.ts'

/** Formats the records of customers. Any field may be missing or have an unexpected type. */

type Row = readonly [label: string, text: string]

/** Only strings and numbers can be shown. */
export const shownText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : ''

const joined = (parts: unknown[]) => parts.map(shownText).filter(Boolean).join(' - ')

/** The picture's URL if its host is allowed, else null: only the platforms' own hosts may learn who looks at it. */
export function allowedAvatarUrl(avatar: unknown): string | null {
  const url = typeof avatar === 'string' ? URL.parse(avatar) : null
  if (url?.protocol !== 'https:' || url.username || url.password || url.port) return null
  return AVATAR_HOSTS.some(host => url.hostname === host || url.hostname.endsWith(`.${host}`)) ? url.href : null
}

type Redbook = NonNullable<NonNullable<Customer['data']['visit_source_extra']>['redbook_info']>

export function redbookOf({ data }: Customer): Redbook {
  const info = data.visit_source_extra?.redbook_info
  return isRecord(info) ? info : {}
}

export function regionOf(customer: Customer): string {
  const { country, province, city } = customer.data.location ?? {}
  return shownText(redbookOf(customer).area) || joined([country, province].filter(part => part !== city).concat(city))
}

const visits = [
  ['浏览器', 'browser_family'],
  ['操作系统', 'os_family'],
  ['搜索引擎', 'search_engine'],
  ['搜索词', 'query'],
  ['关键词', 'keyword'],
] as const
const campaigns = [
  ['UTM来源渠道', 'utm_source'],
  ['UTM推广媒介', 'utm_medium'],
  ['UTM活动名称', 'utm_campaign'],
  ['UTM关键词', 'utm_term'],
  ['UTM内容标识', 'utm_content'],
] as const
const advertisements = [
  ['广告主', 'advertiser_name', 'advertiser_id'],
  ['广告计划', 'campaign_name', 'campaign_id'],
  ['广告创意', 'creativity_name', 'creativity_id'],
  ['广告', 'ad_name', 'ad_id'],
  ['广告素材-标题', '', 'ad_material_title_id'],
  ['广告素材-图片', '', 'ad_material_image_id'],
  ['广告素材-视频', '', 'ad_material_video_id'],
  ['广告素材-抖加视频', '', 'ad_object_id'],
] as const

/** Where the customer came from. */
export function visitRows({ data }: Customer, channels: readonly { id: string; name: string }[]): Row[] {
  const { utm_info = {}, ad_info = {} } = data
  const source = channels.find(({ id }) => id === data.channel_id)?.name
  const rows: Row[] = [
    ...visits.map(([label, key]): Row => [label, shownText(data[key])]),
    ['IP', shownText(data.location?.ip)],
    ...campaigns.map(([label, key]): Row => [label, shownText(utm_info?.[key])]),
    ['访问入口', data.channel === 'xiaohongshu' ? shownText(data.chat_entry) : ''],
    ...advertisements.map(([label, name, id]): Row => [label, joined([ad_info?.[name], ad_info?.[id]])]),
  ]
  return [
    ['来源账号', source || shownText(data.sub_source) || shownText(data.channel) || '-'],
    ...rows.filter(([, text]) => text),
  ]
}

type VirtualNumber = { number: string; real: string; expiry: Date | null; expired: boolean }

/** Temporary phone numbers that the platform assigns to a customer; null where there can't be any. */
export function virtualNumbers({ data }: Customer, now = Date.now()): VirtualNumber[] | null {
  const leads = data.visit_source_extra?.douyin_info?.lead_info
  if (data.channel !== 'douyin' || !Array.isArray(leads)) return null
  return leads.flatMap(lead => {
    const { phone_num, privacy_phone_num, expire_time } = lead ?? {}
    if (typeof phone_num !== 'string' || !phone_num) return []
    const expiry = shownText(expire_time) ? new Date(expire_time as string | number) : null
    return {
      number: phone_num,
      real: shownText(privacy_phone_num) || '-',
      expiry,
      expired: Number(expiry ?? now) < now,
    }
  })
}
