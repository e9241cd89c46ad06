import { isId } from '#common/checks.ts'
import { cloudNow } from '#common/cloud/time.ts'
import { gradeNumberOf, stylePackagingIds } from '#common/creation/effects.ts'
import type { GenerationRequest } from '#common/creation/jobs.ts'
import { hasExpired } from '#common/creation/media.ts'
import { portraitBeautyEnabled, restorePortraitConfig } from '#common/creation/portrait.ts'
import { DEFAULT_SPEECH_PROFILE } from '#common/creation/speech.ts'
import type { CoverSource } from '#common/creation/templates.ts'
import type { TextRange } from '#common/creation/voice.ts'
import { buildCoverRequest, isCoverAutomatic, normalizeCoverSource } from '../templates/cover-requests.ts'
import { needsInput } from '../templates/input-schema.ts'
import { buildPackagingFields } from '../templates/standard-requests.ts'
import { defaultVoiceDesign, finalVoiceDesign, requestVoiceDesign } from '../voice/design.ts'
import { normalizeSpeechProfile, type SpeechCapabilityState, speechProfileIssue } from '../voice/profiles.ts'
import { parseCoverDocument } from '../workflow/cover-document.ts'
import { captionRecipeFor, inEffect, isSilent, wantsStyle } from '../workflow/effects.ts'
import { copyOfVideo } from '../workflow/narration.ts'
import { currentPhotoEditDraft, effectiveAvatarId } from '../workflow/photo-edits.ts'
import { projectRef, sourceVideoArtifact, type WorkflowArtifact, type WorkflowState } from '../workflow/state.ts'

/** Asserts a condition; `sentence` is the error that the user reads. */
export function demand(condition: unknown, sentence: string): asserts condition {
  if (!condition) throw new Error(sentence)
}

export function voiceJobBody(state: WorkflowState, capabilities: SpeechCapabilityState): GenerationRequest {
  const issue = speechProfileIssue(capabilities, state.speechProfile)
  demand(!issue, issue)
  const { voiceId, copy, speed, emotion, voiceDesign } = state
  const profile = normalizeSpeechProfile(state.speechProfile)
  return {
    kind: 'voice',
    reference_id: voiceId,
    text: copy,
    speed,
    emotion,
    ...(profile !== DEFAULT_SPEECH_PROFILE && { speech_profile: profile }),
    ...(voiceDesign && { voice_design: requestVoiceDesign(finalVoiceDesign(voiceDesign), copy) }),
  }
}

/** A short preview of the voice: the sentences around the selection, or the first one. */
export function voicePreviewBody(
  state: WorkflowState,
  capabilities: SpeechCapabilityState,
  selection?: TextRange,
): GenerationRequest {
  const design = finalVoiceDesign(state.voiceDesign ?? defaultVoiceDesign(state.emotion))
  return {
    ...voiceJobBody(state, capabilities),
    voice_design: requestVoiceDesign(design, state.copy, 'preview', selection),
  }
}

/** `catalogVersion`: the version of the price list in the cloud's quote for a photo. */
export function avatarJobBody(state: WorkflowState, catalogVersion?: number): GenerationRequest {
  const { avatarMode, avatarId, artifacts, trimPauses, avatarPrompt, avatarResolution } = state
  const isPhoto = avatarMode === 'image'
  return {
    kind: 'avatar',
    reference_id: isPhoto ? effectiveAvatarId(state) : avatarId,
    audio_id: artifacts.audio?.id,
    trim_pauses: trimPauses,
    beauty: false,
    ...(isPhoto && {
      avatar_prompt: avatarPrompt.trim(),
      avatar_resolution: avatarResolution,
      expected_catalog_version: catalogVersion,
    }),
  }
}

/** Other clothes or another background for the chosen photo. */
export function outfitJobBody(state: WorkflowState): GenerationRequest {
  demand(state.avatarMode === 'image' && state.avatarId, '请先选择人物照片')
  const { mode, text, materialId, systemMaterialId } = currentPhotoEditDraft(state)
  const written = text.trim()
  if (mode === 'text') demand(written.length >= 1 && written.length <= 120, '请用1至120字描述替换内容')
  else demand(materialId || systemMaterialId, '请选择或上传一份素材')
  const material = materialId ? { material_id: materialId } : { system_material_id: systemMaterialId }
  return {
    kind: 'outfit',
    reference_id: effectiveAvatarId(state),
    edit_target: state.photoEditTarget ?? 'outfit',
    ...(mode === 'text' ? { text: written } : material),
  }
}

/** The fields of a request for portrait beautification. */
export const portraitRequestFields = ({ portraitEnabled, portraitConfig }: WorkflowState, remix = false) =>
  portraitBeautyEnabled(portraitEnabled) && !remix ? { portrait_config: restorePortraitConfig(portraitConfig) } : {}

const isVolume = (percent: number) => Number.isFinite(percent) && percent >= 10 && percent <= 100
const musicFields = ({ bgm, bgmId, bgmVolume }: WorkflowState) =>
  bgm && bgmId ? { bgm_id: bgmId, bgm_volume: bgmVolume / 100 } : {}

/** The request of a packaging template, without the template's inputs. */
const packagedBody = (state: WorkflowState, sourceId: string): GenerationRequest => ({
  kind: 'effects',
  ...portraitRequestFields(state),
  ...projectRef(state),
  reference_id: sourceId,
  big_text: false,
  packaging_template: state.packagingTemplate,
  ...(state.packagingContentSha256 && { expected_sha256: state.packagingContentSha256 }),
  ...musicFields(state),
})

const BAD_VOLUME = '背景音乐音量须在 10% 至 100% 之间'
const canPackage = ({ effectsMode, automaticDefaultsApplied }: WorkflowState) =>
  effectsMode === 'custom' || automaticDefaultsApplied
const hasUsableMusic = ({ bgm, bgmId, bgmVolume }: WorkflowState) => !bgm || !bgmId || isVolume(bgmVolume)

function packagedEffectsBody(state: WorkflowState, sourceId: string): GenerationRequest {
  const { packagingTemplate, packagingInputSchema: schema } = state
  demand(canPackage(state), '网感包装模板须在自定义模式使用')
  demand(!isSilent(state), '网感包装模板需要原片口播，请先开启原声')
  demand(!schema?.fields.some(needsInput), '该模板需要补充信息，暂不支持自动包装')
  demand(hasUsableMusic(state), BAD_VOLUME)
  return { ...packagedBody(state, sourceId), ...buildPackagingFields(packagingTemplate, {}, schema) }
}

/** Whether a stored request with a packaging template matches the workflow, apart from the template's inputs. */
export function matchesPendingPackaging(state: WorkflowState, stored: GenerationRequest, remix = false): boolean {
  const source = sourceVideoArtifact(state)
  const fits = state.packagingTemplate && canPackage(state) && !isSilent(state) && hasUsableMusic(state)
  if (remix || !fits || !source?.id) return false
  const { packaging_inputs: _, ...rest } = stored
  const expected = Object.entries(packagedBody(state, source.id))
  const isSame = (name: string, value: unknown) => {
    // Ignored: the project's revision grows whenever the user switches to another of its videos.
    if (name === 'source_revision') return true
    return name === 'portrait_config'
      ? JSON.stringify(restorePortraitConfig(rest[name])) === JSON.stringify(value)
      : rest[name] === value
  }
  return Object.keys(rest).length === expected.length && expected.every(([name, value]) => isSame(name, value))
}

/** The fields of a request for the chosen style. */
function styleFields(state: WorkflowState): { style?: string; custom_style_id?: string } {
  // The user's own style may be named like a built-in one.
  const code = state.customStyleId ? undefined : stylePackagingIds.get(state.effectStyle)
  if (!wantsStyle(state)) return {}
  if (code) return { style: code }
  demand(isId(state.customStyleId), '请选择已生成的风格包装')
  return { custom_style_id: state.customStyleId }
}

function pipFields({ pip, pipConfig }: WorkflowState, sourceId: string, now: number) {
  if (!pip) return {}
  const fits = pipConfig?.bindings.length && pipConfig.sourceId === sourceId && !hasExpired(pipConfig.expiresAt, now)
  demand(fits, '请为当前视频分析时间轴并绑定画中画素材')
  const bindings = pipConfig.bindings.map(({ asset_id, segments }) => ({ asset_id, segments }))
  return { pip: { timeline_id: pipConfig.timelineId, bindings } }
}

/** The request for all effects, or with `remix` only for other music on the finished video. */
export function effectsJobBody(settings: WorkflowState, remix = false, now = cloudNow()): GenerationRequest {
  const state = inEffect(settings)
  const source = sourceVideoArtifact(state)
  const { video } = state.artifacts
  demand(source?.id, '请先确认当前项目的视频原片')
  if (remix) {
    demand(!state.videoStale, '请先生成当前模板的成片')
    demand(!state.packagingTemplate && !video?.snapshot.packaging_template, '套装背景音乐请在原片上重新生成')
  }
  if (state.packagingTemplate) return packagedEffectsBody(state, source.id)

  const grade = state.gradeEnabled ? gradeNumberOf(state.colorGrade) : undefined
  const style = remix ? {} : styleFields(state)
  if (!remix) {
    demand(!state.gradeEnabled || grade, '请选择有效的调色模板')
    demand(!state.pip || !wantsStyle(state), '风格包装和手动画中画不能同时启用')
  }
  const pip = remix ? {} : pipFields(state, source.id, now)
  demand(!state.bgm || state.bgmId, '请先上传或选择背景音乐')
  demand(hasUsableMusic(state), BAD_VOLUME)
  demand(!remix || video, '请先生成成片')

  const subject = { reference_id: (remix && video?.id) || source.id }
  const effects = remix
    ? { big_text: false, remix: true }
    : {
        ...(isSilent(state) && { mute_source: true }),
        big_text: state.bigText,
        ...style,
        ...(grade && { grade }),
        ...pip,
      }
  return {
    kind: 'effects',
    ...portraitRequestFields(state, remix),
    ...projectRef(state),
    ...subject,
    ...effects,
    ...musicFields(state),
    ...captionRecipeFor(state, remix),
  }
}

/** The numbered styles that the cloud can still draw. */
const connectedStyles = [3, 4, 5, 8, 9, 10, 11, 12, 14, 17, 18, 21, 22]

/** The video that the cover is taken from. */
export const coverSubject = (state: WorkflowState) =>
  state.creationMode === 'heartfelt' ? state.artifacts.video : sourceVideoArtifact(state)

/** The cover of the present video. A heartfelt project keeps its last one while there is a newer video. */
export function coverOfVideo(state: WorkflowState): WorkflowArtifact | undefined {
  const { cover } = state.artifacts
  return cover && cover.snapshot.reference_id === coverSubject(state)?.id ? cover : undefined
}

/** Whether the video has a cover of its own: one that was chosen, ordered or made. Others get the account's default. */
export const hasOwnCover = (state: WorkflowState): boolean =>
  Boolean(state.coverDefaultsApplied || state.pendingJobs.cover || coverOfVideo(state))

/** What an automatic cover is written from. */
export const coverBriefOf = (state: WorkflowState) => state.coverBrief ?? (copyOfVideo(state) || state.title)

/** The template's fields of an automatic cover. The cloud writes the texts: a placeholder passes the checks. */
function automaticFields(state: WorkflowState, source: CoverSource) {
  const { coverRecipe, coverInputSchema: schema, coverImageAssets, coverCandidateCount } = state
  const text = coverBriefOf(state).trim()
  if (text.length < 1 || text.length > 5000) throw new Error('请输入1至5000字的视频文案或主题')
  const texts = Object.fromEntries((schema?.text_slots ?? []).map(({ key }) => [key, '文']))
  const { cover_content: _, ...fields } = buildCoverRequest(coverRecipe, texts, source, schema, coverImageAssets)
  return { ...fields, text, cover_automatic: true, ...(coverCandidateCount !== 1 && { cover_candidate_count: 4 }) }
}

function recipeFields(state: WorkflowState, subject: WorkflowArtifact) {
  const { coverRecipe, coverContent, coverInputSchema, coverImageAssets, coverPhotoJobId } = state
  const source = state.coverSource ?? normalizeCoverSource(undefined)
  if (subject.duration && source.frame_time_s >= subject.duration) throw new Error('封面取画面时间应小于原片时长')
  const document = parseCoverDocument(state.coverDocument)
  return {
    ...(isCoverAutomatic(state.coverAutomatic, coverContent)
      ? automaticFields(state, source)
      : buildCoverRequest(coverRecipe, coverContent, source, coverInputSchema, coverImageAssets)),
    ...(document && { cover_document: document }),
    ...(coverPhotoJobId && { cover_photo_job_id: coverPhotoJobId }),
  }
}

function numberedStyleFields({ coverStyle, title, coverSource }: WorkflowState) {
  if (!connectedStyles.includes(coverStyle)) throw new Error('所选封面尚未接通，请选择已接通的模板')
  const [headline = ''] = title.split('#')
  const text = headline.trim()
  if (text.length < 1 || text.length > 120) throw new Error('封面标题须为1至120字（不含话题）')
  return {
    text,
    template: coverStyle,
    ...(coverSource && coverSource.frame_time_s > 0 && { cover_source: coverSource }),
  }
}

/** The cover request of the workflow. Fails with the sentence about what is missing. */
export function coverJobBody(state: WorkflowState): GenerationRequest {
  const subject = coverSubject(state)
  if (!subject?.id) throw new Error('请先确认当前项目的视频原片')
  const fields = state.coverRecipe ? recipeFields(state, subject) : numberedStyleFields(state)
  return { kind: 'cover', ...projectRef(state), reference_id: subject.id, ...fields }
}
