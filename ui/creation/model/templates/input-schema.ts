/*
 * Defines which inputs a packaging template may ask for and checks such definitions. Parsing goes
 * from the outside in: the version and field types first, then each field by itself, then the
 * dependencies between them. Undefined means that the schema can't be used here, an error means
 * that it is malformed, and the parser for drafts turns both into undefined. A template's own
 * schema takes precedence over the built-in one.
 */
import { codePointLength, hasOnly, isRecord, isWhole, matches, type PlainRecord } from '#common/checks.ts'
import type { PackagingInputField, PackagingInputSchema, PackagingTemplate } from '#common/creation/templates.ts'

export const BUILTIN_PACKAGING_TEMPLATE_ID = 'morvia-rodovavav-20261005-r1'

/** The input schema of the built-in template. */
export const BUILTIN_PACKAGING_INPUT_SCHEMA: PackagingInputSchema = {
  schema_version: 1,
  fields: [
    {
      key: 'title_lines',
      type: 'text_lines',
      label: '片内标题',
      required: false,
      max_length: 24,
      line_count: 2,
      line_labels: ['标题第一行', '标题第二行'],
    },
    { key: 'speaker_name', type: 'text', label: '人物姓名', required: false, max_length: 24 },
    {
      key: 'speaker_details',
      type: 'text',
      label: '人物介绍',
      required: false,
      max_length: 48,
      depends_on: 'speaker_name',
    },
  ],
}

/** Names that are inherited by every object, so they can't be keys. */
const inherited = ['constructor', 'prototype']

/**
 * The extra list is needed because 'constructor' fits both patterns below. '__proto__' needs no
 * entry, since neither pattern allows a leading underscore.
 */
const named =
  (pattern: RegExp) =>
  (value: unknown): value is string =>
    typeof value === 'string' && pattern.test(value) && !inherited.includes(value)

export const isPackagingTemplateId = matches(/^[a-z][a-z0-9-]{0,127}$/)
export const isPackagingInputKey = named(/^[a-z][a-z0-9_]{0,63}$/)
const isChoiceOptionValue = named(/^[A-Za-z0-9][\w-]{0,63}$/)

/** Text without line breaks and other control characters. */
export const isPlainLine = (value: unknown): value is string =>
  typeof value === 'string' && !/[\0-\x1f\x7f]/.test(value)
const isInputLabel = (value: unknown) => isPlainLine(value) && value.trim() !== '' && codePointLength(value) <= 80
const isColor = matches(/^#[0-9a-f]{6}$/i)

const malformed = () => new Error('网感包装输入结构异常')

function checkOptions({ options, default: preset }: PlainRecord) {
  // Options that aren't an array become an empty list, which the minimum of one refuses below.
  const list: unknown[] = Array.isArray(options) ? options : []
  const fitting = list.filter(
    (option): option is PlainRecord =>
      hasOnly(option, ['value', 'label', 'color']) &&
      isChoiceOptionValue(option.value) &&
      isInputLabel(option.label) &&
      (option.color === undefined || isColor(option.color)),
  )
  const values = new Set(fitting.map(({ value }) => value))
  // Comparing sizes catches both unfit and repeated options: values a, b, b leave a set of 2 for a
  // list of 3. An option that the filter dropped is missing from the set in the same way.
  if (list.length < 1 || list.length > 64 || values.size < list.length) throw new Error('网感包装选项结构异常')
  if (preset !== undefined && !values.has(preset)) throw new Error('网感包装默认选项异常')
}

/**
 * The count is required, the labels aren't. If given, there must be one for each line: a count of
 * 2 with three labels fails, and so does a blank label.
 */
function fitsLines({ line_count: count, line_labels: labels }: PlainRecord) {
  if (!isWhole(count, 1, 8)) return false
  if (labels === undefined) return true
  return (
    Array.isArray(labels) &&
    labels.length === count &&
    labels.every(label => typeof label === 'string' && label.trim() !== '')
  )
}

const shared = ['key', 'type', 'label', 'required', 'depends_on']
/**
 * Serves twice: its keys are the field types known here, and its values are the properties that
 * each type may have. A new type needs an entry here and its own checks in `parseField`.
 */
const members = new Map([
  ['text', [...shared, 'max_length']],
  ['text_lines', [...shared, 'max_length', 'line_count', 'line_labels']],
  ['choice', [...shared, 'options', 'default']],
])

function parseField(field: unknown): PackagingInputField {
  if (!isRecord(field)) throw malformed()
  // A field without a label takes its key as the label, which then has to pass the same check as a
  // given one.
  const { key, type, label = key, required, depends_on: needed } = field
  const fits =
    hasOnly(field, members.get(String(type)) ?? []) &&
    isPackagingInputKey(key) &&
    isInputLabel(label) &&
    typeof required === 'boolean' &&
    (needed === undefined || isPackagingInputKey(needed))
  if (!fits) throw malformed()
  // Choices have options instead of a max_length; both text types need a length from 1 to 1024.
  if (type === 'choice') checkOptions(field)
  else if (!isWhole(field.max_length, 1, 1024) || (type === 'text_lines' && !fitsLines(field))) throw malformed()
  // The label comes after the spread so that the default reaches the result.
  return { ...field, label } as PackagingInputField
}

/** Checks that dependencies between fields exist and have no cycle. */
function checkDependencies(fields: readonly PackagingInputField[]) {
  const byKey = new Map(fields.map(field => [field.key, field]))
  // Fields with the same key collapse into one entry, so a smaller map reveals duplicates.
  if (byKey.size < fields.length) throw malformed()
  for (const field of fields) {
    // Follows the chain from each field and remembers the keys it has met, which also guarantees
    // an end. With a depending on b and b on a, the walk from a meets b, then a again, and throws.
    // Starting with the field's own key catches one that depends on itself.
    const met = new Set([field.key])
    for (let next = field.depends_on; next !== undefined; next = byKey.get(next)?.depends_on) {
      if (!byKey.has(next) || met.has(next)) throw malformed()
      met.add(next)
    }
  }
}

/** Parses the inputs of a template; undefined for unknown field types of a later version. Fails when malformed. */
export function parsePackagingInputSchema(value: unknown): PackagingInputSchema | undefined {
  if (!isRecord(value) || value.schema_version !== 1 || !Array.isArray(value.fields)) return undefined
  const fields: unknown[] = value.fields
  // Entries that aren't records are passed over here, because they have no type to look at;
  // `parseField` refuses them later.
  const types = fields.filter(isRecord).map(({ type }) => type)
  if (!hasOnly(value, ['schema_version', 'fields']) || fields.length > 32) throw malformed()
  if (types.some(type => typeof type !== 'string')) throw malformed()
  // This has to come before the fields are parsed: a type from a later version may bring
  // properties that `parseField` would reject as malformed.
  if (types.some(type => !members.has(String(type)))) return undefined
  const checked = fields.map(parseField)
  checkDependencies(checked)
  return { schema_version: 1, fields: checked }
}

/** The same for a schema from a draft: undefined when it is malformed. */
export function parseStoredPackagingSchema(value: unknown): PackagingInputSchema | undefined {
  try {
    return parsePackagingInputSchema(value)
  } catch {
    return undefined
  }
}

export const builtinPackagingInputSchema = (id: string | undefined) =>
  id === BUILTIN_PACKAGING_TEMPLATE_ID ? BUILTIN_PACKAGING_INPUT_SCHEMA : undefined

/** The input schema of a template: its own, or the built-in one. */
export function effectivePackagingInputSchema(
  template: Pick<PackagingTemplate, 'id' | 'version' | 'client_supported' | 'input_schema'> | undefined,
): PackagingInputSchema | undefined {
  if (!template) return undefined
  // A missing client_supported counts as supported; only an explicit false rules out the built-in
  // schema. Neither condition affects a schema that the template brings itself.
  const builtin = template.version === 1 && template.client_supported !== false
  return template.input_schema ?? (builtin ? builtinPackagingInputSchema(template.id) : undefined)
}

/** Whether a field is required and has no default. */
export const needsInput = (field: PackagingInputField) =>
  field.required && !(field.type === 'choice' && field.default !== undefined)
