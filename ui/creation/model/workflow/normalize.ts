/*
 * Turns whatever was stored as a workflow into a complete state, filling gaps from a base state.
 * It works in layers: stored fields of the right type are laid over the base, then fields with
 * stricter rules are read again one by one and replace what the first layer let through. Results
 * are read before the fields that depend on them, such as the stale mark and the dialect. An
 * unfinished picture-in-picture is undone last, as that compares two complete states. The
 * packaging of other videos passes through the same reading.
 */
import { isHash, isId, isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import { gradeNumberOf } from '#common/creation/effects.ts'
import { restoreDraftPortraitConfig } from '#common/creation/portrait.ts'
import { parseStoredCoverSchema } from '../templates/cover-catalog.ts'
import {
  automaticCoverSource,
  isCoverAutomatic,
  normalizeCoverSource,
  sanitizeCoverContent,
  sanitizeCoverImageAssets,
} from '../templates/cover-requests.ts'
import { isPackagingTemplateId, parseStoredPackagingSchema } from '../templates/input-schema.ts'
import { sanitizePackagingDrafts, sanitizePackagingInputs } from '../templates/inputs.ts'
import { normalizeVoiceDesign } from '../voice/design.ts'
import { normalizeSpeechProfile } from '../voice/profiles.ts'
import { withoutBrokenCopyRecords } from './copy-records.ts'
import { parseCoverDocument } from './cover-document.ts'
import { invalidateEffects, withoutPip } from './effects.ts'
import { packagingOf } from './other-videos.ts'
import {
  type Artifacts,
  artifactKinds,
  defaultAvatarPrompt,
  effectsTabs,
  type WorkflowArtifact,
  type WorkflowState,
} from './state.ts'

/**
 * Gives undefined instead of a default, so that callers can add their own with `??`. An empty text
 * or false fits and is kept: an avatar prompt that the user emptied stays empty.
 */
const when = <Value>(fits: (value: unknown) => value is Value, value: unknown): Value | undefined =>
  fits(value) ? value : undefined
const isText = (value: unknown): value is string => typeof value === 'string'
/**
 * The limit is inclusive: 1000 characters pass, 1001 make the message undefined. It is used for
 * error messages, which are dropped as a whole and not shortened.
 */
const isSentence = (value: unknown): value is string => isText(value) && value.length <= 1000
const isFlag = (value: unknown): value is boolean => typeof value === 'boolean'

/**
 * `typeof` says "object" for lists, null and records alike. They are told apart here, so that a
 * stored `[]` or null can't take the place of a record such as `artifacts`.
 */
const typeOf = (value: unknown) => (Array.isArray(value) ? 'list' : value === null ? 'null' : typeof value)

/** The stored fields with the same type as in `base`, and all fields that `base` lacks. */
const sound = (base: WorkflowState, stored: PlainRecord) =>
  Object.fromEntries(
    Object.entries(stored).filter(([name, value]) => {
      // A field that the base lacks has no type to compare with and passes unchecked. A new
      // optional field therefore needs its own reader in `normalizeWorkflowState`, or damaged
      // values reach the state. For the others only the outer type is compared, not the content.
      const usual = base[name as keyof WorkflowState]
      return usual === undefined || typeOf(value) === typeOf(usual)
    }),
  ) as Partial<WorkflowState>

/** A stored result; undefined when malformed. */
const artifactOf = (value: unknown): WorkflowArtifact | undefined =>
  isRecord(value) && isText(value.id)
    ? ({ ...value, snapshot: isRecord(value.snapshot) ? value.snapshot : {} } as WorkflowArtifact)
    : undefined

/**
 * Goes by the known kinds, so entries under other names are dropped. A malformed result is left
 * out, not set to undefined, because the outcome is spread over the results of the base and would
 * otherwise erase one there. For example, `{ video: null, audio: { id } }` gives only `audio`,
 * with an empty snapshot.
 */
function soundArtifacts(artifacts: Artifacts): Artifacts {
  const known = artifactKinds.flatMap(kind => {
    const artifact = artifactOf(artifacts[kind])
    return artifact ? [[kind, artifact] as const] : []
  })
  return Object.fromEntries(known)
}

/** Older drafts lack `coverDefaultsApplied`: there, any cover setting counts as chosen. */
const coverWasChosen = (stored: PlainRecord, { artifacts, pendingJobs }: WorkflowState) =>
  Object.hasOwn(stored, 'coverDefaultsApplied')
    ? stored.coverDefaultsApplied === true
    : Object.hasOwn(stored, 'coverStyle') || Boolean(stored.coverRecipe || artifacts.cover || pendingJobs.cover)

/**
 * Each entry is read as a whole workflow over the same base, and then only its packaging is kept.
 * An entry that is no record reads as the base, so its id remains, with the packaging of the base.
 */
const otherVideosOf = (base: WorkflowState, stored: unknown) =>
  isRecord(stored)
    ? Object.fromEntries(
        Object.entries(stored).map(([id, left]) => [id, packagingOf(normalizeWorkflowState(base, left))]),
      )
    : undefined

/**
 * Messages are judged one by one, so a damaged one doesn't take the others with it. If none is
 * left, the result is an empty record, not undefined.
 */
const orderErrorsOf = (stored: unknown) =>
  isRecord(stored)
    ? (Object.fromEntries(
        Object.entries(stored).filter(([, message]) => isSentence(message)),
      ) as WorkflowState['orderErrors'])
    : undefined

/** Normalises a stored workflow of any version. It never fails: missing and malformed fields come from `base`. */
export function normalizeWorkflowState(base: WorkflowState, stored: unknown): WorkflowState {
  // This hands out the base itself, not a copy, so callers must not change the result in place.
  if (!isRecord(stored)) return base
  // From here on, `state` holds values of the base's types, while `stored` is still raw. Fields
  // taken from `stored` below need a check of their own.
  const state: WorkflowState = { ...base, ...sound(base, stored) }
  // Reads from `state`, where `artifacts` has the same outer type as in the base. Kinds without a
  // sound stored result keep the one of the base, if there is one.
  const artifacts = { ...base.artifacts, ...soundArtifacts(state.artifacts) }
  const coverContent = sanitizeCoverContent(stored.coverContent)
  // Any one of the three is enough for the stored framing to be normalised, even if the framing
  // itself is missing. Only a draft with none of them gets the automatic one.
  const hasFramedCover = stored.coverSource !== undefined || stored.coverRecipe || artifacts.cover
  // Also stands in below for a selected template that is missing or no valid id.
  const packagingTemplate = when(isText, stored.packagingTemplate) ?? ''
  // An empty grade means "none" and is valid only while grading is off. With grading on, an empty
  // or unknown grade gives way to that of the base.
  const hasGrade = gradeNumberOf(state.colorGrade) || (state.colorGrade === '' && !state.gradeEnabled)
  // The order of the spreads matters, as later fields win. Fields that come out undefined must
  // still be listed: `sound` may have let a damaged value through, and only the explicit undefined
  // overwrites it. A video is stale only if there is one, so the mark is checked against the
  // `artifacts` read above.
  const restored: WorkflowState = {
    ...state,
    ...withoutBrokenCopyRecords(stored),
    artifacts,
    voicePreview: artifactOf(stored.voicePreview),
    photoEditPrevious: artifactOf(stored.photoEditPrevious),
    avatarPrompt: when(isText, stored.avatarPrompt) ?? defaultAvatarPrompt,
    beauty: false,
    automaticDefaultsApplied: stored.automaticDefaultsApplied === true,
    defaultsMuted: when(isFlag, stored.defaultsMuted),
    portraitEnabled: stored.portraitEnabled === true,
    portraitConfig: restoreDraftPortraitConfig(stored.portraitConfig, Boolean(state.pendingJobs.effects)),
    titleRevision: isWhole(stored.titleRevision) ? stored.titleRevision : 0,
    speechProfile: normalizeSpeechProfile(stored.speechProfile ?? artifacts.audio?.snapshot?.speech_profile),
    textProvider: stored.textProvider === 'qwen' ? 'qwen' : 'deepseek',
    voiceDesign: normalizeVoiceDesign(stored.voiceDesign, state.copy, state.emotion),

    packagingTemplate,
    packagingSelectedTemplate: when(isPackagingTemplateId, stored.packagingSelectedTemplate) ?? packagingTemplate,
    packagingContentSha256: when(isHash, stored.packagingContentSha256),
    packagingInputs: sanitizePackagingInputs(stored.packagingInputs),
    packagingInputSchema: parseStoredPackagingSchema(stored.packagingInputSchema),
    packagingDrafts: sanitizePackagingDrafts(stored.packagingDrafts),
    effectsTab: effectsTabs.find(tab => tab === stored.effectsTab) ?? base.effectsTab,
    colorGrade: hasGrade ? state.colorGrade : base.colorGrade,
    videoStale: stored.videoStale === true && artifacts.video !== undefined,
    effectsError: when(isSentence, stored.effectsError),
    orderErrors: orderErrorsOf(stored.orderErrors),

    coverDefaultsApplied: coverWasChosen(stored, { ...state, artifacts }),
    coverRecipe: when(isText, stored.coverRecipe) ?? '',
    coverContent,
    coverAutomatic: isCoverAutomatic(when(isFlag, stored.coverAutomatic), coverContent),
    coverBrief: when(isText, stored.coverBrief),
    coverTextsFor: when(isText, stored.coverTextsFor),
    coverDocument: parseCoverDocument(stored.coverDocument),
    coverPhotoJobId: when(isId, stored.coverPhotoJobId),
    coverImageAssets: sanitizeCoverImageAssets(stored.coverImageAssets),
    coverSource: hasFramedCover ? normalizeCoverSource(stored.coverSource) : automaticCoverSource(),
    coverInputSchema: parseStoredCoverSchema(stored.coverInputSchema),
    leftAvatars: Array.isArray(stored.leftAvatars) ? stored.leftAvatars : undefined,
    unsought: Array.isArray(stored.unsought) ? stored.unsought : undefined,
    otherVideos: otherVideosOf(base, stored.otherVideos),
  }
  // The program ended while the user was setting picture-in-picture up.
  return restored.pipReplacesStyle ? invalidateEffects(restored, { ...restored, ...withoutPip(restored) }) : restored
}
