import { isRecord, type PlainRecord } from '#common/checks.ts'
import { cloudNow } from '#common/cloud/time.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import { hasExpired } from '#common/creation/media.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import type { RemixJobBody, RemixShot, SoundMode } from '#common/creation/remix.ts'

/** An asset as the draft stores it. One without `has_audio` counts as having sound. */
export type RemixAsset = Pick<
  LibraryAsset,
  'id' | 'name' | 'kind' | 'duration' | 'width' | 'height' | 'has_audio' | 'expires_at' | 'created_at'
>

/** A pending request for a script: the analysis of the materials and the text have a key each. */
export type ScriptIntent = {
  key: string
  textKey: string
  ids: readonly string[]
  brief: string
  analysisId?: string
  scriptSubmitted?: boolean
}
export type DerivedIntent = { key: string; candidate: string; shots?: readonly RemixShot[] }

/** The state of the remix editor that is stored in the project's draft. */
export type RemixDraft = {
  mode: SoundMode
  /** The video of the person who speaks. */
  oral: RemixAsset | null
  /** A sound, or a video whose sound is used. */
  audio: RemixAsset | null
  materials: readonly RemixAsset[]
  script: string
  voiceId: string
  trim: boolean
  count: 1 | 3 | 5
  aspect: '9:16' | '16:9'
  scriptTab: 'manual' | 'ai'
  brief: string
  /** An order with an unknown outcome. The intents below are the same for other requests. */
  pending?: { key: string; body: RemixJobBody }
  jobId?: string
  /** The candidate that the user has picked. */
  selected?: string
  /** What the shown job was ordered with. */
  submitted?: RemixJobBody
  submittedAssets?: readonly RemixAsset[]
  aiIntent?: ScriptIntent
  aiSuggestion?: string
  /** The last suggestion that was adopted. */
  adoptedSuggestion?: string
  derivedIntent?: DerivedIntent
  transcriptSource?: RemixAsset
  transcriptIntent?: { key: string; sourceId: string; jobId?: string }
  /** The transcript as the user has edited it, until it is adopted. */
  transcriptText?: string
  /** The last transcript as the cloud has made it. */
  transcribed?: string
}

export const MOST_MATERIALS = 20
export const LONGEST_SCRIPT = 1000

export const remixDraftDefaults = (): RemixDraft => ({
  mode: 'oral',
  oral: null,
  audio: null,
  materials: [],
  script: '',
  voiceId: '',
  trim: true,
  count: 3,
  aspect: '9:16',
  scriptTab: 'manual',
  brief: '',
})

export const remixDraftOf = (project: CreationProject | null): RemixDraft => {
  const stored: PlainRecord = isRecord(project?.draft.intelligentRemix) ? project.draft.intelligentRemix : {}
  return { ...remixDraftDefaults(), ...stored }
}

/** Without the poster and the URL of a picked file, because the draft is saved at every keystroke. */
export const remixAsset = (asset: LibraryAsset): RemixAsset => {
  const { id, name, kind, duration = 0, width, height, has_audio, expires_at, created_at } = asset
  return { id, name, kind, duration, width, height, has_audio, expires_at, created_at }
}

export const isExpired = ({ expires_at }: Pick<RemixAsset, 'expires_at'>, now = cloudNow()) =>
  hasExpired(expires_at, now)
export const isSilent = ({ has_audio }: Pick<RemixAsset, 'has_audio'>) => has_audio === false

/** The source of the sound in the chosen mode. */
const soundSourceOf = ({ mode, oral, audio }: RemixDraft): RemixAsset | null =>
  mode === 'text' ? null : mode === 'oral' ? oral : audio

/** The first reason why the remix can't be ordered, as the user reads it. */
export function validateRemix(draft: RemixDraft, now = cloudNow()): string | undefined {
  const { mode, script, voiceId, oral, materials } = draft
  const source = soundSourceOf(draft)
  if (mode === 'text') {
    if (script.length > LONGEST_SCRIPT) return '朗读文案最多 1000 字，请缩短后生成'
    if (script.trim() === '') return '请先输入朗读文案'
    if (voiceId === '') return '请选择配音声音'
  } else {
    if (!source) return mode === 'oral' ? '请先添加口播视频' : '请先添加声音来源'
    if (isSilent(source)) return '声音来源没有音轨，请更换文件'
  }
  if (mode !== 'oral' && materials.length === 0) return '请先添加画面素材'
  if (mode === 'oral' && materials.some(({ id }) => id === oral?.id)) return '口播主片已在辅助素材中，请先移除重复素材'
  if ([...materials, ...(source ? [source] : [])].some(asset => isExpired(asset, now)))
    return '有素材已过期，请重新添加'
  return undefined
}

export function remixJobBody(draft: RemixDraft, projectId: string, sourceRevision: number): RemixJobBody {
  const { mode, voiceId, script, materials, count, aspect, trim } = draft
  return {
    project_id: projectId,
    source_revision: sourceRevision,
    mode,
    source_id: mode === 'text' ? null : (soundSourceOf(draft)?.id ?? ''),
    voice_id: mode === 'text' ? voiceId : null,
    text: mode === 'text' ? script.trim() : '',
    material_ids: materials.map(({ id }) => id),
    count,
    aspect,
    trim_pauses: mode === 'oral' && trim,
  }
}

/** Whether the transcript holds corrections of the user, which would be lost with it. */
export const isTranscriptEdited = ({ transcriptText = '', transcribed }: RemixDraft): boolean =>
  transcriptText.trim() !== '' && transcriptText !== transcribed

/**
 * Whether adopting a text would replace a script that the user has written, edited or taken from elsewhere. An unedited one
 * of the same source makes way.
 */
export function replacesOwnScript(draft: RemixDraft, by: 'suggestion' | 'transcript'): boolean {
  const { script, aiSuggestion, adoptedSuggestion, transcriptText, transcribed } = draft
  const known = by === 'suggestion' ? [aiSuggestion, adoptedSuggestion] : [transcriptText, transcribed]
  return script.trim() !== '' && !known.includes(script)
}

/** Whether the form has changed since the shown job was ordered. */
export function hasChangedSince({ submitted, ...draft }: RemixDraft): boolean {
  if (!submitted) return false
  const now = remixJobBody(draft, submitted.project_id, submitted.source_revision)
  return JSON.stringify(now) !== JSON.stringify(submitted)
}
