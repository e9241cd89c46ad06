/*
 * Turns stored staff and task data of unknown shape into typed settings. Small readers for single
 * values are combined by `list` and `record` into one reader per structure, and each returns
 * undefined for a value it can't use. The enclosing list drops such a row, and the enclosing
 * record drops the member or falls back to its default. `staffDataOf` fills in all defaults,
 * whereas `taskDataOf` leaves missing settings out.
 */
import { isRecord } from '../checks.ts'
import { type AiStaff, defaultStaffData, type StaffData } from './records.ts'
import type { SmartTask, SmartTaskData } from './tasks.ts'

/**
 * Reads one stored field. Values of the wrong type count as missing, so that a broken record never breaks a screen.
 * Unknown members are kept.
 */
type Reader = (value: unknown) => unknown

/**
 * Only the type is checked, not the range or the allowed words: any string passes for `hours`, for
 * instance.
 */
const ofType =
  (type: 'string' | 'number' | 'boolean'): Reader =>
  value =>
    typeof value === type ? value : undefined
const text = ofType('string')
const number = ofType('number')
const flag = ofType('boolean')
/**
 * Null is a value of its own here, such as a pause that doesn't end by itself, so it must not
 * count as missing.
 */
const numberOrNull: Reader = value => (value === null ? null : number(value))

/**
 * Bad rows are left out and the others move up. An empty list stays an empty list, which differs
 * from a missing one: for a skill's `knowledge_ids` it means none.
 */
const list =
  (row: Reader): Reader =>
  value =>
    Array.isArray(value) ? value.map(row).filter(each => each !== undefined) : undefined

/** `least`: the defaults of required members. */
const record =
  (members: Record<string, Reader>, least: () => object = () => ({})): Reader =>
  value => {
    if (!isRecord(value)) return undefined
    const known = Object.entries(value).map(([name, stored]) => {
      // `hasOwn` keeps a stored name such as "constructor" from picking up a function inherited by
      // `members`.
      const read = Object.hasOwn(members, name) ? members[name] : undefined
      return [name, read ? read(stored) : stored] as const
    })
    // Undefined members are filtered out first, as spreading them would overwrite the defaults.
    // The merge is shallow: a nested record replaces its default as a whole and gets defaults only
    // from its own reader.
    return { ...least(), ...Object.fromEntries(known.filter(([, stored]) => stored !== undefined)) }
  }

const texts = <Name extends string>(...names: Name[]) =>
  Object.fromEntries(names.map(name => [name, text])) as Record<Name, Reader>

/**
 * A partial row is completed rather than dropped: `{ key: 'phone' }` becomes a passive field with
 * an empty name and rule.
 */
const fields = list(
  record(texts('key', 'name', 'mode', 'rule'), () => ({ key: '', name: '', mode: 'passive', rule: '' })),
)
const steps = list(
  record({ seconds: numberOrNull, ...texts('mode', 'text'), scripts: list(text) }, () => ({
    seconds: null,
    mode: 'ai',
    text: '',
  })),
)
const conditions = list(record(texts('field', 'operator', 'value'), () => ({ field: '', operator: 'eq', value: '' })))
const guidance = list(
  record({ ...texts('platform', 'type'), channel_ids: list(text) }, () => ({
    platform: '',
    type: '',
    channel_ids: [],
  })),
)
/**
 * Shared by all five skills. There are no defaults, because a missing `enabled` or `knowledge_ids`
 * has a meaning of its own.
 */
const skill = { enabled: flag, knowledge_ids: list(text), ...texts('role', 'style', 'scripts', 'flow', 'target') }

/**
 * The type demands a reader for every field of `StaffData`, so a new field can't be forgotten
 * here.
 */
const members: Record<keyof StaffData, Reader> = {
  industry: text,
  sub_industry: text,
  template: text,
  persona: text,
  remark: text,
  opening: text,
  answer_rules: text,
  reply_rules: text,
  response_checks: record({
    wechat_enabled: flag,
    phone_enabled: flag,
    scene_enabled: flag,
    knowledge_enabled: flag,
    ...texts('wechat_replacement', 'phone_replacement', 'scene_description', 'scene_fallback', 'knowledge_fallback'),
  }),
  aggregation_seconds: number,
  reply_delay_seconds: number,
  company: text,
  product: text,
  terminology: text,
  knowledge_ids: list(text),
  task_ids: list(text),
  channel_ids: list(text),
  enabled: flag,
  fields,
  lead_scope: text,
  lead_method: text,
  after_lead: text,
  hours: text,
  schedule: list(
    record({ day: number, periods: list(record(texts('start', 'end'), () => ({ start: '', end: '' }))) }, () => ({
      day: 0,
      periods: [],
    })),
  ),
  exclusion_filter: record({ mode: text, rules: list(record({})) }, () => defaultStaffData().exclusion_filter),
  team_role: text,
  team_role_description: text,
  skills: record({
    filter: record({
      ...skill,
      mode: text,
      conditions: list(text),
      expression: text,
      exclude_ads: flag,
      turn_count: numberOrNull,
      reject_action: text,
    }),
    lead: record({ ...skill, direct: flag, guidance, fields }),
    service: record({ ...skill, mode: text, fields }),
    extract: record(skill),
    silence: record({
      ...skill,
      targets: list(record({ conditions, steps }, () => ({ conditions: [], steps: [] }))),
      steps,
    }),
  }),
  silent_followup: flag,
  pause_emotion: flag,
  pause_keyword_enabled: flag,
  pause_keywords: text,
  // The keys are platform names that aren't fixed, so the member table is built from the value's
  // own keys. It also has to be checked first, as `Object.keys` throws on null.
  pause_platforms: value =>
    isRecord(value)
      ? record(Object.fromEntries(Object.keys(value).map(platform => [platform, platformPause])))(value)
      : undefined,
}
/**
 * Declared after `members`, which works because the reader above uses it only when called.
 */
const platformPause = record({
  enabled: flag,
  recover_seconds: numberOrNull,
  whitelist: list(record(texts('match', 'content'), () => ({ match: 'contains', content: '' }))),
})

/**
 * `defaultStaffData` is passed as a function, so each record read gets fresh arrays and objects.
 */
const readData = record(members, defaultStaffData)

/** A staff member's settings. Missing and invalid ones get their defaults. */
export const staffDataOf = ({ data }: Pick<AiStaff, 'data'>): StaffData =>
  (readData(data) as StaffData | undefined) ?? defaultStaffData()

const cards = list(record(texts('channel_id', 'card_id'), () => ({ channel_id: '', card_id: '' })))
/**
 * No defaults are given, so a missing or invalid setting is simply absent from the result.
 */
const readTask = record({
  ...texts('trigger', 'intent_type', 'intent_description', 'image_scope', 'image_description', 'action'),
  ...texts('message_type', 'text', 'asset_id', 'advice_text', 'scope', 'lead_scope', 'type'),
  keywords: list(text),
  note_cards: cards,
  output_cards: cards,
  channel_ids: list(text),
  staff_ids: list(text),
  enabled: flag,
} satisfies Record<keyof SmartTaskData, Reader>)

/** The valid settings of a task. */
export const taskDataOf = ({ data }: Pick<SmartTask, 'data'>): Partial<SmartTaskData> =>
  (readTask(data) as Partial<SmartTaskData> | undefined) ?? {}
