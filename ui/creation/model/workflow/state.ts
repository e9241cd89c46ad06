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

/** What is made of a source video. */
export const furtherResults = ['video', 'cover'] as const satisfies readonly ArtifactKind[]

/** A result of the workflow, or its source video. */
export type WorkflowArtifact = {
  id: string
  kind: ArtifactKind
  label: string
  /** A sample of the signed-out preview, which isn't in the cloud. */
  demo: boolean
  downloadable: boolean
  /** A date and time that `Date` can read. */
  createdAt: string
  duration?: number
  /** A temporary URL; never stored. */
  dataUrl?: string
  /** Unix seconds. */
  expiresAt?: number
  /** The request that it was ordered with. */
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

/** A segment of a video with its spoken text; in seconds. */
export type TimelineSegment = { start: number; end: number; text: string }

export type PipBinding = { asset_id: string; name: string; segments: readonly number[] }

/** Picture-in-picture of one video: materials bound to segments, by their numbers in the timeline. */
export type PipConfig = {
  sourceId: string
  timelineId: string
  /** Unix seconds. */
  expiresAt: number
  segments: readonly TimelineSegment[]
  bindings: readonly PipBinding[]
}

/** `defaults` is a list, in which JSON keeps absent values. */
export type LaidDefaults = {
  before: Partial<WorkflowState>
  defaults: readonly (readonly [name: string, value: unknown])[]
}

/** The user's edits of a finished cover. */
export type CoverDocument = { version: 1; style: number; edits: PlainRecord; photo: PlainRecord }

export type CopyHistoryEntry = { id: string; title: string; content: string; createdAt: string }

/** The origin of a copy. Editing the copy keeps `copyIntent`, replacing it doesn't. */
export type CopyOrigin = {
  copyTitle?: string
  copyLabel?: string
  copyGeneration?: SourceGeneration
  /** The request that generated the copy; revisions repeat it. */
  copyIntent?: CopyIntent
}

/** The state that all steps of a video share. Every project has its own. */
export type WorkflowState = CopyOrigin & {
  industry: string
  industryStatus: 'idle' | 'loading' | 'done' | 'error'
  copy: string
  /** Absent means true. */
  copyUseContext?: boolean
  copyHistory: readonly CopyHistoryEntry[]
  copyCreation?: Partial<CopyCreation>
  copyCreationResult?: CopyCreationResult
  companionReference?: CompanionReference
  textProvider: 'deepseek' | 'qwen'
  /** The title for publishing; topics follow from the first "#" on. */
  title: string
  /** Revision counter of copy, title and text provider. */
  titleRevision: number

  voiceId: string
  voiceSearch: string
  /** May be an unknown id: the user gets an error then, and it isn't replaced silently. */
  speechProfile: string
  emotion: EmotionFile
  speed: number
  voiceDesign?: VoiceDesign
  voicePreview?: WorkflowArtifact
  pendingVoicePreview?: PlainRecord
  voicePreviewFingerprint?: string

  /** `video`: a filmed person. `image`: an animated photo. */
  avatarMode: 'video' | 'image'
  /** For a photo, the id of the original without edits. */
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
  /** The account's default settings were applied. */
  automaticDefaultsApplied: boolean
  /** What "全自动" has replaced since the last "自定义", and the defaults in its place. */
  laidDefaults?: LaidDefaults
  /** The applied defaults switch the sound off. Absent in older drafts, which have this in `sourceMuted`. */
  defaultsMuted?: boolean
  packagingTemplate: string
  /** The selection in the template chooser, which stays while no template is applied. */
  packagingSelectedTemplate: string
  packagingContentSha256?: string
  packagingInputs: PackagingInputs
  packagingInputSchema?: PackagingInputSchema
  packagingDrafts: PackagingDrafts
  /** The name of a built-in or custom style. */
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
  /** Switching picture-in-picture on has switched the style off, and no material is bound yet (`withoutPip`). */
  pipReplacesStyle?: boolean
  /** Switching the style on has switched picture-in-picture off: it comes back without the style. */
  styleReplacesPip?: boolean
  pipConfig?: PipConfig
  pipTimelineJobId?: string
  pipTimelineSourceId?: string
  bgm: boolean
  bgmId?: string
  bgmTrack: string
  /** Percent. */
  bgmVolume: number
  /** The finished video was made with other settings than the current ones. */
  videoStale: boolean
  /** The fingerprint of the settings that it was made with: it is up to date again when they are restored. */
  videoSettings?: string
  effectsError?: string

  coverStyle: number
  coverDefaultsApplied: boolean
  coverRecipe: string
  coverContent: CoverContent
  /** Absent: true until the user has written a text (`isCoverAutomatic`). */
  coverAutomatic?: boolean
  /** The text for an automatic cover, if not the copy. */
  coverBrief?: string
  /** The description that the cover's texts were about, once these are to be written anew. */
  coverTextsFor?: string
  coverDocument?: CoverDocument
  coverPhotoJobId?: string
  coverImageAssets: CoverImages
  coverSource?: CoverSource
  coverInputSchema?: CoverSchema
  /** Absent means four. */
  coverCandidateCount?: 1 | 4

  projectId?: string
  /** Absent means `digital`. */
  creationMode?: CreationMode
  sourceRevision?: number
  /** The project has switched its source's own sound off. Whether a film is silent: `isSilent`. */
  sourceMuted: boolean
  artifacts: Artifacts
  pendingJobs: PendingJobs
  /**
   * The jobs of digital humans that the workflow has stopped waiting for. Their results come at the user's press only
   * (`withFollowedSource`).
   */
  leftAvatars?: readonly string[]
  /** The error of a step's last order, until the next one. That of the effects is `effectsError`. */
  orderErrors?: Readonly<Partial<Record<GenerationKind, string>>>
  /**
   * What was neither made of the present source here nor found yet: it may come from another computer
   * (`createOutputRecovery`). Absent in older drafts.
   */
  unsought?: readonly (typeof furtherResults)[number][]
  /**
   * The stored packaging of earlier source videos, by their ids (`exchangePackaging`), of videos whose own sound was
   * switched since (`switchSound`). In a heartfelt project title and cover settings by their texts (`withHeartfeltCopy`),
   * and covers by their videos (`withOtherCover`).
   */
  otherVideos?: Readonly<Record<string, Partial<WorkflowState>>>
}

export const effectsTabs = ['portrait', 'packaging', 'style', 'grade', 'text', 'pip', 'bgm'] as const
export type EffectsTab = (typeof effectsTabs)[number]

export const defaultAvatarPrompt =
  '人物自然地跟随音频说话，表情放松，带轻微微笑，自然眨眼，伴随少量轻微的头部动作；手部在原画面可见时，偶尔做幅度较小的自然手势，不遮挡面部。保持原有姿态和人物形象，动作平稳连贯，镜头固定。'

/** The initial state of a new project. */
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

/** The sample state of the signed-out preview. */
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

/** The artifact kind of each step's result. */
export const resultKinds = {
  voice: 'audio',
  avatar: 'avatar',
  effects: 'video',
  cover: 'cover',
  outfit: 'outfit',
} as const satisfies Record<GenerationKind, ArtifactKind>

/** Converts Unix seconds to the workflow's time format. */
export const timeText = (seconds: number | undefined) => new Date((seconds || 0) * 1000).toISOString()

/** Creates a result from the cloud's media link. */
export function artifactFromMedia(
  kind: ArtifactKind,
  { asset, url, expires_at: expiresAt }: Omit<MediaLink, 'url'> & { url?: string },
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

/** The fields of a request for the workflow's project. */
export const projectRef = ({ projectId, sourceRevision = 0 }: Pick<WorkflowState, 'projectId' | 'sourceRevision'>) =>
  projectId ? { project_id: projectId, source_revision: sourceRevision } : {}
