/*
 * Describes webhooks as stored, as edited in the form, and as logged after a push, along with API
 * keys. The form is flat, while a stored webhook keeps its name on the record and the other fields
 * under data; webhookFormOf joins the two.
 */
import type { ConsoleRecord } from '../../console/records.ts'
import type { LeadExclusion, PushLogStatus, PushPlatform, WebhookEventType } from './vocabulary.ts'

/**
 * An empty value list keeps the form from being ready.
 */
export type WebhookCondition = { field: 'source'; operator: string; value: string[] }

export type PushFieldCatalogItem = { key: string; display_name: string; is_custom: boolean; tag?: string }
export type PushFieldItem = PushFieldCatalogItem & { order: number; enabled: boolean }
/** The fields in a group robot's message, in order. Without a selection the cloud uses its defaults. */
export type PushFieldConfig = { is_open: boolean; items?: PushFieldItem[] }

/**
 * The field id is a number here but a text in XiaoShouYiAttrRow.
 */
export type WorkEcAttrRow = { field_name: string; field_id: number; value_key?: string; value?: string }
export type WorkEcConfig = {
  corp_id: string
  auth_type: 'token' | 'app_id_and_app_secret'
  token: string
  app_id: string
  app_secret: string
  send_type: 'create_client' | 'import_clue'
  /**
   * The form is complete once opt_user_id is set; zero counts as not set.
   */
  system_config: { source_value?: number; opt_user_id?: number }
  client_attr_config: WorkEcAttrRow[]
}

/**
 * With a value_key, the row takes its data from the lead. Without one, fixed_value must be filled.
 */
export type XiaoShouYiAttrRow = { field_name: string; field_id: string; value_key?: string; fixed_value?: string }
export type XiaoShouYiConfig = {
  client_id: string
  client_secret: string
  username: string
  password: string
  security_token: string
  uri: string
  /**
   * type and belongId are required just when enable_activity_record is true.
   */
  default_config: { entityType?: number; enable_activity_record: boolean; type?: string; belongId?: number }
  xiao_shou_yi_attr_config: XiaoShouYiAttrRow[]
}

export type WxPushConfig = { agent_ids: string[] }

export type WebhookForm = {
  name: string
  /**
   * Empty until an event is chosen, and not ready while it is.
   */
  event_type: WebhookEventType | ''
  push_platform: PushPlatform
  url: string
  delay_seconds: number
  enabled: boolean
  conditions: WebhookCondition[]
  condition_mode: 'any' | 'all'
  exclude: LeadExclusion[]
  push_field_type: 'default' | 'custom'
  field_config: PushFieldConfig
  /**
   * Choosing a platform sets all three parts to null, then fills the one that the platform uses,
   * if any.
   */
  workec: WorkEcConfig | null
  xiao_shou_yi: XiaoShouYiConfig | null
  wx_push: WxPushConfig | null
}

/**
 * Every member may be absent; webhookFormOf then takes the blank form's default.
 * integration_status isn't a form field, so it is dropped on reading.
 */
type WebhookData = Partial<Omit<WebhookForm, 'name'>> & { integration_status?: string }
export type Webhook = Omit<ConsoleRecord<WebhookData>, 'kind'> & { secret?: string }

export type WebhookPushLog = {
  id: string
  created_at: number
  name: string
  event_type: string
  body: unknown
  status: PushLogStatus
  result: unknown
  can_retry: boolean
}
export type WebhookLogPage = { items: WebhookPushLog[]; total: number; has_more: boolean }

/** The API key for the merchant's own programs. The secret is included only on request. */
export type ApiKey = { app_key: string; version: number; secret_key?: string }
export type ApiKeys = { items: ApiKey[] }
