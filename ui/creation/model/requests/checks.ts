import { codePointLength, isFilledText, isHash, isId, isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import {
  anything,
  type Check,
  exactly,
  flag,
  type Guard,
  list,
  number,
  oneOf,
  text,
  whole,
} from '#common/cloud/request-checks.ts'
import type { GenerationKind, GenerationRequest } from '#common/creation/jobs.ts'
import { isNormalizedPortraitConfig } from '#common/creation/portrait.ts'
import { isCoverImageKey, isCoverRecipeId, isCoverSlotKey } from '../templates/cover-catalog.ts'
import { BUILTIN_PACKAGING_TEMPLATE_ID, isPackagingTemplateId } from '../templates/input-schema.ts'
import { isSanitizedPackagingInputs, validatePackagingInputs } from '../templates/inputs.ts'
import { parseCoverDocument } from '../workflow/cover-document.ts'
import { matchCaptionRecipe } from '../workflow/effects.ts'

type Members = Record<string, Check>

const body = (kind: GenerationKind, needed: Members, optional: Members = {}): Guard<PlainRecord> =>
  exactly(
    { kind: oneOf(kind), reference_id: text(), ...needed },
    { project_id: anything, source_revision: anything, ...optional },
  )

const everyEntry =
  (least: number, most: number, fits: (key: string, value: unknown) => boolean): Check =>
  value => {
    const entries = isRecord(value) ? Object.entries(value) : []
    return isRecord(value) && isWhole(entries.length, least, most) && entries.every(([key, entry]) => fits(key, entry))
  }

const slotText = (value: unknown) =>
  isFilledText(value, Number.POSITIVE_INFINITY) &&
  codePointLength(value) <= 500 &&
  !/[\0-\x09\x0b-\x1f\x7f]/.test(value)

const coverSource = exactly(
  { frame_time_s: number(0, 86_400), crop_focus: exactly({ x: number(0, 1), y: number(0, 1) }) },
  { crop_zoom: number(1, 3), crop_intent: oneOf('automatic', 'manual') },
)
const recipe = { cover_recipe: isCoverRecipeId, expected_cover_definition_sha256: isHash, cover_source: coverSource }
const recipeDetails = {
  cover_image_assets: everyEntry(0, 8, (key, id) => isCoverImageKey(key) && isId(id)),
  cover_document: (value: unknown) => parseCoverDocument(value) !== undefined,
  cover_photo_job_id: isId,
}
const styleCover = body('cover', { text: text(), template: Number.isInteger }, { cover_source: anything })
const writtenCover = body(
  'cover',
  { ...recipe, cover_content: everyEntry(1, 24, (key, value) => isCoverSlotKey(key) && slotText(value)) },
  recipeDetails,
)
const automaticCover = body(
  'cover',
  { ...recipe, cover_automatic: oneOf(true), text: value => isFilledText(value, 5000) },
  { ...recipeDetails, cover_candidate_count: oneOf(4) },
)

const music = { bgm_id: text(), bgm_volume: Number.isFinite }
const portrait = { portrait_config: isNormalizedPortraitConfig }

function fitsBuiltinTemplate({ packaging_template: id, packaging_inputs: inputs }: Record<string, unknown>): boolean {
  if (id !== BUILTIN_PACKAGING_TEMPLATE_ID) return true
  try {
    validatePackagingInputs(inputs)
    return true
  } catch {
    return false
  }
}
const packagedEffects = body(
  'effects',
  { big_text: oneOf(false), packaging_template: isPackagingTemplateId, packaging_inputs: isSanitizedPackagingInputs },
  { expected_sha256: isHash, ...music, ...portrait },
)

const any = Number.POSITIVE_INFINITY
const pip = exactly({
  timeline_id: text(),
  bindings: list(exactly({ asset_id: text(), segments: list(whole(), 0, any) }), 0, any),
})
const customEffects = body(
  'effects',
  { big_text: flag },
  {
    remix: flag,
    mute_source: flag,
    style: text(),
    custom_style_id: isId,
    grade: Number.isInteger,
    pip,
    emphasis_recipe: text(),
    emphasis_planning_policy: text(),
    ...music,
    ...portrait,
  },
)

/** A caption recipe is allowed only where no style draws the captions, and it must be a known one. */
function fitsCaptions(request: Record<string, unknown>): boolean {
  const { emphasis_recipe, emphasis_planning_policy, big_text, remix, style, custom_style_id } = request
  if (emphasis_recipe === undefined && emphasis_planning_policy === undefined) return true
  const isDrawn = style === 'mg' || custom_style_id !== undefined
  return matchCaptionRecipe(request) !== undefined && big_text === true && remix !== true && !isDrawn
}

const photoEdit = body(
  'outfit',
  {},
  {
    text: text(),
    material_id: text(),
    system_material_id: text(),
    edit_target: oneOf('outfit', 'background'),
    expected_catalog_version: Number.isInteger,
  },
)

const checks: Record<GenerationKind, Check> = {
  voice: body(
    'voice',
    { text: text(), speed: Number.isFinite, emotion: text() },
    { speech_profile: text(), voice_design: anything },
  ),
  avatar: body(
    'avatar',
    { audio_id: text(), trim_pauses: flag, beauty: flag },
    { avatar_prompt: text(), avatar_resolution: oneOf('720P', '1080P'), expected_catalog_version: Number.isInteger },
  ),
  outfit: value => photoEdit(value) && [value.text, value.material_id, value.system_material_id].some(text()),
  cover: value => styleCover(value) || writtenCover(value) || automaticCover(value),
  effects: value =>
    (packagedEffects(value) && fitsBuiltinTemplate(value)) ||
    (customEffects(value) && fitsCaptions(value) && !(value.remix === true && value.portrait_config !== undefined)),
}

/** Type guard for the request of a step: both stored and newly built requests are checked before they are sent. */
export const isGenerationRequest = (value: unknown, kind: GenerationKind): value is GenerationRequest =>
  checks[kind](value)
