import type { PlainRecord } from '#common/checks.ts'
import type { SourceGeneration } from '#common/cloud/answers/texts.ts'
import { gradeValue } from '#common/creation/effects.ts'
import type { GenerationKind } from '#common/creation/jobs.ts'
import type { MediaLink } from '#common/creation/media.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import type { PortraitConfig } from '#common/creation/portrait.ts'
import { defaultPortraitConfig } from '#common/creation/portrait.ts'
import { DEFAULT_SPEECH_PROFILE } from '#common/creation/speech.ts'
import type { CoverSource, PackagingInputSchema, PackagingInputs } from '#common/creation/templates.ts'
import type { EmotionFile, VoiceDesign } from '#common/creation/voice.ts'
import type { CoverSchema } from '../templates/cover-catalog.ts'
import type { CoverContent, CoverImages } from '../templates/cover-requests.ts'
import type { PackagingDrafts } from '../templates/inputs.ts'
import { defaultVoiceDesign } from '../voice/design.ts'
import type { CompanionReference, CopyCreation, CopyCreationResult, CopyIntent } from './copy-records.ts'

export const artifactKinds = ['audio', 'avatar', 'video', 'cover', 'outfit', 'source'] as const
export type ArtifactKind = (typeof artifactKinds)[number]

/** Something that the workflow has made, or the video that it started from. */
export type WorkflowArtifact = {
  id: string
  kind: ArtifactKind
  label: string
  /** A sample of the signed-out preview: it is in no cloud. */
  demo: boolean
  downloadable: boolean
  /** A date and time that `Date` can read. */
  createdAt: string
  duration?: number
  /** Where it can be played for a while; never stored. */
  dataUrl?: string
  /** Unix seconds. */
  expiresAt?: number
  /** What it was ordered with. */
  snapshot: PlainRecord
}

export type Artifacts = Readonly<Partial<Record<ArtifactKind, WorkflowArtifact>>>
export type PendingJobs = Readonly<Partial<Record<GenerationKind, string>>>

export type PhotoEditTarget = 'outfit' | 'background'
export type PhotoEditDraft = {
  mode: 'library' | 'upload' | 'text'
  text: string
  materialId?: string
  systemMaterialId?: string
}

/** A stretch of a video, in seconds, and what is said in it. */
export type TimelineSegment = { start: number; end: number; text: string }

export type PipBinding = { asset_id: string; name: string; segments: readonly number[] }

/** Materials shown over parts of one video; the parts are numbers in its timeline. */
export type PipConfig = {
  sourceId: string
  timelineId: string
  /** Unix seconds. */
  expiresAt: number
  segments: readonly TimelineSegment[]
  bindings: readonly PipBinding[]
}

/** What the user has changed in a finished cover. */
export type CoverDocument = { version: 1; style: number; edits: PlainRecord; photo: PlainRecord }

export type CopyHistoryEntry = { id: string; title: string; content: string; createdAt: string }

/** How a copy came about. Editing it keeps the request behind it, replacing it doesn't. */
export type CopyOrigin = {
  copyTitle?: string
  copyLabel?: string
  copyGeneration?: SourceGeneration
  /** The request that wrote the copy; its revisions are asked for in the same way. */
  copyIntent?: CopyIntent
}

/** Everything that the steps of a digital-human video share. One belongs to each project. */
export type WorkflowState = CopyOrigin & {
  industry: string
  industryStatus: 'idle' | 'loading' | 'done' | 'error'
  copy: string
  /** Absent: yes. */
  copyUseContext?: boolean
  copyHistory: readonly CopyHistoryEntry[]
  copyCreation?: Partial<CopyCreation>
  copyCreationResult?: CopyCreationResult
  companionReference?: CompanionReference
  textProvider: 'deepseek' | 'qwen'
  /** The title for publishing; topics follow from the first "#" on. */
  title: string
  /** Grows whenever the copy, the title or the provider of texts changes. */
  titleRevision: number

  voiceId: string
  voiceSearch: string
  /** Any text: one that isn't known any more is reported, not replaced. */
  speechProfile: string
  emotion: EmotionFile
  speed: number
  voiceDesign?: VoiceDesign
  voicePreview?: WorkflowArtifact
  pendingVoicePreview?: PlainRecord
  voicePreviewFingerprint?: string

  /** A person filmed, or a photo brought to life. */
  avatarMode: 'video' | 'image'
  /** For a photo, the one that no edit has touched. */
  avatarId: string
  avatarPrompt: string
  avatarResolution: '720P' | '1080P'
  trimPauses: boolean
  skipVideoGuide: boolean
  beauty: false
  advancedAvatar?: boolean
  photoEditTarget?: PhotoEditTarget
  photoEditDrafts?: Partial<Record<PhotoEditTarget, PhotoEditDraft>>
  /** The text of an outfit edit in older drafts. */
  outfitText?: string
  /** The edited photo before the last edit. */
  photoEditPrevious?: WorkflowArtifact
  portraitEnabled: boolean
  portraitConfig: PortraitConfig

  effectsMode: 'custom' | 'auto'
  effectsTab: EffectsTab
  /** The account's default settings were taken over. */
  automaticDefaultsApplied: boolean
  packagingTemplate: string
  /** What the chooser shows as chosen, also while no template applies. */
  packagingSelectedTemplate: string
  packagingContentSha256?: string
  packagingInputs: PackagingInputs
  packagingInputSchema?: PackagingInputSchema
  packagingDrafts: PackagingDrafts
  /** The name of a built-in style or of one of the user's own. */
  effectStyle: string
  styleEnabled: boolean
  customStyleId?: string
  customStyleName: string
  customStylePrompt: string
  colorGrade: string
  gradeEnabled: boolean
  /** Captions with effects. */
  bigText: boolean
  pip: boolean
  pipConfig?: PipConfig
  pipTimelineJobId?: string
  pipTimelineSourceId?: string
  bgm: boolean
  bgmId?: string
  bgmTrack: string
  /** Percent. */
  bgmVolume: number
  /** The finished video was made with other settings. */
  videoStale: boolean
  /** Those that it was made with: whoever goes back to them needn't pay for it anew. */
  videoSettings?: string
  effectsError?: string

  coverStyle: number
  coverDefaultsApplied: boolean
  coverRecipe: string
  coverContent: CoverContent
  /** Absent: as long as the user has written no text. */
  coverAutomatic?: boolean
  /** What an automatic cover is written from, if not from the copy. */
  coverBrief?: string
  coverDocument?: CoverDocument
  coverPhotoJobId?: string
  coverImageAssets: CoverImages
  coverSource?: CoverSource
  coverInputSchema?: CoverSchema
  /** Absent: four. */
  coverCandidateCount?: 1 | 4
  /** Null: the user has put the candidates away. */
  coverCandidateRoot?: WorkflowArtifact | null

  projectId?: string
  /** Absent: a digital-human video. */
  creationMode?: CreationMode
  sourceRevision?: number
  /** The project's own sound is off. */
  sourceMuted: boolean
  artifacts: Artifacts
  pendingJobs: PendingJobs
  /** Why the last order of a step has no result, until the next one. Packaging has `effectsError`. */
  orderErrors?: Readonly<Partial<Record<GenerationKind, string>>>
  /** How packaging has left the other videos that were the project's source, by their ids. */
  otherVideos?: Readonly<Record<string, Partial<WorkflowState>>>
}

export const effectsTabs = ['portrait', 'packaging', 'style', 'grade', 'text', 'pip', 'bgm'] as const
export type EffectsTab = (typeof effectsTabs)[number]

export const defaultAvatarPrompt =
  '人物自然地跟随音频说话，表情放松，带轻微微笑，自然眨眼，伴随少量轻微的头部动作；手部在原画面可见时，偶尔做幅度较小的自然手势，不遮挡面部。保持原有姿态和人物形象，动作平稳连贯，镜头固定。'

/** Where a signed-in user's new project begins. */
export const signedInWorkflowState: WorkflowState = {
  industry: '',
  industryStatus: 'idle',
  copy: '',
  copyHistory: [],
  textProvider: 'deepseek',
  title: '',
  titleRevision: 0,
  voiceId: '',
  voiceSearch: '',
  speechProfile: DEFAULT_SPEECH_PROFILE,
  emotion: '自然.mp3',
  speed: 1,
  voiceDesign: defaultVoiceDesign(),
  avatarMode: 'video',
  avatarId: '',
  avatarPrompt: defaultAvatarPrompt,
  avatarResolution: '720P',
  trimPauses: true,
  skipVideoGuide: false,
  beauty: false,
  portraitEnabled: false,
  portraitConfig: defaultPortraitConfig(),
  effectsMode: 'custom',
  effectsTab: 'portrait',
  automaticDefaultsApplied: false,
  packagingTemplate: '',
  packagingSelectedTemplate: '',
  packagingInputs: {},
  packagingDrafts: {},
  effectStyle: 'MG动画',
  styleEnabled: true,
  customStyleName: '',
  customStylePrompt: '',
  colorGrade: gradeValue(11),
  gradeEnabled: true,
  bigText: true,
  pip: false,
  bgm: false,
  bgmTrack: '',
  bgmVolume: 35,
  videoStale: false,
  coverStyle: 10,
  coverDefaultsApplied: false,
  coverRecipe: '',
  coverContent: {},
  coverImageAssets: {},
  sourceMuted: false,
  artifacts: {},
  pendingJobs: {},
}

const sampleCopy =
  '结婚前，先看看他家的厨房。不是为了挑剔，而是想知道未来的日子里，他会不会把共同生活当成两个人的事。真正舒服的关系，不是一个人默默收拾，而是彼此都愿意把家放在心上。'

/** What somebody sees who isn't signed in. */
export const defaultWorkflowState: WorkflowState = {
  ...signedInWorkflowState,
  copy: sampleCopy,
  title: '结婚前先看他家\n#保洁 #婚前观察 #生活习惯 #家务',
  copyHistory: [
    { id: 'local-1', title: '婚前观察：厨房里的细节', content: sampleCopy, createdAt: '2026-09-22 14:20' },
    {
      id: 'local-2',
      title: '周末高效清洁顺序',
      content: '周末清洁别从客厅开始。先收纳，再清厨房，最后处理地面，顺序对了，原本两小时的家务也能轻松很多。',
      createdAt: '2026-09-21 10:05',
    },
  ],
}

/** What the result of each step is in the workflow. */
export const resultKinds = {
  voice: 'audio',
  avatar: 'avatar',
  effects: 'video',
  cover: 'cover',
  outfit: 'outfit',
} as const satisfies Record<GenerationKind, ArtifactKind>

/** Unix seconds as the workflow keeps a time. */
export const timeText = (seconds: number | undefined) => new Date((seconds || 0) * 1000).toISOString()

/** A result made of what the cloud tells about its media. */
export function artifactFromMedia(
  kind: ArtifactKind,
  { asset, url, expires_at: expiresAt }: MediaLink,
  snapshot: WorkflowArtifact['snapshot'],
): WorkflowArtifact {
  return {
    id: asset.id,
    kind,
    label: asset.name,
    demo: false,
    downloadable: true,
    createdAt: timeText(asset.created_at),
    ...(asset.duration !== undefined && { duration: asset.duration }),
    dataUrl: url,
    ...(expiresAt && { expiresAt }),
    snapshot,
  }
}

/** The video that effects, cover and publishing work on. */
export const sourceVideoArtifact = ({ creationMode = 'digital', artifacts }: WorkflowState) =>
  creationMode === 'digital' ? artifacts.avatar : artifacts.source

/** How requests name the workflow's project. */
export const projectRef = ({ projectId, sourceRevision = 0 }: Pick<WorkflowState, 'projectId' | 'sourceRevision'>) =>
  projectId ? { project_id: projectId, source_revision: sourceRevision } : {}
