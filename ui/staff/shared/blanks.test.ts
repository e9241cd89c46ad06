import { expect, test } from 'vitest'
import { TEMPLATE_PRESETS } from '../wizard/templates/tables.ts'
import { blankIn } from './blanks.ts'

test.each([
  ['您好，这里是〔律所名称〕。〔城市〕也有分所。', '〔律所名称〕'],
  ['依据国办发〔2026〕5号，咨询免费。', ''],
  ['依据国办发〔2026〕5号，〔律所名称〕咨询免费。', '〔律所名称〕'],
  ['您好，欢迎！', ''],
])('%s', (opening, blank) => expect(blankIn(opening)).toBe(blank))

test('of the templates’ openings eleven wait for the merchant', () =>
  expect(Object.values(TEMPLATE_PRESETS).filter(({ opening }) => blankIn(opening))).toHaveLength(11))
