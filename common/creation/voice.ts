import type { GenerationJob } from './jobs.ts'
import type { LibraryAsset } from './media.ts'

/** The emotions that the speech service knows, by the names of its recordings. */
export const emotionFiles = [
  '自然.mp3',
  '伤心.wav',
  '嫌弃.wav',
  '害怕.wav',
  '平静.wav',
  '激动.mp3',
  '生气.wav',
  '说教.mp3',
  '质问.mp3',
  '轻声细语.mp3',
  '高兴.wav',
] as const
export type EmotionFile = (typeof emotionFiles)[number]

/** How the spoken copy is delivered. */
export const deliveryChoices = {
  degree: ['gentle', 'clear', 'strong'],
  pace: ['slow', 'normal', 'fast'],
  projection: ['soft', 'normal', 'firm'],
} as const

export type VoiceDelivery = {
  emotion: EmotionFile
  degree: (typeof deliveryChoices.degree)[number]
  pace: (typeof deliveryChoices.pace)[number]
  projection: (typeof deliveryChoices.projection)[number]
  /** An instruction in the user's own words. */
  note: string
  /** Speaks as the reference recording does. */
  reference_style: boolean
}

/** Marks that cover words. */
export type SpanMark = 'emphasis' | 'reading' | 'laughing'
/** Marks between two characters. */
type PointMark = 'pause' | 'breath' | 'quick_breath' | 'laughter' | 'sigh' | 'cough'

/** A mark in the copy. `start` and `end` count code points; it holds while the copy has exactly `source` between them. */
export type VoiceAnnotation = {
  id: string
  type: SpanMark | PointMark
  start: number
  end: number
  source: string
  /** The order of marks that stand at one place. */
  order?: number
  pause_ms?: number
  reading?: string
  reading_mode?: 'pinyin' | 'cmu' | 'replacement'
}

export type TextRange = { start: number; end: number }

/** How a copy is spoken. */
export type VoiceDesign = {
  schema_version: 1
  preset_id: string
  preset_version: number
  delivery: VoiceDelivery
  annotations: readonly VoiceAnnotation[]
  /** Grows with every edit of the copy. */
  text_revision: number
  output_loudness: 'soft' | 'standard' | 'loud'
  /** In requests only. */
  purpose?: 'final' | 'preview'
  /** The part of the copy that a preview speaks. */
  preview_range?: TextRange
}

/** The account's voice settings as the cloud keeps them for all its devices; version 0: none were ever saved. */
export type VoiceDraft = {
  version: number
  text?: string
  voice_id?: string
  speech_profile?: string
  speed?: number
  design?: VoiceDesign
}

/** How a voice speaks, kept under a name. */
export type SavedExpression = {
  id: string
  name: string
  design: VoiceDesign
  speed: number
  voice_id: string | null
  version: number
}

/** How a word is read in all copies. */
export type Pronunciation = {
  id: string
  word: string
  reading: string
  reading_mode: 'pinyin' | 'cmu' | 'replacement'
  speech_profile: string
  version: number
}

/** What becomes of a request that makes a voice; `unknown`: the cloud never received it. */
export type VoiceOperation = { status: string; id?: string; job_id?: string; asset?: LibraryAsset; message?: string }

/** Name, spoken text and language of a voice that is kept. */
export type VoiceNaming = { name: string; transcript: string; language: string }

export type VoiceDescription = { name: string; prompt: string }

/** The part of a recording that a voice is made of. Times are in seconds of the recording. */
export type PreparedClip = {
  asset_id: string
  transcript: string
  /** As the cloud has heard it. */
  language: string
  start: number
  end: number
  source_duration: number
  warnings?: readonly string[]
}

export type Preparation = {
  job: Pick<GenerationJob, 'id' | 'status'> & Partial<Pick<GenerationJob, 'progress'>>
  reference?: PreparedClip
}
