import type { CaptionRecipe } from '#common/creation/effects.ts'
import type { GenerationKind } from '#common/creation/jobs.ts'
import { restorePortraitConfig } from '#common/creation/portrait.ts'
import { isCoverAutomatic, sameCoverRequest } from '../templates/cover-requests.ts'
import { packagingInputsFingerprint } from '../templates/inputs.ts'
import { deliveryInEffect, normalizeVoiceDesign } from '../voice/design.ts'
import { normalizeSpeechProfile } from '../voice/profiles.ts'
import { coverResultFields } from '../workflow/cover-document.ts'
import { captionRecipeFor, effectsFingerprint, inEffect, isSilent } from '../workflow/effects.ts'
import { withOtherCover } from '../workflow/heartfelt-words.ts'
import { type consequences, invalidate } from '../workflow/invalidation.ts'
import {
  applyOutfitResult,
  currentPhotoEditDraft,
  effectiveAvatarId,
  photoEditFingerprint,
} from '../workflow/photo-edits.ts'
import { furtherResults, sourceVideoArtifact, type WorkflowArtifact, type WorkflowState } from '../workflow/state.ts'
import { coverBriefOf, coverJobBody, coverSubject } from './bodies.ts'

/** What only newer orders of effects have in their fingerprint: their caption recipe, and that the film is silent. */
export type OrderMarks = Partial<CaptionRecipe> & { sound?: 'silent' }

const sorted = (record: Readonly<Record<string, string>>) => Object.entries(record).sort(([a], [b]) => (a < b ? -1 : 1))

/** Normalised, as it is read back from storage: the fingerprint must be the same after a restart. */
const designOf = ({ voiceDesign, copy, emotion }: WorkflowState) => normalizeVoiceDesign(voiceDesign, copy, emotion)

/**
 * The workflow as it was when its copy had been edited this often, for comparison: the count also grows when an edit is
 * taken back.
 */
export const atTextRevision = (state: WorkflowState, revision = 0): WorkflowState => ({
  ...state,
  voiceDesign: { ...designOf(state), text_revision: revision },
})

const photoSettings = ({ avatarMode, avatarPrompt, avatarResolution }: WorkflowState) =>
  avatarMode === 'image' ? [avatarPrompt, avatarResolution] : ['', '']

const packagingSettings = ({ packagingTemplate, packagingInputs, packagingContentSha256: hash }: WorkflowState) => [
  packagingInputsFingerprint(packagingTemplate, packagingInputs),
  ...(hash ? [hash] : []),
]

function coverInputs(state: WorkflowState): unknown[] {
  const { coverRecipe, coverContent, coverSource, coverInputSchema, coverImageAssets } = state
  const source = sourceVideoArtifact(state)?.id
  if (!coverRecipe) return [source, state.title, state.coverStyle]
  const automatic = isCoverAutomatic(state.coverAutomatic, coverContent)
  return [
    ...[source, state.projectId, state.sourceRevision, coverRecipe, automatic],
    automatic ? coverBriefOf(state) : '',
    sorted(coverContent),
    coverSource ? { ...coverSource, crop_zoom: coverSource.crop_zoom ?? 1 } : null,
    coverInputSchema?.definition_sha256,
    sorted(coverImageAssets),
    ...[state.coverDocument, state.coverPhotoJobId],
  ]
}

const newestMarks = (state: WorkflowState, remix: boolean): OrderMarks => ({
  ...captionRecipeFor(state, remix),
  ...(!remix && !state.packagingTemplate && isSilent(state) && { sound: 'silent' }),
})

function effectsInputs(state: WorkflowState, remix: boolean, marks: OrderMarks): unknown[] {
  const { pipConfig, artifacts, bgm, bgmId, bgmVolume } = state
  const pip = state.pip && [
    ...[pipConfig?.sourceId, pipConfig?.timelineId],
    pipConfig?.bindings.map(({ asset_id, segments }) => ({ asset_id, segments })),
  ]
  const style = [state.effectsMode, state.styleEnabled, state.effectStyle, state.customStyleId]
  const look = [state.gradeEnabled, state.colorGrade, state.bigText, state.pip, pip || null]
  const music = [bgm, bgmId, bgmVolume]
  const source = sourceVideoArtifact(state)?.id
  if (remix) return [source, true, artifacts.video?.id, null, ...music, ...Object.values(marks)]
  const packaging = state.packagingTemplate
    ? [...packagingSettings(state), state.projectId ?? '', state.sourceRevision ?? 0, isSilent(state)]
    : []
  const portrait = [state.portraitEnabled, restorePortraitConfig(state.portraitConfig)]
  return [source, false, null, [...style, ...look], ...music, ...portrait, ...packaging, ...Object.values(marks)]
}

const photoEditInputs = (state: WorkflowState): unknown[] =>
  state.photoEditTarget || state.photoEditDrafts
    ? [effectiveAvatarId(state), state.photoEditTarget ?? 'outfit', currentPhotoEditDraft(state)]
    : [state.outfitText]

/**
 * The fingerprint that a stored order is found by. It contains the revisions of project and text only for compatibility:
 * after a failed update, an older version of the program looks for them. `marks` are those of a new request; a stored one
 * may have an earlier caption recipe, or none.
 */
export function orderFingerprint(
  state: WorkflowState,
  kind: GenerationKind,
  remix = false,
  marks: OrderMarks = newestMarks(state, remix),
): string {
  const { copy, voiceId, speed, emotion, avatarMode, avatarId } = state
  const inputs: Record<GenerationKind, () => unknown[]> = {
    voice: () => [copy, voiceId, normalizeSpeechProfile(state.speechProfile), speed, emotion, designOf(state)],
    avatar: () => [
      ...[copy, avatarMode, avatarId, effectiveAvatarId(state), state.artifacts.audio?.id],
      ...[state.trimPauses, state.beauty, ...photoSettings(state)],
    ],
    outfit: () => [avatarMode, avatarId, ...photoEditInputs(state)],
    cover: () => coverInputs(state),
    effects: () => effectsInputs(state, remix, marks),
  }
  return JSON.stringify(inputs[kind]())
}

/** The fingerprint of everything that a step is made from: equal fingerprints mean the same order. */
export const generationFingerprint = (state: WorkflowState, kind: GenerationKind, remix = false): string =>
  orderFingerprint(atTextRevision({ ...inEffect(state), sourceRevision: 0 }), kind, remix)

/** All settings of a one-click video as they stand. */
const quickVideoInputs = (state: WorkflowState): string =>
  JSON.stringify([
    ...[state.copy, state.textProvider, state.voiceId, state.speechProfile, state.emotion, state.speed],
    designOf(state),
    ...[state.avatarMode, state.avatarId, ...photoSettings(state), state.trimPauses],
    ...[state.portraitEnabled, restorePortraitConfig(state.portraitConfig)],
    ...[state.effectsMode, state.customStyleId || state.effectStyle, state.styleEnabled],
    ...[state.colorGrade, state.gradeEnabled, state.bigText],
    ...[state.bgm, state.bgmId, state.bgmVolume, state.coverStyle],
    ...(state.packagingTemplate ? packagingSettings(state) : []),
  ])

/** The fingerprint of all settings that affect a one-click video. */
export function quickVideoFingerprint(state: WorkflowState): string {
  const design = designOf(state)
  const delivery = deliveryInEffect(design.delivery)
  return quickVideoInputs({ ...inEffect(state), emotion: delivery.emotion, voiceDesign: { ...design, delivery } })
}

/** Whether a stored fingerprint is that of these settings. Earlier versions stored them as they stood. */
export const hasQuickVideoFingerprint = (state: WorkflowState, stored: string): boolean =>
  [quickVideoFingerprint(state), quickVideoInputs(state)].includes(stored)

function asksForSameCover(a: WorkflowState, b: WorkflowState): boolean {
  try {
    return sameCoverRequest(coverJobBody(a), coverJobBody(b))
  } catch {
    return false
  }
}

/** Whether two states would order the same result of a step. */
const ordersSame: Record<GenerationKind, (a: WorkflowState, b: WorkflowState, remix: boolean) => boolean> = {
  voice: (a, b) =>
    a.copy === b.copy &&
    a.voiceId === b.voiceId &&
    normalizeSpeechProfile(a.speechProfile) === normalizeSpeechProfile(b.speechProfile),
  avatar: (a, b) =>
    a.copy === b.copy &&
    a.avatarId === b.avatarId &&
    effectiveAvatarId(a) === effectiveAvatarId(b) &&
    a.artifacts.audio?.id === b.artifacts.audio?.id,
  effects: (a, b, remix) =>
    sourceVideoArtifact(a)?.id === sourceVideoArtifact(b)?.id &&
    effectsFingerprint(a) === effectsFingerprint(b) &&
    (!remix || a.artifacts.video?.id === b.artifacts.video?.id),
  cover: asksForSameCover,
  outfit: (a, b) => a.avatarMode === 'image' && photoEditFingerprint(a) === photoEditFingerprint(b),
}

/** What an order makes stale: an event of the invalidation table. */
const staleAfterOrder = {
  voice: 'voiceOrdered',
  avatar: 'avatarOrdered',
  effects: 'effectsOrdered',
  cover: undefined,
  outfit: undefined,
} as const satisfies Record<GenerationKind, keyof typeof consequences | undefined>

/** Sets the pending job of a step, if the step's inputs are still those that it was ordered from. */
export function attachPendingJob(
  current: WorkflowState,
  submitted: WorkflowState,
  kind: GenerationKind,
  jobId: string,
  remix = false,
): WorkflowState {
  if (!ordersSame[kind](current, submitted, remix)) return current
  const event = staleAfterOrder[kind]
  const next = event ? invalidate(current, event) : current
  return { ...next, pendingJobs: { ...next.pendingJobs, [kind]: jobId } }
}

/** Binds an ordered job to the workflow, unless its settings have changed meanwhile: the ledger finds it again later. */
export function bindSubmittedJob(
  current: WorkflowState,
  submitted: WorkflowState,
  kind: GenerationKind,
  { jobId, fingerprint }: { jobId: string; fingerprint: string },
  remix = false,
): WorkflowState {
  // With a voice design the old dubbing stays until the new one is finished.
  if (kind === 'voice' && submitted.voiceDesign)
    return { ...current, pendingJobs: { ...current.pendingJobs, voice: jobId } }
  return generationFingerprint(current, kind, remix) === fingerprint
    ? attachPendingJob(current, submitted, kind, jobId, remix)
    : current
}

/** Why the last order of this step has no result. */
export const orderErrorOf = ({ effectsError, orderErrors }: WorkflowState, kind: GenerationKind) =>
  kind === 'effects' ? effectsError : orderErrors?.[kind]

/** Sets the error of a step's last order, or clears it without a `message`. */
export function withOrderError(state: WorkflowState, kind: GenerationKind, message?: string): WorkflowState {
  if (orderErrorOf(state, kind) === message) return state
  if (kind === 'effects') return { ...state, effectsError: message }
  const { [kind]: _, ...others } = state.orderErrors ?? {}
  return { ...state, orderErrors: message === undefined ? others : { ...others, [kind]: message } }
}

/** Whether a new dubbing says something else than the video that there was. */
function saysOther({ artifacts: { audio, avatar } }: WorkflowState, { snapshot }: WorkflowArtifact): boolean {
  return Boolean(audio ?? avatar) && audio?.snapshot.text !== snapshot.text
}

/** Takes over the outcome of a job that the workflow still waits for: its result, or the error `message`. */
export function settleJob(
  state: WorkflowState,
  kind: GenerationKind,
  jobId: string,
  result?: WorkflowArtifact,
  message?: string,
): WorkflowState {
  if (state.pendingJobs[kind] !== jobId) return state
  const { [kind]: _, ...pendingJobs } = state.pendingJobs
  const ended = withOrderError({ ...state, pendingJobs }, kind, result ? undefined : message)
  if (!result) return kind === 'avatar' ? { ...ended, leftAvatars: [...(state.leftAvatars ?? []), jobId] } : ended
  if (kind === 'outfit') return applyOutfitResult(ended, result)

  const withResult = (next: WorkflowState): WorkflowState => ({
    ...next,
    artifacts: { ...next.artifacts, [result.kind]: result },
  })
  const { snapshot } = result
  if (kind === 'voice' && snapshot.voice_design) {
    const next = saysOther(ended, result) ? invalidate(ended, 'contentReplaced') : ended
    return withResult(invalidate(next, 'designedVoiceFinished'))
  }
  if (kind === 'effects')
    return withResult(invalidate(ended, snapshot.remix === true ? 'remixFinished' : 'effectsFinished'))
  if (kind === 'cover' && state.creationMode === 'heartfelt' && snapshot.reference_id !== coverSubject(state)?.id)
    return withOtherCover(ended, result)
  if (kind === 'cover') return withResult({ ...ended, ...coverResultFields(snapshot) })
  if (kind !== 'avatar') return withResult(ended)
  const revision = snapshot.confirmed_source_revision
  return withResult({
    ...ended,
    unsought: furtherResults,
    ...(typeof revision === 'number' && { sourceRevision: revision }),
  })
}
