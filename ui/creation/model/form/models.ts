import { hasExpired } from '#common/creation/media.ts'
import {
  type CreationModel,
  type MaterialRole,
  type ModelCapabilities,
  type ModelCatalog,
  materialRoles,
} from '#common/creation/models.ts'
import { type CreationMode, isCommerceMode } from '#common/creation/modes.ts'
import { type CommerceBrief, type CreationForm, commerceBriefDefaults } from './form.ts'

const commerceResolutions = ['480P', '720P']
const commerceRatios = ['9:16', '16:9']
const frames: readonly MaterialRole[] = ['first_frame', 'last_frame']

/** The lengths of product and store videos that a model can make. */
export const commerceDurationChoices = ({ commerceDurations = [10, 12, 15], durations }: ModelCapabilities) =>
  commerceDurations.filter(seconds => durations.includes(seconds))

const forCommerce = ({ capabilities, ...model }: CreationModel): CreationModel => ({
  ...model,
  defaults: { resolution: '720P', duration: 15, ratio: '9:16' },
  capabilities: {
    ...capabilities,
    resolutions: capabilities.resolutions.filter(name => commerceResolutions.includes(name)),
    durations: commerceDurationChoices(capabilities),
    ratios: commerceRatios,
    imageLimit: capabilities.commerceImageLimit ?? capabilities.imageLimit,
  },
})

/** The models that a mode offers. */
export function modelsForScene({ models, scenes }: ModelCatalog, mode: CreationMode): CreationModel[] {
  const allowed = scenes.find(({ id }) => id === mode)?.allowed ?? []
  // A model without capabilities isn't available yet.
  const offered = models.filter(({ id, capabilities }) => allowed.includes(id) && capabilities)
  return isCommerceMode(mode)
    ? offered.filter(({ capabilities }) => capabilities.family === 'seedance').map(forCommerce)
    : offered
}

/** The model that a new form of the mode begins with. */
export function defaultModelOf(catalog: ModelCatalog, mode: CreationMode): CreationModel | undefined {
  const offered = modelsForScene(catalog, mode)
  const preferred = catalog.scenes.find(({ id }) => id === mode)?.default_model
  return offered.find(({ id }) => id === preferred) ?? offered[0]
}

/** The possible roles of a reference picture. */
export function allowedMaterialRoles(
  mode: CreationMode,
  { adapter, lastFrame }: ModelCapabilities,
): readonly MaterialRole[] {
  switch (mode) {
    case 'product_showcase':
      return ['product']
    case 'store_visit':
      return ['background', 'person']
    case 'product_oral':
      return ['product', 'person']
    case 'creative':
      return lastFrame ? frames : ['first_frame']
  }
  if (mode === 'motion' && adapter === 'kling_motion') return ['person']
  return adapter === 'kling_omni' ? materialRoles : materialRoles.filter(role => !frames.includes(role))
}

/** Whether the user of "全能复刻" chooses what the reference video is for. */
export const hasVideoPurpose = ({ video }: Pick<CreationForm, 'video'>, { adapter }: ModelCapabilities) =>
  video !== null && adapter === 'kling_omni'

/** Whether the result takes its length and size from the reference video. */
export const followsReferenceVideo = (mode: CreationMode, form: CreationForm, capabilities: ModelCapabilities) =>
  mode === 'motion' || (mode === 'omni' && hasVideoPurpose(form, capabilities) && form.videoPurpose === 'base')

/** The first or last frame, which determines the aspect ratio. */
export const frameMaterial = ({ refs }: Pick<CreationForm, 'refs'>, { tailOnly }: ModelCapabilities) =>
  refs.find(({ role }) => role === 'first_frame') ??
  (tailOnly ? refs.find(({ role }) => role === 'last_frame') : undefined)

export const hasFrameMaterial = (form: Pick<CreationForm, 'refs'>, capabilities: ModelCapabilities) =>
  frameMaterial(form, capabilities) !== undefined

/** The aspect ratio, or where it comes from, as text. */
export function ratioLabel(mode: CreationMode, form: CreationForm, capabilities: ModelCapabilities): string {
  if (mode === 'motion' && capabilities.adapter === 'kling_motion') return '跟随人物图'
  if (followsReferenceVideo(mode, form, capabilities)) return '跟随参考视频'
  const frame = frameMaterial(form, capabilities)
  if (!frame) return form.ratio
  return frame.role === 'first_frame' ? '跟随首帧' : '跟随尾帧'
}

/** Whether a preset person of the platform is used, which counts as another reference picture. */
export const hasExtraPortrait = ({ platformPortraitId }: CreationForm, { adapter }: ModelCapabilities) =>
  adapter === 'seedance' && Boolean(platformPortraitId)

/** The role of the pictures that a product or store video is about. */
export const subjectRole = (mode: CreationMode): MaterialRole => (mode === 'store_visit' ? 'background' : 'product')

/** The brief without what plays no part: its person comes either from a description or from a picture. */
export function inEffect(brief: CommerceBrief): CommerceBrief {
  if (brief.avatarMode === 'custom') return { ...brief, presetId: '' }
  const { ethnicity, gender, age, avatarDescription } = commerceBriefDefaults()
  return { ...brief, ethnicity, gender, age, avatarDescription }
}

/** The pictures that are used: pictures of a person are ignored if the person is described in words. */
export const usedMaterials = (mode: CreationMode, { refs, commerce }: CreationForm) =>
  isCommerceMode(mode) && commerce.avatarMode === 'custom' ? refs.filter(({ role }) => role !== 'person') : refs

/** The sound that is ordered. Under "配音音色" there may be none yet: the voice-over is made then. */
export function usedAudio({ voiceMode, audioAsset, voiceOver, voiceId, speechText }: CreationForm) {
  if (voiceMode === 'upload') return audioAsset
  const fits = voiceOver?.voiceId === voiceId && voiceOver.speechText === speechText
  return voiceMode === 'template' && fits && !hasExpired(voiceOver.expires_at) ? voiceOver : null
}

/** The shots that are ordered: only "自定义分镜" has them. */
export const usedShots = ({ storyboard, shots }: Pick<CreationForm, 'storyboard' | 'shots'>) =>
  storyboard === 'custom' ? shots : []
