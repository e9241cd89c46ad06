import type { MediaAsset } from '#common/creation/media.ts'
import type { CreationModel, MaterialRole } from '#common/creation/models.ts'

/** A reference picture. Facts that aren't known yet are absent. */
export type Material = Pick<MediaAsset, 'id' | 'name' | 'expires_at'> & {
  role: MaterialRole
  url?: string
  width?: number
  height?: number
  /** Bytes. */
  size?: number
  format?: string
  /** Of a person whose picture was authorised. */
  portrait_id?: string
  portrait_status?: string
}

/** The reference video of a replica. Codecs and frame rate are unknown until it is uploaded. */
export type ReferenceVideo = Pick<MediaAsset, 'id' | 'name' | 'duration' | 'expires_at'> & {
  kind?: string
  url?: string
  /** The URL of its first picture. */
  poster?: string
  width?: number
  height?: number
  size?: number
  /** Container formats, separated by commas. */
  format?: string
  extension?: string
  fps?: number
  video_codec?: string
  audio_codec?: string
  has_audio?: boolean
}

type Sound = Pick<MediaAsset, 'id' | 'duration' | 'expires_at'>

/** Times in seconds from the beginning of the video. */
export type DirectorShot = {
  start: number
  end: number
  visual: string
  dialogue: string
  voice: 'silent' | 'on_camera' | 'voiceover'
  asset_ids: readonly string[]
}

/** The script of a product or store video. */
export type DirectorScript = {
  theme: string
  perspective: string
  music: string
  /** Open questions to the user. */
  questions: readonly string[]
  shots: readonly DirectorShot[]
}

/** The script that the user has confirmed, with the request and the `directorFingerprint` that it was planned for. */
export type ConfirmedDirector = { requestKey: string; source: string; confirmed: true; script: DirectorScript }

/** What a product or store video is about, and who appears in it. */
export type CommerceBrief = {
  useMyContext: boolean
  description: string
  speechEnabled: boolean
  speechText: string
  /** The person comes from a picture, or from a description in words. */
  avatarMode: 'image' | 'custom'
  ethnicity: string
  gender: string
  age: string
  avatarDescription: string
  /** The id of a preset person. */
  presetId: string
  businessName?: string
  address?: string
  offer?: string
  creativeType?: string
  directorEnabled?: boolean
  director?: ConfirmedDirector | null
}

export type FormShot = { id: string; prompt: string; duration: number }

/** What the user fills in for a video of the creation modes. */
export type CreationForm = {
  commerce: CommerceBrief
  modelId: string
  /** The user's own description, from which a prompt can be generated. */
  intent: string
  prompt: string
  /** The `promptFingerprint` that the prompt was written for. */
  promptFrom: string
  undoPrompt: string
  style: string
  camera: string
  audioDescription: string
  resolution: string
  /** Seconds. */
  duration: number
  ratio: string
  audio: boolean
  seed: string
  /** Prompts refer to them by position, from 1. */
  refs: readonly Material[]
  video: ReferenceVideo | null
  storyboard: 'single' | 'smart' | 'custom'
  shots: readonly FormShot[]
  /** `base`: the reference video itself is edited. `feature`: only its motion and camera are copied. */
  videoPurpose: 'base' | 'feature'
  providerAudio: 'native' | 'original' | 'off'
  voiceMode: 'original' | 'template' | 'upload' | 'mute'
  /** The user's own sound. */
  audioAsset: (Sound & { name: string; url?: string }) | null
  /** The last voice-over that was made, with the voice and the text that it was made from. */
  voiceOver: (Sound & { voiceId: string; speechText: string }) | null
  voiceId: string
  speechText: string
  preserveAmbient: boolean
  ambientVolume: number
  voiceVolume: number
  /** The id of a preset person of the video platform. */
  platformPortraitId?: string
  motionPromptInitialized?: boolean
  omniPromptInitialized?: boolean
}

export const commerceBriefDefaults = (): CommerceBrief => ({
  useMyContext: true,
  description: '',
  speechEnabled: false,
  speechText: '',
  avatarMode: 'image',
  ethnicity: '',
  gender: '随机',
  age: '',
  avatarDescription: '',
  presetId: '',
})

export const creationFormDefaults = (model?: CreationModel): CreationForm => ({
  commerce: commerceBriefDefaults(),
  modelId: model?.id ?? '',
  intent: '',
  prompt: '',
  promptFrom: '',
  undoPrompt: '',
  style: '遵循需求',
  camera: 'AI 选择',
  audioDescription: '',
  resolution: model?.defaults?.resolution ?? model?.capabilities?.resolutions[0] ?? '720P',
  duration: model?.defaults?.duration ?? 10,
  ratio: model?.defaults?.ratio ?? '9:16',
  audio: model?.capabilities?.audio !== 'off',
  seed: '',
  refs: [],
  video: null,
  storyboard: 'single',
  shots: [{ id: 'shot-1', prompt: '', duration: 10 }],
  videoPurpose: 'base',
  providerAudio: 'native',
  voiceMode: 'original',
  audioAsset: null,
  voiceOver: null,
  voiceId: '',
  speechText: '',
  preserveAmbient: true,
  ambientVolume: 0.2,
  voiceVolume: 1,
})
