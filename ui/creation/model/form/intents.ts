import { isKey, isRecord, type PlainRecord } from '#common/checks.ts'
import type { GenerationRequest } from '#common/creation/jobs.ts'
import type { CreationModel } from '#common/creation/models.ts'
import { isCommerceMode } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import type { CreationForm, Material } from './form.ts'
import {
  followsReferenceVideo,
  hasExtraPortrait,
  hasFrameMaterial,
  inEffect,
  usedAudio,
  usedMaterials,
  usedShots,
} from './models.ts'

/** The request for a video of the creation modes. `expected_catalog_version` comes from the quote of the same body. */
export function creationJobBody(
  { id, source_revision, mode }: Pick<CreationProject, 'id' | 'source_revision' | 'mode'>,
  form: CreationForm,
  { capabilities }: CreationModel,
) {
  const isCommerce = isCommerceMode(mode)
  const { commerce, video, voiceMode, storyboard, seed } = form
  const follows = followsReferenceVideo(mode, form, capabilities)
  const audio = usedAudio(form)
  return {
    expected_catalog_version: undefined as number | undefined,
    project_id: id,
    source_revision,
    mode,
    model_id: form.modelId,
    ...(!isCommerce && hasExtraPortrait(form, capabilities) && { platform_portrait_id: form.platformPortraitId }),
    prompt: isCommerce ? '商品视频生成' : form.prompt,
    ...(isCommerce && { commerce: inEffect(commerce) }),
    params: {
      resolution: form.resolution,
      ...(!follows && { duration: form.duration }),
      ratio: follows || hasFrameMaterial(form, capabilities) ? 'auto' : form.ratio,
      audio: form.audio,
      ...(seed && { seed: Number(seed) }),
    },
    materials: [
      ...usedMaterials(mode, form).map(({ id: asset_id, role }) => ({ asset_id, role })),
      ...(video ? [{ asset_id: video.id, role: 'reference_video' }] : []),
    ],
    storyboard_mode: storyboard,
    shots: usedShots(form).map(({ prompt, duration }) => ({ prompt, duration })),
    video_purpose: form.videoPurpose,
    provider_audio: form.providerAudio,
    voice_mode: voiceMode,
    ...(audio && { audio_id: audio.id }),
    preserve_ambient: form.preserveAmbient,
    ambient_volume: form.ambientVolume,
    voice_volume: form.voiceVolume,
  }
}

export type CreationJobBody = ReturnType<typeof creationJobBody>

/** An open order of a video. It is stored in the project's draft before anything is sent. */
export type VideoIntent = {
  key: string
  body: CreationJobBody
  /** The request for the voice-over, which is generated first if the form has one. */
  voiceInput: GenerationRequest
  voiceJobId?: string
  jobId?: string
  /** The job has ended and is no longer polled. */
  terminal?: boolean
}

/** An open request for a prompt. `fingerprint` is the `promptFingerprint` of the form. */
export type PromptIntent = {
  key: string
  fingerprint: string
  body: { project_id: string; text: string; model_id: string; context: string }
}

const isRequest = (value: unknown) => isRecord(value) && isKey(value.key) && isRecord(value.body)

/** The open video order in a project's draft. */
export const videoIntentOf = ({ draft: { videoIntent: intent } }: Pick<CreationProject, 'draft'>) =>
  isRequest(intent) ? (intent as VideoIntent) : undefined

/** The open prompt request in a project's draft. */
export const promptIntentOf = ({ draft: { promptIntent: intent } }: Pick<CreationProject, 'draft'>) =>
  isRequest(intent) ? (intent as PromptIntent) : undefined

/** The request for the form's voice-over. */
export const voiceOverBody = (
  { id, source_revision }: Pick<CreationProject, 'id' | 'source_revision'>,
  { voiceId, speechText }: CreationForm,
): GenerationRequest => ({
  kind: 'voice',
  reference_id: voiceId,
  text: speechText,
  speed: 1,
  emotion: '自然.mp3',
  speech_profile: 'zh-CN',
  project_id: id,
  source_revision,
})

/** Whether a project has an open video order without a result. */
export function hasPendingVideoIntent({ draft, outputs }: Pick<CreationProject, 'draft' | 'outputs'>): boolean {
  const intent = draft.videoIntent
  if (!isRecord(intent) || intent.terminal === true) return false
  return !intent.jobId || !outputs.some(({ role, job_id }) => role === 'source' && job_id === intent.jobId)
}

/** The id of a job's reference video; `otherwise` for jobs without a list of materials. */
export function referenceVideoIdOf(snapshot: unknown, otherwise?: string): string | undefined {
  const materials = isRecord(snapshot) ? snapshot.materials : undefined
  if (!Array.isArray(materials)) return otherwise
  const video = materials.find((material): material is PlainRecord => material?.role === 'reference_video')
  return typeof video?.asset_id === 'string' ? video.asset_id : undefined
}

/** Stores the authorisation of the person on one of the form's pictures. */
export function applyPortraitAuthorization(
  form: CreationForm,
  { id, portrait_id, portrait_status }: Pick<Material, 'id' | 'portrait_id' | 'portrait_status'>,
): CreationForm {
  if (portrait_status !== 'active' || !portrait_id || !form.refs.some(material => material.id === id))
    throw new Error('请先选择本次创作的照片并完成形象校验')
  const refs = form.refs.map(material =>
    material.id === id ? { ...material, portrait_id, portrait_status } : material,
  )
  return { ...form, refs }
}

/** Replaces the URL of one of the form's media. */
export function patchFormMediaUrl(form: CreationForm, id: string, url: string): CreationForm {
  const renewed = <Media extends { id: string } | null>(media: Media): Media =>
    media?.id === id ? { ...media, url } : media
  return { ...form, refs: form.refs.map(renewed), video: renewed(form.video), audioAsset: renewed(form.audioAsset) }
}
