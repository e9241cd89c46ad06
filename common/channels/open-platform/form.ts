import type { Webhook, WebhookForm, WorkEcConfig, XiaoShouYiConfig } from './records.ts'
import { leadEvent, type PlatformPart, type PushPlatform, pushPlatforms } from './vocabulary.ts'

/** The rules of the webhook form: its defaults, and which fields a change resets. */

const defaultFields = () => ({ push_field_type: 'default', field_config: { is_open: false } }) as const
const noParts = { workec: null, xiao_shou_yi: null, wx_push: null }

export const blankWebhook = (): WebhookForm => ({
  name: '',
  event_type: '',
  push_platform: 'Custom',
  url: '',
  delay_seconds: 0,
  enabled: true,
  conditions: [],
  condition_mode: 'any',
  exclude: [],
  ...defaultFields(),
  ...noParts,
})

export const blankWorkEc = (): WorkEcConfig => ({
  corp_id: '',
  auth_type: 'token',
  token: '',
  app_id: '',
  app_secret: '',
  send_type: 'create_client',
  system_config: {},
  client_attr_config: [],
})

export const blankXiaoShouYi = (): XiaoShouYiConfig => ({
  client_id: '',
  client_secret: '',
  username: '',
  password: '',
  security_token: '',
  uri: '',
  default_config: { enable_activity_record: false },
  // These two fields are always sent: they tell where the lead came from.
  xiao_shou_yi_attr_config: ['source', 'sub_source'].map(value_key => ({ field_name: '', field_id: '', value_key })),
})

/** Reads the form from a stored webhook. Other members that the cloud stores are dropped and never sent back. */
export function webhookFormOf(webhook: Webhook | null): WebhookForm {
  const blank = blankWebhook()
  if (!webhook) return blank
  const stored = { ...webhook.data, name: webhook.name }
  const fields = Object.entries(blank).map(([field, value]) => [field, stored[field as keyof WebhookForm] ?? value])
  return Object.fromEntries(fields)
}

/** The form as it is sent: a platform that isn't supported yet is off, and leaves the one chosen after it as it was. */
export const webhookBodyOf = (form: WebhookForm): WebhookForm => ({
  ...form,
  enabled: form.enabled && !pushPlatforms[form.push_platform].staysOff,
})

/** What a newly chosen event starts with. */
export const withEvent = (
  event_type: WebhookForm['event_type'],
): Pick<WebhookForm, 'event_type' | 'conditions' | 'exclude' | 'push_platform'> => ({
  event_type,
  conditions: [],
  exclude: [],
  push_platform: 'Custom',
})

/** What a newly chosen platform starts with. */
export const withPlatform = (
  push_platform: PushPlatform,
): Pick<WebhookForm, 'push_platform' | 'url' | 'push_field_type' | 'field_config' | PlatformPart> => ({
  push_platform,
  url: '',
  ...defaultFields(),
  ...noParts,
  ...(push_platform === 'WorkEC' && { workec: blankWorkEc() }),
  ...(push_platform === 'XiaoShouYi' && { xiao_shou_yi: blankXiaoShouYi() }),
  ...(push_platform === 'WxPush' && { wx_push: { agent_ids: [] } }),
})

/** The platforms that support an event. Null if only a custom URL is possible. */
export function platformsFor(event: WebhookForm['event_type']): { choice: PushPlatform[]; fixed: boolean } | null {
  if (!event || event.startsWith('event_type_')) return null
  const choice = Object.entries(pushPlatforms).flatMap(([id, { events }]) =>
    events.includes(event) ? (id as PushPlatform) : [],
  )
  return { choice, fixed: choice.length === 1 }
}

const filled = (text: string | undefined) => Boolean(text?.trim())
const isOutsideId = (id: number | undefined) => Number.isInteger(id) && Number(id) >= 1 && Number(id) <= 9_999_999_999

export const isWorkEcComplete = (config: WorkEcConfig): boolean =>
  /^[1-9]\d{0,19}$/.test(config.corp_id) &&
  config.send_type === 'create_client' &&
  Boolean(config.system_config.opt_user_id) &&
  (config.auth_type === 'token' ? config.token !== '' : config.app_id !== '' && config.app_secret !== '')

export function isXiaoShouYiComplete(config: XiaoShouYiConfig): boolean {
  const { client_id, client_secret, username, password, security_token, uri, default_config } = config
  const { entityType, enable_activity_record, type, belongId } = default_config
  return (
    [client_id, client_secret, username, password, security_token, uri].every(filled) &&
    isOutsideId(entityType) &&
    (!enable_activity_record || (filled(type) && isOutsideId(belongId))) &&
    config.xiao_shou_yi_attr_config.every(
      row =>
        filled(row.field_name) &&
        (row.value_key ? !isChannelRow(row) || filled(row.field_id) : filled(row.fixed_value)),
    )
  )
}

/** Rows for a lead's source. They can be edited but not removed. */
export const isChannelRow = ({ value_key }: { value_key?: string }): boolean =>
  value_key === 'source' || value_key === 'sub_source'

export function isWebhookReady(form: WebhookForm): boolean {
  const { field_config, workec, xiao_shou_yi, wx_push } = form
  if (!filled(form.name) || !form.event_type || form.conditions.some(({ value }) => value.length === 0)) return false
  if (field_config.is_open && !field_config.items?.some(({ enabled }) => enabled)) return false
  switch (pushPlatforms[form.push_platform]?.part) {
    case 'workec':
      return workec !== null && isWorkEcComplete(workec)
    case 'xiao_shou_yi':
      return xiao_shou_yi !== null && isXiaoShouYiComplete(xiao_shou_yi)
    case 'wx_push':
      return Boolean(wx_push?.agent_ids.length)
    default:
      return form.push_platform in pushPlatforms && form.url !== ''
  }
}

export const hasExclusions = ({ event_type }: WebhookForm): boolean => event_type === leadEvent
