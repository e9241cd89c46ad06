/*
 * Turns customer events into entries of the webhook log. For an event, push goes through the
 * stored webhooks, keeps those whose event type, switch and conditions fit, and logs the body that
 * bodyOf builds along with a made-up result. One table of built-in fields serves both the catalog
 * that names what can be pushed and the readers that fetch the values, so a field added there
 * appears in both.
 */
import type { PushFieldCatalogItem, Webhook, WebhookCondition } from '#common/channels/open-platform/records.ts'
import { pushPlatforms, type WebhookEventType } from '#common/channels/open-platform/vocabulary.ts'
import type { PlainRecord } from '#common/checks.ts'
import { channelPlatforms } from '#common/console/platforms.ts'
import { dateTime } from '../days.ts'
import type { Records, Row, Session } from '../records.ts'

type CustomerEvent = { event: WebhookEventType; customer: Row<'customer'>; message?: string }
type Reader = (customer: Row<'customer'>, records: Records) => unknown

const platformName = (id: unknown) => channelPlatforms.find(([each]) => each === id)?.[1]
/**
 * Reads only the customer's last conversation in list order, and at most its last ten messages,
 * one to a line.
 */
const lastWords = ({ id }: Row<'customer'>, records: Records) =>
  records
    .list('conversation')
    .findLast(({ data }) => data.customer_id === id)
    ?.messages?.slice(-10)
    .map(({ role, content }) => `${role === 'user' ? '顾客' : '客服'}：${content}`)
    .join('\n')

/** The built-in customer fields that a push can contain. */
const fields: Record<string, { name: string; tag?: string; read: Reader }> = {
  name: { name: '顾客名称', read: ({ name }) => name },
  tel: { name: '电话', read: ({ data }) => data.phone },
  weixin: { name: '微信', read: ({ data }) => data.wechat },
  source: { name: '渠道', read: ({ data }) => platformName(data.channel) },
  sub_source: { name: '渠道账号', read: ({ data }, records) => records.find('channel', data.channel_id)?.name },
  resourced_at: { name: '留资时间', read: ({ data }) => data.lead_at && dateTime(data.lead_at) },
  tags: {
    name: '顾客标签',
    // A tag that can't be found yields an empty list, which flatMap drops.
    read: ({ data }, records) => data.tag_ids?.flatMap(id => records.find('tag', id)?.name ?? []).join('、'),
  },
  chat_history: { name: '聊天记录', read: lastWords },
  summary: { name: 'AI印象', read: ({ data }) => data.summary },
  red_id: {
    name: '小红书号',
    tag: '小红书渠道专属',
    read: ({ data }) => data.visit_source_extra?.redbook_info?.red_id,
  },
  ad_info: { name: '广告信息', tag: '有广告数据时推送', read: ({ data }) => data.ad_info?.name },
}

export function fieldCatalog(records: Records): PushFieldCatalogItem[] {
  // A stored field with a built-in key, such as tel, is left out here so that the catalog doesn't
  // list it twice.
  const own = records.list('field').filter(({ data }) => !(String(data.key) in fields))
  return [
    ...Object.entries(fields).map(([key, { name, tag }]) => ({ key, display_name: name, is_custom: false, tag })),
    ...own.map(({ name, data }) => ({ key: String(data.key), display_name: name, is_custom: true })),
  ]
}

const defaults = ['name', 'tel', 'weixin', 'source']

function bodyOf({ data }: Webhook, { event, customer, message }: CustomerEvent, records: Records): PlainRecord {
  const { field_config, push_platform = 'Custom' } = data
  // If all items are switched off, this is an empty list and not the defaults, which apply only
  // when the items are missing.
  const chosen = field_config?.items?.filter(({ enabled }) => enabled).map(({ key }) => key) ?? defaults
  const value = (key: string) => fields[key]?.read(customer, records) ?? customer.data.fields?.[key]
  // Platforms without a robot get a fixed shape with the raw keys and the message; the chosen
  // fields and display names matter only for robots.
  if (!pushPlatforms[push_platform].robot) {
    const known = Object.fromEntries(defaults.map(key => [key, value(key)]))
    return { event_type: event, customer: { id: customer.id, ...known }, ...(message !== undefined && { message }) }
  }
  const names = new Map(fieldCatalog(records).map(({ key, display_name }) => [key, display_name]))
  const told = chosen.map(key => [names.get(key) ?? key, value(key)] as const)
  // Display names become the keys, so of two fields with the same name the later one wins. Empty
  // texts are left out, but 0 and false stay.
  return Object.fromEntries(told.filter(([, said]) => said !== undefined && said !== ''))
}

function isMet({ operator, value }: WebhookCondition, source: string): boolean {
  // The source is the customer's channel, whatever the condition is about. Operators other than
  // the two negative ones all mean inclusion.
  const isIn = value.includes(source)
  return operator === 'ne' || operator === 'not_contains' ? !isIn : isIn
}

/** Logs a push for each webhook that listens to the event. Nothing is sent. */
export function push({ records, now }: Pick<Session, 'records' | 'now'>, customerEvent: CustomerEvent): void {
  const { event, customer } = customerEvent
  const source = String(customer.data.channel)
  for (const row of records.list('webhook')) {
    const webhook = row as unknown as Webhook
    const { event_type, enabled, conditions = [], condition_mode, url = '', delay_seconds = 0 } = webhook.data
    const met = conditions.filter(condition => isMet(condition, source)).length
    // With one of two conditions met, mode 'all' compares 1 with 2 and skips the webhook, while
    // any other mode needs just one and logs it.
    const fits = conditions.length === 0 || (condition_mode === 'all' ? met === conditions.length : met > 0)
    if (event_type !== event || enabled === false || !fits) continue
    // As no request goes out, the address decides the logged outcome: 'fail' anywhere in it gives
    // a 502.
    const isRefused = url.includes('fail')
    records.add(
      'webhook_log',
      row.name,
      {
        event_type: event,
        body: bodyOf(webhook, customerEvent, records),
        result: isRefused ? { status: 502, message: 'Bad Gateway' } : { status: 200, body: { code: 0 } },
        due: now / 1000 + delay_seconds,
      },
      { status: isRefused ? 'failed' : 'succeeded' },
    )
  }
}
