import type { GenerationJob } from './jobs.ts'
import type { LibraryAsset } from './media.ts'

/** The emotions of the speech service, by the file names of its recordings. */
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

/** The options for delivery. */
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
  /** The user's own instruction. */
  note: string
  /** Imitates the reference recording. */
  reference_style: boolean
}

/** Annotations of a range of text. */
export type SpanMark = 'emphasis' | 'reading' | 'laughing'
/** Annotations at a position between two characters. */
type PointMark = 'pause' | 'breath' | 'quick_breath' | 'laughter' | 'sigh' | 'cough'

/**
 * An annotation in the text. `start` and `end` count code points. It is valid only while the text between them equals
 * `source`.
 */
export type VoiceAnnotation = {
  id: string
  type: SpanMark | PointMark
  start: number
  end: number
  source: string
  /** The order of annotations at the same position. */
  order?: number
  pause_ms?: number
  reading?: string
  reading_mode?: 'pinyin' | 'cmu' | 'replacement'
}

export type TextRange = { start: number; end: number }

/** How a text is spoken. */
export type VoiceDesign = {
  schema_version: 1
  preset_id: string
  preset_version: number
  delivery: VoiceDelivery
  annotations: readonly VoiceAnnotation[]
  /** Increases with every edit of the text. */
  text_revision: number
  output_loudness: 'soft' | 'standard' | 'loud'
  /** Only in requests. */
  purpose?: 'final' | 'preview'
  /** The range of text that a preview speaks. */
  preview_range?: TextRange
}

/** The account's voice settings, synchronised between devices. Version 0: nothing was saved yet. */
export type VoiceDraft = {
  version: number
  text?: string
  voice_id?: string
  speech_profile?: string
  speed?: number
  design?: VoiceDesign
}

/** Saved settings for a voice. */
export type SavedExpression = {
  id: string
  name: string
  design: VoiceDesign
  speed: number
  voice_id: string | null
  version: number
}

/** The pronunciation of a word in all texts. */
export type Pronunciation = {
  id: string
  word: string
  reading: string
  reading_mode: 'pinyin' | 'cmu' | 'replacement'
  speech_profile: string
  version: number
}

/** The state of a request for a new voice. `unknown`: it never arrived. */
export type VoiceOperation = { status: string; id?: string; job_id?: string; asset?: LibraryAsset; message?: string }

/** The name, the spoken text and the language of a saved voice. */
export type VoiceNaming = { name: string; transcript: string; language: string }

export type VoiceDescription = { name: string; prompt: string }

/** The part of a recording that a voice is made from. Times are in seconds of the recording. */
export type PreparedClip = {
  asset_id: string
  transcript: string
  /** As detected by the cloud. */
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
