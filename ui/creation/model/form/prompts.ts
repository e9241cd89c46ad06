import { isRecord } from '#common/checks.ts'
import {
  type CreationModel,
  type MaterialRole,
  type ModelCapabilities,
  materialRoleLabels,
} from '#common/creation/models.ts'
import { type CreationMode, isCommerceMode } from '#common/creation/modes.ts'
import { type CreationForm, commerceBriefDefaults, creationFormDefaults, type Material } from './form.ts'
import { frameMaterial, hasExtraPortrait, hasVideoPurpose } from './models.ts'

/** Replaces the reference to a removed picture in a prompt. */
export const REMOVED_MATERIAL = '[已移除素材]'

/**
 * References in prompts, in words as the screens write them, or in the syntax of a model. Without an "@", a number of
 * seconds is none: "每张图片3秒", but "图片3秒变卡通".
 */
const picture =
  /(@(?:图片|图像|图)\s*|@image_|<<<image_|(?:图片|图像|图)\s*(?![\d.]+(?:[-~～到至][\d.]+)?\s*秒(?!变)))(\d+)((?:>>>)?)/g
const video = /(?:@视频\s*|@video_|<<<video_)(\d+)(?:>>>)?/g

const numbersOf = (text: string, pattern: RegExp, group: number) =>
  Array.from(text.matchAll(pattern), match => Number(match[group]))

/** The numbers of all pictures that a text refers to. */
export const pictureReferences = (text: string) => numbersOf(text, picture, 2)
export const videoReferences = (text: string) => numbersOf(text, video, 1)

/** Renumbers the picture references in a text; `placeOf` returns undefined for a removed picture. */
const renumberPictures = (text: string, placeOf: (place: number) => number | undefined): string =>
  text.replace(picture, (_, before: string, number: string, after: string) => {
    const place = placeOf(Number(number))
    return place === undefined ? REMOVED_MATERIAL : `${before}${place}${after}`
  })

/** Converts the references in a text to the syntax of the model's adapter. */
function toAdapterSyntax(text: string, adapter: string): string {
  if (adapter === 'seedance')
    return text
      .replace(picture, (_, __, number: string) => `@图像${number}`)
      .replace(/(?:@video_|<<<video_)(\d+)(?:>>>)?/g, '@视频$1')
  if (adapter === 'kling' || adapter === 'kling_omni')
    return text
      .replace(picture, (_, __, number: string) => `<<<image_${number}>>>`)
      .replace(/(?:@视频\s*|@video_)(\d+)/g, '<<<video_$1>>>')
  return text
}

const noSubtitleClause =
  '不要复刻原视频中的字幕，包括后期叠加的标题和文字贴纸，不保留、重绘或模仿这些文字，生成无叠加字幕的干净画面；实物上的文字按原有要求保留。'

export const motionDefaultPrompt = `以人物图片为主体，保持人物的面部特征、发型、服装和场景一致。参考视频中的人物动作、姿态、表情、运动节奏与镜头运动，将其自然迁移到图片中的人物。动作连贯流畅，身体比例与肢体结构自然，画面稳定清晰，避免人物变形、肢体错位和画面闪烁。${noSubtitleClause}`

/** The first paragraphs of a replica's prompt, by what its reference video is for. */
const leads: Record<CreationForm['videoPurpose'] | 'none', string> = {
  base: `以参考视频为基础，保留原有的人物表演、动作、镜头、场景、节奏和背景音乐等未指定替换的内容。只替换下方明确指定的素材，保持画面自然连贯。${noSubtitleClause}`,
  feature: `参考视频只提供动作、节奏与镜头运动，不保留其中的人物、场景和产品。画面内容按下方文字和素材生成，保持自然连贯。${noSubtitleClause}`,
  none: `根据提供的素材生成自然连贯的短视频，保持人物、产品、场景和镜头之间的一致性。只替换明确指定的内容。${noSubtitleClause}`,
}

type Led = Pick<CreationForm, 'video' | 'videoPurpose'>

function leadFor(form: Led, capabilities?: ModelCapabilities): string {
  if (!form.video) return leads.none
  return capabilities && hasVideoPurpose(form, capabilities) ? leads[form.videoPurpose] : leads.base
}

/** Replaces the first paragraph, whichever of the program's own it is. One that the user has edited stays. */
function exchangeLead(prompt: string, next: string): string {
  const present = Object.values(leads).find(lead => prompt.includes(lead))
  return present === undefined ? prompt : prompt.replace(present, () => next)
}

/** The prompt of a replica with the first paragraph for its present video, model and purpose. */
export const withLead = (form: Led & Pick<CreationForm, 'prompt'>, capabilities?: ModelCapabilities): string =>
  exchangeLead(form.prompt, leadFor(form, capabilities))

/** Without it, two prompts of the same settings are equal if the user has written the same. */
export const withoutLead = (prompt: string): string => exchangeLead(prompt, '')

const roleSentences: Record<MaterialRole, (pictures: string) => string> = {
  person: pictures => `将出镜人物替换为${pictures}中的人物，保持人物外观一致`,
  product: pictures => `将产品替换为${pictures}中的产品，保持产品外观与细节一致`,
  outfit: pictures => `将服装替换为${pictures}中的服装`,
  background: pictures => `将场景替换为${pictures}中的场景`,
  prop: pictures => `将道具替换为${pictures}中的道具`,
  style: pictures => `参考${pictures}的视觉风格`,
  first_frame: pictures => `以${pictures}作为首帧参考`,
  last_frame: pictures => `以${pictures}作为尾帧参考`,
}

type Used = Pick<Material, 'id' | 'role'>

/** Describes the roles of the reference pictures, one line each. */
export function materialRoleText(materials: readonly Used[]): string {
  const byRole = new Map<MaterialRole, string[]>()
  materials.forEach(({ role }, index) => {
    byRole.set(role, [...(byRole.get(role) ?? []), `@图片${index + 1}`])
  })
  return [...byRole].map(([role, pictures]) => `${roleSentences[role](pictures.join('、'))}。`).join('\n')
}

const lines = (...texts: readonly string[]) => texts.filter(text => text !== '').join('\n')

/** The prompt of a replica before the user has written anything. */
export const basePrompt = (form: Led & { refs: readonly Used[] }, capabilities?: ModelCapabilities): string =>
  lines(leadFor(form, capabilities), materialRoleText(form.refs))

/**
 * Maps the old number of a picture to its new one; undefined when the picture was removed. A person of the platform
 * (`hasPerson`) is numbered after the last picture.
 */
const placesAfter = (before: readonly Used[], after: readonly Used[], hasPerson: boolean) => (place: number) => {
  if (hasPerson && place === before.length + 1) return after.length + 1
  const id = before[place - 1]?.id
  return id === undefined ? place : after.findIndex(material => material.id === id) + 1 || undefined
}

/** Updates the generated lines about the pictures in a replica's prompt. The user's text stays. */
export function rebaseOmniPrompt(
  { prompt, refs }: Pick<CreationForm, 'prompt' | 'refs'>,
  newRefs: readonly Used[],
  hasPerson = false,
): string {
  const oldRoles = materialRoleText(refs)
  const place = placesAfter(refs, newRefs, hasPerson)
  // The user has edited the lines about the pictures: only their references are renumbered.
  if (!prompt.includes(oldRoles)) return renumberPictures(prompt, place)
  const own = oldRoles === '' ? prompt : prompt.replace(oldRoles, '').trimEnd()
  return lines(renumberPictures(own, place), materialRoleText(newRefs))
}

type Pictured = Pick<CreationForm, 'refs' | 'prompt' | 'shots'>

/** The form with other pictures, whose new numbers its prompts name. */
export function withMaterials(
  { refs, prompt, shots }: Pictured,
  next: CreationForm['refs'],
  hasPerson = false,
): Pictured {
  const adapt = (text: string) => renumberPictures(text, placesAfter(refs, next, hasPerson))
  return { refs: next, prompt: adapt(prompt), shots: shots.map(shot => ({ ...shot, prompt: adapt(shot.prompt) })) }
}

/** Removes a picture from the form; undefined when the form has none with this id. */
export function removeMaterial(form: Pictured, id: string): Pictured | undefined {
  const left = form.refs.filter(material => material.id !== id)
  return left.length === form.refs.length ? undefined : withMaterials(form, left)
}

/** The fingerprint of everything that a generated prompt depends on. */
export const promptFingerprint = (form: CreationForm): string =>
  JSON.stringify([
    ...[form.intent.trim(), form.modelId, form.ratio, form.duration, form.resolution, form.audio],
    ...[form.style, form.camera, form.audioDescription],
    form.refs.map(({ id, role }) => [id, role]),
    ...(form.platformPortraitId ? [form.platformPortraitId] : []),
  ])

/**
 * What a video shows that was ordered with the prompt `ordered`. The form's idea says it only while the form still has
 * that prompt, written for that idea: the user may have gone on to the next one.
 */
export function filmedIdea(form: Partial<CreationForm>, ordered: unknown): string {
  const { intent = '', prompt = '', promptFrom } = form
  const isForms = ordered === prompt && promptFrom === promptFingerprint({ ...creationFormDefaults(), ...form })
  return typeof ordered !== 'string' || ordered === '' || isForms ? intent || prompt : ordered
}

const usedRoles = (form: CreationForm, capabilities: ModelCapabilities): MaterialRole[] => [
  ...form.refs.map(({ role }) => role),
  ...(hasExtraPortrait(form, capabilities) ? (['person'] as const) : []),
]

/** The context for generating a prompt, as JSON. */
export function promptOptimizationContext(form: CreationForm, capabilities: ModelCapabilities): string {
  const frame = frameMaterial(form, capabilities)
  return JSON.stringify({
    resolution: form.resolution,
    duration: form.duration,
    ratio: frame ? `跟随图片 ${frame.width}×${frame.height}` : form.ratio,
    generate_audio: form.audio,
    audio_description: form.audio ? form.audioDescription : '',
    style: form.style,
    camera: form.camera,
    materials: usedRoles(form, capabilities).map((role, index) => ({
      reference: index + 1,
      role: materialRoleLabels[role],
    })),
  })
}

/** The complete prompt that the model gets. Length limits apply to this text. */
export function composeProviderPrompt(
  mode: CreationMode,
  form: CreationForm,
  capabilities: ModelCapabilities,
  shotPrompt = '',
): string {
  const { roleGuidance = {}, motionPrompt } = capabilities
  const guidance = usedRoles(form, capabilities).flatMap((role, index) =>
    roleGuidance[role] ? `图片${index + 1}用于${roleGuidance[role]}` : [],
  )
  const text = [
    `${guidance.length > 0 ? `${guidance.join('；')}。\n` : ''}${form.prompt}`,
    ...(shotPrompt ? [`本镜头：${shotPrompt}`] : []),
    ...(mode === 'motion' && motionPrompt ? [motionPrompt] : []),
  ]
  return toAdapterSyntax(text.join('\n'), capabilities.adapter)
}

/** The initial form of a screen; the default prompt of the mode is filled in once. */
export function initialCreationForm(
  model: CreationModel | undefined,
  mode: CreationMode,
  stored: unknown,
): CreationForm {
  const saved: Partial<CreationForm> = isRecord(stored) ? stored : {}
  const form = { ...creationFormDefaults(model), ...saved }
  const { audioAsset: sound, voiceId, speechText } = form
  // Earlier versions kept the voice-over, which has no name, in the place of the user's own sound.
  if (sound && sound.name === undefined) {
    form.voiceOver = { ...sound, voiceId, speechText }
    form.audioAsset = null
  }
  const seed = (text: string) => (form.prompt.trim() === '' ? text : form.prompt)
  if (isCommerceMode(mode))
    return {
      ...form,
      commerce: { ...commerceBriefDefaults(), ...saved.commerce },
      duration: saved.duration ?? 15,
    }
  if (mode === 'motion' && !form.motionPromptInitialized)
    return { ...form, prompt: seed(motionDefaultPrompt), motionPromptInitialized: true }
  if (mode === 'omni' && !form.omniPromptInitialized)
    return { ...form, prompt: seed(basePrompt(form)), omniPromptInitialized: true }
  return form
}
