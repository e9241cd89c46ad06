/*
 * Checks how filled-in packaging inputs are validated, cleaned, kept per template and
 * fingerprinted. The first cases run on the built-in schema, which applies when none is passed;
 * the later ones build small schemas with `field` and `schemaOf`. Several cases use `constructor`
 * as a key, option value or template id, because a plain lookup would find it on Object.prototype.
 */
import { expect, test } from 'vitest'
import type { PackagingInputSchema } from '#common/creation/templates.ts'
import { BUILTIN_PACKAGING_TEMPLATE_ID as builtin, parsePackagingInputSchema } from './input-schema.ts'
import {
  packagingInputsFingerprint,
  sanitizePackagingDrafts,
  sanitizePackagingInputs,
  switchPackagingTemplate,
  validateFilledPackagingInputs,
  validatePackagingInputs,
} from './inputs.ts'

/**
 * These 24 code points have a `length` of 48, so the row that accepts them fails if the limit of
 * 24 is measured in UTF-16 units.
 */
const long = '😀'.repeat(24)

// A string is the expected error, an object the expected result. The row ending in a line break
// must fail although trimming would remove the break, so the check has to come before the trim.
test.each<[inputs: unknown, result: object | string]>([
  [undefined, {}],
  [{ speaker_name: ` ${long} ` }, { speaker_name: long }],
  [{ speaker_name: '一'.repeat(25) }, '人物姓名须为1至24字，且不能换行'],
  [{ speaker_details: '店主' }, '填写人物介绍时，请同时填写人物姓名'],
  [{ title_lines: ['一', '二', '三'] }, '请填写片内标题的两行文字'],
  [{ title_lines: ['一', '二\n'] }, '标题第二行须为1至24字，且不能换行'],
  [{ constructor: '一' }, '网感包装输入无效'],
])('%j for the built-in template', (inputs, result) => {
  const validate = () => validatePackagingInputs(inputs)
  if (typeof result === 'string') expect(validate).toThrow(result)
  else expect(validate()).toEqual(result)
})

test('what is blank counts as not filled in, unless another line of it is', () => {
  expect(validateFilledPackagingInputs({ title_lines: ['', ' '], speaker_name: ' ' })).toEqual({})
  // One filled line keeps the whole array, so its blank second line reaches the validator and is
  // refused there.
  expect(() => validateFilledPackagingInputs({ title_lines: ['一', ' '] })).toThrow('标题第二行须为1至24字，且不能换行')
})

/**
 * Neither this nor `field` sets a label, which is why the messages expected below name the key.
 */
const choice = { key: 'tone', type: 'choice', required: true, options: [{ value: 'red', label: '红' }], default: 'red' }
const field = (more: object) => ({ key: 'name', type: 'text', required: false, max_length: 9, ...more })
const schemaOf = (...fields: unknown[]) => ({ schema_version: 1, fields })

test("a choice with a default may be left out, and the default isn't filled in", () => {
  const schema = parsePackagingInputSchema(schemaOf(choice, field({ required: true }))) as PackagingInputSchema
  expect(validatePackagingInputs({ name: '阿明' }, schema)).toEqual({ name: '阿明' })
  expect(() => validatePackagingInputs({}, schema)).toThrow('请填写name')
  expect(() => validatePackagingInputs({ name: '阿明', tone: 'blue' }, schema)).toThrow('请重新选择tone')
  // A parsed schema has to survive a second parse unchanged, since `validatePackagingInputs`
  // parses whatever schema it is given.
  expect(parsePackagingInputSchema(schema)).toEqual(schema)
})

test.each<[outcome: string | undefined, ...fields: unknown[]]>([
  [undefined, field({ type: 'image' })],
  ['网感包装输入结构异常', field({ type: undefined })],
  ['网感包装输入结构异常', field({ line_count: 2 })],
  ['网感包装输入结构异常', field({ label: '字'.repeat(81) })],
  ['网感包装输入结构异常', field({ depends_on: 'name' })],
  ['网感包装输入结构异常', field({ depends_on: 'other' }), field({ key: 'other', depends_on: 'name' })],
  ['网感包装输入结构异常', field({}), field({})],
  ['网感包装选项结构异常', { ...choice, options: [choice.options[0], choice.options[0]] }],
  ['网感包装选项结构异常', { ...choice, options: [{ value: 'constructor', label: '红' }] }],
  ['网感包装选项结构异常', { ...choice, options: [{ value: 'red', label: '红', color: ['#ff0000'] }] }],
  ['网感包装默认选项异常', { ...choice, default: 'blue' }],
])("a form that this program can't use: %s %#", (outcome, ...fields) => {
  // An unknown type such as `image` gives undefined, while a malformed schema throws.
  const parse = () => parsePackagingInputSchema(schemaOf(...fields))
  if (outcome) expect(parse).toThrow(outcome)
  else expect(parse()).toBeUndefined()
})

test('what was filled in for a template comes back with it', () => {
  const name = { schema_version: 1, fields: [{ ...field({}), label: '姓名' }] } as PackagingInputSchema
  const empty = { packagingTemplate: '', packagingInputs: {}, packagingDrafts: {} }
  const first = {
    ...switchPackagingTemplate(empty, 'a'),
    packagingInputs: { name: '阿明' },
    packagingInputSchema: name,
  }
  // This stores the inputs of `a` as a draft. The new id has no draft of its own, so an inherited
  // property must not be taken for one.
  const second = switchPackagingTemplate(first, 'constructor')
  expect(second).toMatchObject({ packagingInputs: {}, packagingInputSchema: undefined })
  const none = switchPackagingTemplate(second, '')
  expect(none).toMatchObject({ packagingTemplate: '', packagingInputs: {} })
  expect(switchPackagingTemplate(none, 'a')).toMatchObject({
    packagingInputs: { name: '阿明' },
    packagingInputSchema: name,
  })
})

test('stored inputs lose what no template could ask for', () => {
  const many = Object.fromEntries(Array.from({ length: 40 }, (_, index) => [`a${index}`, 'x']))
  expect(Object.keys(sanitizePackagingInputs(many))).toHaveLength(32)
  // Here `a` is one character over 8192 and `b` one string over eight.
  const odd = { a: 'x'.repeat(8193), b: Array(9).fill('x'), constructor: 'x', c: ['x'] }
  expect(sanitizePackagingInputs(odd)).toEqual({ c: ['x'] })
  expect(sanitizePackagingDrafts({ a: { inputs: odd, schema: { schema_version: 1, fields: 7 } }, B: {} })).toEqual({
    a: { inputs: { c: ['x'] } },
  })
  expect(packagingInputsFingerprint('a', { b: '1', a: '2' })).toEqual(
    packagingInputsFingerprint('a', { a: '2', b: '1' }),
  )
  expect(packagingInputsFingerprint(builtin, {})).toEqual(
    packagingInputsFingerprint(builtin, { title_lines: ['', ''] }),
  )
})
