/*
 * Validates, cleans and compares the inputs that a user fills in for a packaging template. The
 * validators throw at the first problem, whereas the sanitizers drop what doesn't fit and carry
 * on. `validateFilledPackagingInputs` joins the two: it sanitizes, removes blank entries and then
 * validates the rest. Switching templates moves inputs in and out of drafts keyed by template id,
 * and returns a new state instead of changing the old one.
 */
import { codePointLength, isRecord, type PlainRecord } from '#common/checks.ts'
import type { PackagingInputField, PackagingInputSchema, PackagingInputs } from '#common/creation/templates.ts'
import {
  BUILTIN_PACKAGING_INPUT_SCHEMA,
  BUILTIN_PACKAGING_TEMPLATE_ID,
  builtinPackagingInputSchema,
  effectivePackagingInputSchema,
  isPackagingInputKey,
  isPackagingTemplateId,
  isPlainLine,
  needsInput,
  parsePackagingInputSchema,
  parseStoredPackagingSchema,
} from './input-schema.ts'

/**
 * Reads own properties, so a key such as `constructor` can't pick up a value from
 * Object.prototype.
 */
const inputOf = (inputs: PlainRecord, key: string) => (Object.hasOwn(inputs, key) ? inputs[key] : undefined)

/** Trims and checks a line of text; `most` counts code points. */
export function checkPackagingText(value: unknown, most: number, label: string): string {
  // The raw value is tested before trimming, as trimming would hide a line break at the end. A
  // refused value becomes '' and gets the same message as an empty one.
  const text = isPlainLine(value) ? value.trim() : ''
  if (text === '' || codePointLength(text) > most) throw new Error(`${label}须为1至${most}字，且不能换行`)
  return text
}

function checkedValue(field: PackagingInputField, value: unknown): string | string[] {
  const { label } = field
  if (field.type === 'text') return checkPackagingText(value, field.max_length, label)
  if (field.type === 'choice') {
    const chosen = field.options.find(option => option.value === value)
    if (!chosen) throw new Error(`请重新选择${label}`)
    return chosen.value
  }
  const { line_count: count, line_labels: names, max_length: most } = field
  if (!Array.isArray(value) || value.length !== count)
    throw new Error(`请填写${label}的${count === 2 ? '两' : count}行文字`)
  // Spreading turns the holes of a sparse array into undefined, which is then refused; `map` alone
  // would skip them.
  return [...value].map((line, index) => checkPackagingText(line, most, names?.[index] ?? `${label}第${index + 1}行`))
}

/** Validates and trims the inputs. Fails with a message about the first invalid field. */
export function validatePackagingInputs(
  inputs: unknown = {},
  schema: unknown = BUILTIN_PACKAGING_INPUT_SCHEMA,
): PackagingInputs {
  const fields = parsePackagingInputSchema(schema)?.fields
  if (!fields) throw new Error('网感包装输入结构暂不支持')
  // A key that the schema doesn't have is an error here, not something to ignore.
  if (!isRecord(inputs) || Object.keys(inputs).some(key => !fields.some(field => field.key === key)))
    throw new Error('网感包装输入无效')
  const values: [string, string | string[]][] = []
  for (const field of fields) {
    const { key, label, depends_on: needed } = field
    const value = inputOf(inputs, key)
    // A choice with a default may be missing. It then stays out of the result, as the default
    // isn't filled in.
    if (value === undefined) {
      if (needsInput(field)) throw new Error(`请填写${label}`)
      continue
    }
    values.push([key, checkedValue(field, value)])
    // This tests presence alone; the content of the other field is checked in its own turn of the
    // loop. With the built-in schema, `speaker_details` without `speaker_name` ends here.
    if (needed !== undefined && inputOf(inputs, needed) === undefined) {
      const other = fields.find(field => field.key === needed)?.label ?? needed
      throw new Error(`填写${label}时，请同时填写${other}`)
    }
  }
  return Object.fromEntries(values)
}

const isStoredText = (value: unknown): value is string => typeof value === 'string' && value.length <= 8192

/** Drops invalid entries of stored inputs. */
export function sanitizePackagingInputs(value: unknown): PackagingInputs {
  if (!isRecord(value)) return {}
  const fits = ([key, input]: [string, unknown]) =>
    isPackagingInputKey(key) &&
    (isStoredText(input) || (Array.isArray(input) && input.length <= 8 && [...input].every(isStoredText)))
  // The cut comes before the filter, so invalid entries use up places: of 40 entries whose first 8
  // are invalid, 24 remain.
  return Object.fromEntries(Object.entries(value).slice(0, 32).filter(fits)) as PackagingInputs
}

export const isSanitizedPackagingInputs = (value: unknown): value is PackagingInputs =>
  isRecord(value) && JSON.stringify(sanitizePackagingInputs(value)) === JSON.stringify(value)

/** Validates the fields that aren't blank. A field with several lines is checked as soon as one is filled in. */
export function validateFilledPackagingInputs(
  inputs: unknown,
  schema: PackagingInputSchema | undefined = BUILTIN_PACKAGING_INPUT_SCHEMA,
): PackagingInputs {
  // Wrapping and flattening treats a string and an array of lines alike. A blank entry then counts
  // as missing, which fails only if its field needs input.
  const filled = Object.entries(sanitizePackagingInputs(inputs)).filter(([, value]) =>
    [value].flat().some(text => text.trim() !== ''),
  )
  return validatePackagingInputs(Object.fromEntries(filled), schema)
}

/** The inputs for one template, kept while the user tries others. */
export type PackagingDraft = { inputs: PackagingInputs; schema?: PackagingInputSchema }
export type PackagingDrafts = Readonly<Record<string, PackagingDraft>>

export function sanitizePackagingDrafts(value: unknown): PackagingDrafts {
  if (!isRecord(value)) return {}
  const drafts = Object.entries(value)
    .slice(0, 100)
    .flatMap(([id, draft]): [string, PackagingDraft][] => {
      if (!isPackagingTemplateId(id) || !isRecord(draft)) return []
      // A schema that can't be read is left out, and the inputs of the draft are kept without it.
      const schema = parseStoredPackagingSchema(draft.schema)
      return [[id, { inputs: sanitizePackagingInputs(draft.inputs), ...(schema && { schema }) }]]
    })
  return Object.fromEntries(drafts)
}

/** The chosen template with its inputs. */
type PackagingChoice = {
  packagingTemplate: string
  packagingInputs: PackagingInputs
  packagingInputSchema?: PackagingInputSchema
  packagingDrafts: PackagingDrafts
}

/** Chooses another template: stores the inputs of the old one as a draft, and restores those of the new one. */
export function switchPackagingTemplate(
  state: PackagingChoice,
  id: string,
  template?: Parameters<typeof effectivePackagingInputSchema>[0],
): PackagingChoice {
  const { packagingTemplate: left, packagingInputSchema: schema } = state
  const stored = sanitizePackagingDrafts(state.packagingDrafts)
  const current = { inputs: sanitizePackagingInputs(state.packagingInputs), ...(schema && { schema }) }
  // The current inputs replace an earlier draft of the same template. With no template chosen,
  // `left` is '' and nothing is stored.
  const drafts = left ? { ...stored, [left]: current } : stored
  const draft = id && Object.hasOwn(drafts, id) ? drafts[id] : undefined
  // The schema of the passed template comes first, then the one saved with the draft, then the
  // built-in one. Restored inputs aren't validated against it here.
  return {
    packagingTemplate: id,
    packagingInputs: draft?.inputs ?? {},
    packagingInputSchema: effectivePackagingInputSchema(template) ?? draft?.schema ?? builtinPackagingInputSchema(id),
    packagingDrafts: drafts,
  }
}

/** Fingerprint values of a template with its inputs, independent of the order of the keys. */
export function packagingInputsFingerprint(id: string, value: unknown): readonly unknown[] {
  const inputs = sanitizePackagingInputs(value)
  if (id !== BUILTIN_PACKAGING_TEMPLATE_ID) {
    const byKey = ([a]: [string, unknown], [b]: [string, unknown]) => (a < b ? -1 : 1)
    return [id, Object.entries(inputs).sort(byKey)]
  }
  // Missing title lines and two empty ones both end as '' and '', so they give the same
  // fingerprint.
  const [first = '', second = ''] = [inputs.title_lines ?? []].flat()
  return [id, first, second, inputs.speaker_name ?? '', inputs.speaker_details ?? '']
}
