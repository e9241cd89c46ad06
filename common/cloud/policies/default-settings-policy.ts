/*
 * Decides which requests for default settings pass. `validRequest` searches the rows for one that
 * fits the request. The update row checks the body's frame first, then its value with the check
 * that `settings` holds for the category.
 */
import { isId, isRecord, isWhole } from '../../checks.ts'
import { type DefaultSettingKey, parseDefaultSettings } from '../../creation/default-settings.ts'
import { anything, type Check, exactly, flag, like, oneOf, whole } from '../request-checks.ts'
import { bare, type Family, rowFinder, rowsOf } from '../request-rows.ts'

const name = like(/^[A-Za-z0-9-]{0,200}$/)

/**
 * A grade of 19 fails, since it lies between the two ranges. `style` and `packaging` may be empty,
 * `cover` may not.
 */
const settings = new Map<unknown, Check>([
  ['packaging', name],
  ['cover', like(/^[A-Za-z0-9-]{1,200}$/)],
  ['style', name],
  ['grade', value => value === null || isWhole(value, 11, 17) || isWhole(value, 21, 35)],
  ['captions', flag],
  ['sound', flag],
  ['pip', oneOf(false)],
  ['music', exactly({ id: value => value === '' || isId(value), volume: whole(10, 100) })],
])

type Change = { expected_revision: number; category: DefaultSettingKey; value: unknown }

const update = exactly({ expected_revision: whole(), category: anything, value: anything })

/** The user's default settings for new videos. */
export const defaultSettings = {
  rows: {
    'GET /v1/me/default-settings': { ...bare, answer: parseDefaultSettings },
    'PUT /v1/me/default-settings': {
      key: 'none',
      // An unknown category finds no check and yields undefined, which `=== true` turns into a
      // refusal.
      body: (body: unknown): body is Change => update(body) && settings.get(body.category)?.(body.value) === true,
      answer: parseDefaultSettings,
    },
    'POST /v1/me/default-settings/reset': {
      key: 'none',
      body: exactly({ expected_revision: whole() }),
      answer: parseDefaultSettings,
    },
  },
} as const satisfies Family

const findRow = rowFinder(rowsOf(defaultSettings))

/**
 * A request that names a workspace is refused before the rows are searched.
 */
export const validRequest = (input: unknown): boolean =>
  isRecord(input) && input.workspaceId === undefined && findRow(input) !== undefined
