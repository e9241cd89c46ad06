/*
 * Accepts requests for API keys and webhooks, and checks that a webhook suits the platform it
 * pushes to. A webhook's body is checked in two stages. First `exactly` tests the members one by
 * one, letting the platform settings hold anything; then `fitsPlatform` looks up the platform and
 * tests those settings with the check from `configs`. The order matters, since the lookup relies
 * on a known platform name.
 */
import type { ApiKeys, PushFieldCatalogItem, Webhook, WebhookLogPage } from '../../../channels/open-platform/records.ts'
import {
  ecValueFields,
  leadExclusions,
  type PlatformPart,
  type PushPlatform,
  pushPlatforms,
  webhookEvents,
} from '../../../channels/open-platform/vocabulary.ts'
import { isRecord } from '../../../checks.ts'
import type { RecordPage } from '../../../console/records.ts'
import { trusted } from '../../answers/shapes.ts'
import { anything, type Check, exactly, flag, like, list, oneOf, text, whole } from '../../request-checks.ts'
import { bare } from '../../request-rows.ts'
import {
  both,
  type ConsoleRows,
  change,
  either,
  idList,
  named,
  once,
  paging,
  parameters,
  search,
  second,
  version,
  withParameters,
} from './forms.ts'

/**
 * Keeps the first entry of each pair: `[['a', 'A'], ['b', 'B']]` gives `['a', 'b']`.
 */
const idsOf = (table: readonly (readonly [string, string])[]) => table.map(([id]) => id)

const outsideId = whole(1, 9_999_999_999)
/**
 * The range from `!` to `~` is visible ASCII, so spaces, control characters and accented letters
 * fail.
 */
const credential = like(/^[!-~]{1,512}$/)
/**
 * Applied to the settings of platforms that a webhook doesn't use. Omitting them or sending null
 * passes, but an empty object doesn't.
 */
const empty: Check = value => value === undefined || value === null

const ecAttribute = { field_id: outsideId, field_name: text(1, 160) }
type Members = Record<string, Check>
/**
 * Each way of signing in requires its own credentials and tolerates those of the other with any
 * value, so switching the type doesn't force a caller to drop the old fields.
 */
const signIns: { needed: Members; more: Members }[] = [
  { needed: { auth_type: oneOf('token'), token: credential }, more: { app_id: anything, app_secret: anything } },
  {
    needed: { auth_type: oneOf('app_id_and_app_secret'), app_id: credential, app_secret: credential },
    more: { token: anything },
  },
]
/**
 * Makes one complete alternative per way of signing in. An attribute either maps a `value_key` or
 * has a fixed `value`: the first form needs a falsy `value`, the second refuses a filled
 * `value_key`, so an entry with both filled fails.
 */
const validEc = either(
  ...signIns.map(({ needed, more }) =>
    exactly(
      {
        corp_id: like(/^[1-9][0-9]{0,19}$/),
        send_type: oneOf('create_client', 'import_clue'),
        system_config: exactly({ opt_user_id: outsideId }, { source_value: whole(0, 9_999_999_999) }),
        ...needed,
      },
      {
        ...more,
        client_attr_config: either(
          value => value === null,
          list(
            either(
              exactly(
                {
                  ...ecAttribute,
                  value_key: oneOf(...idsOf(ecValueFields)),
                },
                { value: (value: unknown) => !value },
              ),
              exactly(
                { ...ecAttribute, value: text(1, 2000) },
                { value_key: (value: unknown) => typeof value !== 'string' || !value },
              ),
            ),
            0,
            100,
          ),
        ),
      },
    ),
  ),
)

/** Text without control characters that isn't blank. */
const plain = (most: number): Check => both(named(most), like(/^[^\0-\x1f]*$/))
/**
 * Common to mapped and fixed rows. A null `field_id` is accepted here, but `isSalesMapping`
 * demands a filled one for the two source rows.
 */
const salesRow = {
  needed: { field_name: plain(160) },
  more: { field_id: either(value => value === null, text(0, 160)) },
}
/**
 * The minimum is two rows because `isSalesMapping` needs one for `source` and one for
 * `sub_source`.
 */
const salesRows = list(
  either(
    exactly({ ...salesRow.needed, value_key: plain(80) }, salesRow.more),
    exactly({ ...salesRow.needed, fixed_value: plain(2000) }, salesRow.more),
  ),
  2,
  100,
)

/**
 * Holds the rules that span rows, so `salesRows` must have passed first. Keys are unique, so two
 * source rows mean one of each kind. `source` to f1 with `sub_source` to f2 passes; f1 for both
 * fails as a duplicate.
 */
function isSalesMapping(value: unknown): boolean {
  const rows = value as { value_key?: string; field_id?: string | null }[]
  // `flatMap` drops the empty arrays, so several fixed rows without a key don't count as
  // duplicates.
  const keys = rows.flatMap(({ value_key }) => value_key ?? [])
  // `||` leaves out empty ids as well as null, so rows without a field don't clash.
  const ids = rows.flatMap(({ field_id }) => field_id || [])
  const sources = rows.filter(({ value_key }) => value_key === 'source' || value_key === 'sub_source')
  return (
    new Set(keys).size === keys.length &&
    new Set(ids).size === ids.length &&
    sources.length === 2 &&
    sources.every(({ field_id }) => field_id)
  )
}

const validSales = exactly({
  client_id: plain(512),
  client_secret: plain(512),
  username: plain(512),
  password: plain(512),
  security_token: plain(512),
  uri: plain(512),
  default_config: either(
    exactly({
      entityType: outsideId,
      enable_activity_record: oneOf(true),
      type: plain(160),
      belongId: outsideId,
    }),
    exactly({ entityType: outsideId, enable_activity_record: oneOf(false) }),
  ),
  xiao_shou_yi_attr_config: both(salesRows, isSalesMapping),
})

const validWxPush = exactly({ agent_ids: idList(1, 100) })

/**
 * Up to 1031 items with an order from 0 to 1030 leaves each item a position of its own.
 */
const fieldConfig = exactly(
  { is_open: flag },
  {
    items: list(
      exactly(
        { key: text(1, 100), display_name: text(1, 160), is_custom: flag, enabled: flag, order: whole(0, 1030) },
        { tag: text(0, 64) },
      ),
      0,
      1031,
    ),
  },
)

/** The extra settings that some platforms require. */
const configs: Record<PlatformPart, Check> = { workec: validEc, xiao_shou_yi: validSales, wx_push: validWxPush }

/**
 * The delay goes in steps of ten seconds up to 120, so 30 passes and 25 fails.
 */
const members = {
  name: named(160),
  event_type: oneOf(...idsOf(webhookEvents)),
  push_platform: oneOf(...Object.keys(pushPlatforms)),
  url: text(0, 2048),
  delay_seconds: both(whole(0, 120), value => Number(value) % 10 === 0),
  enabled: flag,
  conditions: list(anything, 0, 50),
  condition_mode: oneOf('all', 'any'),
  exclude: list(oneOf(...idsOf(leadExclusions)), 0, 4),
}
/**
 * The last three take anything because their rules depend on the platform, which `fitsPlatform`
 * knows.
 */
const options = {
  push_field_type: oneOf('default', 'custom'),
  field_config: fieldConfig,
  workec: anything,
  xiao_shou_yi: anything,
  wx_push: anything,
}

function fitsPlatform(value: unknown): boolean {
  if (!isRecord(value)) return false
  // The cast relies on `members` having checked the name. An unknown one would give undefined, and
  // destructuring that throws.
  const { events, part, staysOff } = pushPlatforms[value.push_platform as PushPlatform]
  // If `part` is `workec`, `validEc` tests that member and `empty` tests the other two.
  return (
    events.some(event => event === value.event_type) &&
    !(staysOff && value.enabled) &&
    Object.entries(configs).every(([name, check]) => (part === name ? check : empty)(value[name]))
  )
}

const webhook = { answer: trusted<Webhook>() }

/** The open platform: API keys and webhooks. */
export const webhooks = {
  'GET /api-key': { ...bare, answer: trusted<ApiKeys>() },
  'GET /api-key?reveal=true': { ...bare, answer: trusted<ApiKeys>() },
  'POST /api-key': change('none'),
  'DELETE /api-key?version=<version-number>': bare,

  'GET /webhooks': { ...parameters({ ...search, ...paging }), answer: trusted<RecordPage<Webhook>>() },
  'GET /webhooks/<id>': { ...bare, ...webhook },
  'GET /webhooks/<id>?reveal=true': { ...bare, ...webhook },
  'GET /webhooks/field-catalog': { ...bare, answer: trusted<{ items: PushFieldCatalogItem[] }>() },
  'GET /webhooks/logs': {
    ...withParameters(
      { start: second, end: second },
      { ...paging, status: oneOf('queued', 'running', 'succeeded', 'failed', 'unknown', 'cancelled') },
    ),
    answer: trusted<WebhookLogPage>(),
  },
  'POST /webhooks/logs/<id>/retry': change('none'),
  'POST /webhooks': { ...once(both(exactly(members, options), fitsPlatform)), ...webhook },
  'PUT /webhooks/<id>': {
    ...change(both(exactly({ ...members, expected_version: version }, options), fitsPlatform)),
    ...webhook,
  },
  'DELETE /webhooks/<id>?version=<version-number>': bare,
} as const satisfies ConsoleRows
