/*
 * Turns a project and its filled-in form into the body of a video order, without changing either.
 * The mode, the model's capabilities and the form's own choices decide which fields are sent, left
 * out or blanked. The rules for pictures, frames and the reference video come from the helpers in
 * `models.ts`.
 */
import type { CreationModel } from '#common/creation/models.ts'
import { isCommerceMode } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import type { CreationForm } from './form.ts'
import { followsReferenceVideo, hasExtraPortrait, hasFrameMaterial, usedMaterials } from './models.ts'

/** Orders a video of the creation modes. The quote of the same body gives `expected_catalog_version`. */
export function creationJobBody(
  { id, source_revision, mode }: Pick<CreationProject, 'id' | 'source_revision' | 'mode'>,
  form: CreationForm,
  { capabilities }: CreationModel,
) {
  const isCommerce = isCommerceMode(mode)
  const { commerce, video, voiceMode, audioAsset, storyboard, seed } = form
  // True for every `motion` form, so a form with `duration` 10 and `ratio` '9:16' then sends no
  // duration and the ratio 'auto'.
  const follows = followsReferenceVideo(mode, form, capabilities)
  // The null check has to stay in this constant: it lets TypeScript narrow `audioAsset` where
  // `audio_id` is read.
  const usesAudio = audioAsset !== null && (voiceMode === 'upload' || voiceMode === 'template')
  // Pictures keep the form's order because prompts refer to them by position. An empty seed is
  // left out, but '0' is sent as 0.
  return {
    expected_catalog_version: undefined as number | undefined,
    project_id: id,
    source_revision,
    mode,
    model_id: form.modelId,
    ...(!isCommerce && hasExtraPortrait(form, capabilities) && { platform_portrait_id: form.platformPortraitId }),
    prompt: isCommerce ? '商品视频生成' : form.prompt,
    ...(isCommerce && {
      commerce: { ...commerce, presetId: commerce.avatarMode === 'image' ? commerce.presetId : '' },
    }),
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
    shots: storyboard === 'custom' ? form.shots.map(({ prompt, duration }) => ({ prompt, duration })) : [],
    video_purpose: form.videoPurpose,
    provider_audio: form.providerAudio,
    voice_mode: voiceMode,
    ...(usesAudio && { audio_id: audioAsset.id }),
    preserve_ambient: form.preserveAmbient,
    ambient_volume: form.ambientVolume,
    voice_volume: form.voiceVolume,
  }
}

export type CreationJobBody = ReturnType<typeof creationJobBody>
