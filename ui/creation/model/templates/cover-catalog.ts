/*
 * Checks a cover catalogue that arrives as unknown data and rebuilds it field by field into typed
 * templates, leaving behind properties that it doesn't know. The catalogue parser hands each entry
 * to a template parser, which gathers texts, pictures, framing and listing fields from smaller
 * parsers; the numbered styles share just the listing part. Unfit data makes these parsers throw,
 * while the parser for drafts sends one cover down the same path and turns a failure into
 * undefined. Fetching stands apart: it returns the raw answer, which still has to be parsed.
 */
import {
  hasExactly,
  isFilledText,
  isHash,
  isNumberWithin,
  isRecord,
  isWhole,
  matches,
  type PlainRecord,
} from '#common/checks.ts'
import type {
  CoverImageSlot,
  CoverListing,
  CoverTextSlot,
  LegacyCoverTemplate,
  StaticCoverTemplate,
} from '#common/creation/templates.ts'

/** The definition of a cover template, without its preview. */
export type CoverSchema = Omit<StaticCoverTemplate, 'preview_url' | 'preview_refresh_url'>

/**
 * The pattern is anchored at both ends, so the whole id has to fit: 'purchased-cover-68-s03-v1'
 * passes, 'purchased-cover-69-s03-v1' doesn't. Building a cover request applies the same check.
 */
export const isCoverRecipeId = matches(
  /^(?:purchased-cover-6[78]-s[0-9]{2}-v[0-9]+|purchased-cover-cp20261014-[cp][0-9]{3}-v[0-9]+|durazu-cover-kc20261014-[0-9]{3}-local-v[0-9]+)$/,
)
export const isCoverSlotKey = matches(/^[a-z][a-z0-9_]{0,47}$/)
/**
 * Unlike the key of a text, this one may hold a hyphen: 'p-0' can name a picture but not a text.
 * Both kinds have 1 to 48 characters.
 */
export const isCoverImageKey = matches(/^[a-z][a-z0-9_-]{0,47}$/)

/**
 * Infinity lifts the upper limit on length; a name that is just a space is still refused.
 */
const isName = (value: unknown): value is string => isFilledText(value, Number.POSITIVE_INFINITY)
const isOptionalText = (value: unknown) => value === undefined || typeof value === 'string'
const areUnique = (values: readonly unknown[]) => new Set(values).size === values.length

/** The origin of a development run's own cloud; the product has none. */
type DevelopmentOrigin = string | null

/**
 * The host part excludes '@', so an address with a user name before the host doesn't match.
 */
const isSecureUrl = matches(/^https:\/\/[^\s/@]+(?:\/\S*)?$/)
const isPreviewUrl = (url: unknown, origin: DevelopmentOrigin): url is string =>
  isSecureUrl(url) || (origin !== null && typeof url === 'string' && url.startsWith(`${origin}/`))

const malformed = () => new Error('原图封面目录响应异常')

/** Parses the common fields of both kinds of cover. An invalid preview URL is dropped. */
function parseCoverListingFields(entry: PlainRecord, origin: DevelopmentOrigin): CoverListing {
  const { featured, categories, template_id, preview_sha256, preview_expires_at, preview_url } = entry
  if (featured !== undefined && typeof featured !== 'boolean') throw new Error('封面精品标记响应异常')
  const isCategory = (name: unknown) => typeof name === 'string' && name.length <= 80
  // The spread turns holes of a sparse array into undefined, which `every` would skip without it.
  // The length is checked first, so a list that is too long isn't copied.
  const listed = Array.isArray(categories) && categories.length <= 30 && [...categories].every(isCategory)
  if (categories !== undefined && !listed) throw new Error('封面分类响应异常')
  if (preview_sha256 !== undefined && !isHash(preview_sha256)) throw new Error('封面图片标识响应异常')
  // Each key is added only if it has a value, so a missing field stays missing instead of becoming
  // undefined. A template_id of another type or an expiry that isn't a finite number is left out
  // silently, whereas the fields checked above throw.
  return {
    ...(featured !== undefined && { featured }),
    ...(listed && { categories }),
    ...(typeof template_id === 'string' && { template_id }),
    ...(preview_sha256 !== undefined && { preview_sha256 }),
    ...(Number.isFinite(preview_expires_at) && { preview_expires_at: Number(preview_expires_at) }),
    ...(isPreviewUrl(preview_url, origin) && { preview_url }),
  }
}

const twoHeadlines: readonly CoverTextSlot[] = [
  { key: 'headline_1', label: '第一行标题', max_length: 60, multiline: false },
  { key: 'headline_2', label: '第二行标题', max_length: 60, multiline: false },
]

function parseTextSlots({ text_slots: slots, text_lines: lines }: PlainRecord): readonly CoverTextSlot[] {
  // An array of slots wins over text_lines. Without one, only the number 2 stands for a pair of
  // headlines; text_lines of 3 gives an empty list, which the length check below refuses.
  const list: unknown[] = Array.isArray(slots) ? slots : lines === 2 ? [...twoHeadlines] : []
  const fitting = list.filter(
    (slot): slot is PlainRecord =>
      isRecord(slot) &&
      isCoverSlotKey(slot.key) &&
      isName(slot.label) &&
      isWhole(slot.max_length, 1, 500) &&
      isOptionalText(slot.default) &&
      isOptionalText(slot.example),
  )
  // The filter drops unfit slots and skips holes, so a shorter result means that something was
  // wrong: 24 slots with one bad one leave 23. Keys must differ because the texts of a cover are
  // stored by key.
  const fits = fitting.length === list.length && areUnique(fitting.map(({ key }) => key))
  if (!fits || list.length < 1 || list.length > 24) throw new Error('封面文字槽位响应异常')
  return fitting.map(({ key, label, max_length, multiline, default: preset, example }) => ({
    key,
    label,
    max_length,
    multiline: multiline === true,
    ...(preset !== undefined && { default: preset }),
    ...(example !== undefined && { example }),
  })) as CoverTextSlot[]
}

function parseImageSlots({ image_slots: slots = [] }: PlainRecord): readonly CoverImageSlot[] {
  // The default above stands in for undefined alone, so null isn't an array here and throws. An
  // empty list passes.
  const fits =
    Array.isArray(slots) &&
    slots.length <= 8 &&
    [...slots].every(slot => isRecord(slot) && isCoverImageKey(slot.key) && isName(slot.label)) &&
    areUnique(slots.map(({ key }) => key))
  if (!fits) throw new Error('封面图片槽位响应异常')
  return slots.map(({ key, label, optional }) => ({ key, label, optional: optional === true }))
}

function parseSourceDefaults({ source_defaults: source }: PlainRecord): StaticCoverTemplate['source_defaults'] {
  if (source === undefined) return undefined
  // Both parts must be there, with no further keys. The ranges are those of
  // `normalizeCoverSource`, so a suggestion accepted here passes through it unchanged; a zoom of 4
  // is refused.
  const fits =
    hasExactly(source, ['crop_focus', 'crop_zoom']) &&
    hasExactly(source.crop_focus, ['x', 'y']) &&
    isNumberWithin(source.crop_focus.x, 0, 1) &&
    isNumberWithin(source.crop_focus.y, 0, 1) &&
    isNumberWithin(source.crop_zoom, 1, 3)
  if (!fits) throw new Error('封面构图响应异常')
  return source as StaticCoverTemplate['source_defaults']
}

function parseTemplate(entry: unknown, origin: DevelopmentOrigin): StaticCoverTemplate {
  if (!isRecord(entry)) throw malformed()
  const { id, name, kind, source_mode, definition_sha256, requires_foreground, validation } = entry
  const isStatic = kind === 'static' && source_mode === 'original-pixels'
  if (!isCoverRecipeId(id) || !isName(name) || !isStatic || !isHash(definition_sha256)) throw malformed()
  const texts = parseTextSlots(entry)
  const images = parseImageSlots(entry)
  const source = parseSourceDefaults(entry)
  // A cover without pictures gets no image_slots at all, rather than an empty list. The listing
  // fields can come last because none of their keys occurs above.
  return {
    id,
    name,
    kind,
    source_mode,
    definition_sha256,
    text_slots: texts,
    ...(images.length > 0 && { image_slots: images }),
    requires_foreground: requires_foreground === true,
    ...(source && { source_defaults: source }),
    ...(typeof validation === 'string' && { validation }),
    ...parseCoverListingFields(entry, origin),
  }
}

/** Parses the catalogue of covers. One invalid entry refuses the whole answer. Accepts its own output. */
export function parseStaticCoverCatalog(answer: unknown, origin: DevelopmentOrigin = null): StaticCoverTemplate[] {
  if (!isRecord(answer) || answer.schema_version !== 1 || !Array.isArray(answer.templates)) throw malformed()
  // Copying first makes holes visible: `map` would leave them in place, but as undefined they are
  // refused like other entries that aren't records.
  const templates = [...answer.templates].map(entry => parseTemplate(entry, origin))
  if (!areUnique(templates.map(({ id }) => id))) throw malformed()
  return templates
}

/** Parses the numbered styles of the same answer; undefined when the cloud sends none. */
export function parseLegacyCoverTemplates(
  answer: unknown,
  origin: DevelopmentOrigin = null,
): LegacyCoverTemplate[] | undefined {
  // An answer that isn't a record gives undefined too. Once the list is present it has to be an
  // array of valid styles, otherwise this throws.
  if (!isRecord(answer) || answer.legacy_templates === undefined) return undefined
  const unfit = () => new Error('封面目录响应异常')
  if (!Array.isArray(answer.legacy_templates)) throw unfit()
  const templates = [...answer.legacy_templates].map((entry: unknown) => {
    if (!isRecord(entry) || !isWhole(entry.id, 1, 100) || !isName(entry.name)) throw unfit()
    return { id: entry.id, name: entry.name, ...parseCoverListingFields(entry, origin) }
  })
  if (!areUnique(templates.map(({ id }) => id))) throw unfit()
  return templates
}

/** A cover without the URLs of its preview, which expire. */
export function withoutPreviewUrl(template: StaticCoverTemplate): CoverSchema {
  const { preview_url: _, preview_refresh_url: __, ...schema } = template
  return schema
}

/** Parses a cover from a draft; undefined when it is invalid. */
export function parseStoredCoverSchema(value: unknown): CoverSchema | undefined {
  try {
    // Wrapping the value in a catalogue of one holds drafts to the same rules as the cloud's
    // answer. No origin is passed, which costs nothing, as the preview URL is removed next.
    const [template] = parseStaticCoverCatalog({ schema_version: 1, templates: [value] })
    return template && withoutPreviewUrl(template)
  } catch {
    return undefined
  }
}

const coversPath = '/v1/cover-templates/static'

/** Reads the catalogue with `get`. An older main process refuses the `runtime` parameter: retries without it. */
export async function fetchStaticCoverCatalog(
  get: (path: typeof coversPath | `${typeof coversPath}?runtime=durazu-v1`) => Promise<unknown>,
): Promise<unknown> {
  try {
    // The `await` matters: without it a rejected promise would leave this function without passing
    // through the catch block.
    return await get(`${coversPath}?runtime=durazu-v1`)
  } catch (error) {
    // Searches for part of the message, since the refusal can arrive wrapped in a longer one.
    // Other errors, such as a lost connection, go to the caller without a second request.
    if (!(error instanceof Error) || !error.message.includes('不允许的云端请求')) throw error
    return get(coversPath)
  }
}
