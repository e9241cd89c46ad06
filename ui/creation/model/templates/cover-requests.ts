import {
  codePointLength,
  hasExactly,
  hasOnly,
  isId,
  isNumberWithin,
  isRecord,
  type PlainRecord,
} from '#common/checks.ts'
import type { CoverSource, StaticCoverTemplate } from '#common/creation/templates.ts'
import { deepEqual } from '#common/deep-equal.ts'
import {
  type CoverSchema,
  isCoverImageKey,
  isCoverRecipeId,
  isCoverSlotKey,
  withoutPreviewUrl,
} from './cover-catalog.ts'
import { coverSlotLabel } from './cover-names.ts'

/** The first frame of the video, uncropped. */
export const defaultCoverSource = (): CoverSource => ({ frame_time_s: 0, crop_focus: { x: 0.5, y: 0.5 }, crop_zoom: 1 })

/** The first frame of the video, cropped as the template suggests. */
export const automaticCoverSource = (): CoverSource => ({ ...defaultCoverSource(), crop_intent: 'automatic' })

/** Normalises a stored framing; invalid fields get their default. */
export function normalizeCoverSource(value: unknown): CoverSource {
  const usual = defaultCoverSource()
  if (!isRecord(value)) return usual
  const { frame_time_s: time, crop_focus: focus, crop_zoom: zoom, crop_intent: intent } = value
  const focused = isRecord(focus) && isNumberWithin(focus.x, 0, 1) && isNumberWithin(focus.y, 0, 1)
  return {
    frame_time_s: isNumberWithin(time, 0, 86_400) ? time : usual.frame_time_s,
    crop_focus: focused ? { x: Number(focus.x), y: Number(focus.y) } : usual.crop_focus,
    crop_zoom: isNumberWithin(zoom, 1, 3) ? zoom : usual.crop_zoom,
    ...((intent === 'automatic' || intent === 'manual') && { crop_intent: intent }),
  }
}

/** Applies a change by the user. Moving or zooming turns the automatic crop off. */
export function updateCoverSource(source: CoverSource, part: 'time' | 'zoom' | 'x' | 'y', value: number): CoverSource {
  if (part === 'time') return { ...source, frame_time_s: value }
  if (part === 'zoom') return { ...source, crop_zoom: value, crop_intent: 'manual' }
  return { ...source, crop_focus: { ...source.crop_focus, [part]: value }, crop_intent: 'manual' }
}

/** Texts of a cover by their slots. */
export type CoverContent = Readonly<Record<string, string>>
/** Pictures of a cover by their slots, as ids of assets. */
export type CoverImages = Readonly<Record<string, string>>

/** The fields of a cover request for its template. */
export type CoverRequest = {
  cover_recipe: string
  cover_content: CoverContent
  cover_source: CoverSource
  expected_cover_definition_sha256: string
  cover_image_assets?: CoverImages
}

const keep = (value: unknown, fits: (key: string, entry: unknown) => boolean) =>
  Object.fromEntries(isRecord(value) ? Object.entries(value).filter(([key, entry]) => fits(key, entry)) : [])

/** Drops invalid entries of stored texts. */
export const sanitizeCoverContent = (value: unknown) =>
  keep(value, (key, text) => isCoverSlotKey(key) && typeof text === 'string' && text.length <= 500) as CoverContent

export const sanitizeCoverImageAssets = (value: unknown) =>
  keep(value, (key, id) => isCoverImageKey(key) && isId(id)) as CoverImages

/** Whether the cloud writes the texts: by default, until the user has written one. */
export const isCoverAutomatic = (automatic: boolean | undefined, content: CoverContent = {}) =>
  automatic ?? Object.values(content).every(text => text === '')

/** The workflow's settings for a chosen cover. */
export type CoverSelection = { recipe: string; schema: CoverSchema; source: CoverSource; content: CoverContent }

/**
 * The settings for a newly chosen cover. Texts are kept for slots with the same key, the chosen moment stays, and so does
 * a crop by hand.
 */
export function initialCoverSelection(
  template: StaticCoverTemplate,
  content: CoverContent = {},
  given?: CoverSource,
): CoverSelection {
  const source = given ? normalizeCoverSource(given) : automaticCoverSource()
  const suggested = { ...automaticCoverSource(), ...template.source_defaults, frame_time_s: source.frame_time_s }
  return {
    recipe: template.id,
    schema: withoutPreviewUrl(template),
    source: source.crop_intent === 'automatic' ? suggested : source,
    content: Object.fromEntries(
      template.text_slots.map(({ key }) => [key, Object.hasOwn(content, key) ? (content[key] ?? '') : '']),
    ),
  }
}

function checkTexts({ text_slots: slots }: CoverSchema, content: CoverContent) {
  for (const slot of slots) {
    const text = Object.hasOwn(content, slot.key) ? content[slot.key] : undefined
    const label = coverSlotLabel(slot)
    if (typeof text !== 'string' || text.trim() === '') throw new Error(`请填写${label}`)
    const unfit = slot.multiline ? /[\0-\x09\x0b-\x1f\x7f]/ : /[\0-\x1f\x7f]/
    if (codePointLength(text) > slot.max_length || unfit.test(text))
      throw new Error(`${label}应为完整的${slot.multiline ? '文字' : '单行文字'}，最多${slot.max_length}字`)
  }
}

function checkedSource(source: unknown): CoverSource {
  const normal = normalizeCoverSource(source)
  const fits =
    hasOnly(source, ['frame_time_s', 'crop_focus', 'crop_zoom', 'crop_intent']) &&
    hasExactly(source.crop_focus, ['x', 'y']) &&
    deepEqual({ crop_zoom: 1, ...withoutAbsent(source) }, normal)
  if (!fits) throw new Error('请选择有效的画面时间和裁切焦点')
  return normal
}

const withoutAbsent = (record: PlainRecord) =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined))

function checkImages({ image_slots: slots = [] }: CoverSchema, images: CoverImages) {
  if (Object.keys(images).some(key => !slots.some(slot => slot.key === key)))
    throw new Error('封面信息已更新，请重新选择')
  for (const { key, label, optional } of slots) {
    const id = Object.hasOwn(images, key) ? images[key] : undefined
    if (!isId(id) && !(optional && !id)) throw new Error(`请从素材库选择${label}`)
  }
}

/** Builds the template's part of a cover request. Fails with a message for the user when something is missing. */
export function buildCoverRequest(
  recipe: string,
  content: CoverContent,
  source: CoverSource,
  schema: CoverSchema | undefined,
  images: CoverImages = {},
): CoverRequest {
  if (!isCoverRecipeId(recipe) || schema?.id !== recipe) throw new Error('请重新选择封面模板')
  if (Object.keys(content).some(key => !schema.text_slots.some(slot => slot.key === key)))
    throw new Error('封面信息已更新，请重新选择')
  checkTexts(schema, content)
  const framing = checkedSource(source)
  checkImages(schema, images)
  return {
    cover_recipe: recipe,
    cover_content: Object.fromEntries(schema.text_slots.map(({ key }) => [key, content[key] ?? ''])),
    cover_source: framing,
    expected_cover_definition_sha256: schema.definition_sha256,
    ...(Object.keys(images).length > 0 && { cover_image_assets: { ...images } }),
  }
}

/** Without `source_revision`, which grows whenever the user switches between videos. */
const always = ['reference_id', 'project_id']
const ofRecipes = [
  ...['cover_recipe', 'cover_source', 'cover_document'],
  ...['expected_cover_definition_sha256', 'cover_image_assets'],
]

/** What shows in the cover: not who has chosen the crop, nor settings of its photo that are off. */
function inEffect(request: PlainRecord): PlainRecord {
  const { crop_intent: _, ...source } = normalizeCoverSource(request.cover_source)
  const { style = 0, edits = {}, photo } = isRecord(request.cover_document) ? request.cover_document : {}
  const document = { style, edits, photo: keep(photo, (_, setting) => Boolean(setting)) }
  return { ...request, cover_source: source, cover_document: document }
}

/** Whether the person is the one that this job has made: ordered by its name, or made by the cover's own job. */
const hasPersonOf = ({ cover_photo_job_id: ordered, cover_photo_binding: made }: PlainRecord, job: unknown) =>
  ordered === job || (isRecord(made) && made.job_id === job)

/** Whether two requests or job snapshots mean the same cover. A snapshot's resolved request counts, too. */
export function sameCoverRequest(one: unknown, other: unknown): boolean {
  if (!isRecord(one) || !isRecord(other)) return false
  if (isRecord(one.cover_result_request) && sameCoverRequest(one.cover_result_request, other)) return true
  if (isRecord(other.cover_result_request) && sameCoverRequest(one, other.cover_result_request)) return true
  const [a, b] = [inEffect(one), inEffect(other)]
  const same = (names: readonly string[]) => names.every(name => deepEqual(a[name], b[name]))
  if (a.cover_recipe || b.cover_recipe) {
    const automatic = a.cover_automatic === true || b.cover_automatic === true
    return (
      same([...always, ...ofRecipes]) &&
      same(automatic ? ['cover_automatic', 'text'] : ['cover_content']) &&
      (hasPersonOf(a, b.cover_photo_job_id) || hasPersonOf(b, a.cover_photo_job_id))
    )
  }
  const timeOf = (body: PlainRecord) => normalizeCoverSource(body.cover_source).frame_time_s
  return same([...always, 'text', 'template']) && timeOf(a) === timeOf(b)
}
