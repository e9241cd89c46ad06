import { isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import {
  deliveryChoices,
  type EmotionFile,
  emotionFiles,
  type TextRange,
  type VoiceAnnotation,
  type VoiceDelivery,
  type VoiceDesign,
} from '#common/creation/voice.ts'
import { fitsText } from './annotations.ts'
import { codePoints, firstCodePoints, snapToGraphemes } from './text-offsets.ts'

const NATURAL: EmotionFile = '自然.mp3'

/** Whether an emotion has degrees. */
export const emotionHasDegree = (emotion: string) => !['自然.mp3', '平静.wav', '轻声细语.mp3'].includes(emotion)

export const defaultVoiceDesign = (emotion: EmotionFile = NATURAL): VoiceDesign => ({
  schema_version: 1,
  preset_id: 'natural',
  preset_version: 1,
  delivery: { emotion, degree: 'gentle', pace: 'normal', projection: 'normal', note: '', reference_style: false },
  annotations: [],
  text_revision: 0,
  output_loudness: 'standard',
})

/**
 * How something is spoken without what can't be heard: the degree of an emotion that has none, and emotion and note where
 * the voice speaks as in its reference recording.
 */
export function deliveryInEffect<Delivery extends { emotion?: unknown; reference_style?: unknown }>(
  delivery: Delivery,
) {
  const { emotion, degree, note } = defaultVoiceDesign().delivery
  if (delivery.reference_style === true) return { ...delivery, emotion, degree, note }
  return emotionHasDegree(String(delivery.emotion)) ? delivery : { ...delivery, degree }
}

const oneOf = <Choice extends string>(choices: readonly Choice[], value: unknown, otherwise: Choice): Choice =>
  choices.find(choice => choice === value) ?? otherwise

function normalizeDelivery(value: unknown, usual: VoiceDelivery): VoiceDelivery {
  const given = isRecord(value) ? value : {}
  const { degree, pace, projection } = deliveryChoices
  return {
    ...usual,
    ...given,
    emotion: oneOf(emotionFiles, given.emotion, usual.emotion),
    degree: oneOf(degree, given.degree, usual.degree),
    pace: oneOf(pace, given.pace, usual.pace),
    projection: oneOf(projection, given.projection, usual.projection),
    note: typeof given.note === 'string' ? firstCodePoints(given.note, 100) : '',
    reference_style: given.reference_style === true,
  }
}

/** The marks that fit the copy. Unknown fields of later versions are kept. */
function fittingAnnotations(value: unknown, copy: string): VoiceAnnotation[] {
  if (!Array.isArray(value) || value.length === 0) return []
  const letters = codePoints(copy)
  const fits = (mark: unknown): mark is PlainRecord & VoiceAnnotation =>
    isRecord(mark) &&
    isWhole(mark.start, 0, letters.length) &&
    isWhole(mark.end, mark.start, letters.length) &&
    fitsText(mark as VoiceAnnotation, letters)
  return value.filter(fits)
}

/** Normalises a stored voice design for this copy. */
export function normalizeVoiceDesign(design: unknown, copy: string, emotion: string): VoiceDesign {
  const usual = defaultVoiceDesign(oneOf(emotionFiles, emotion, NATURAL))
  if (!isRecord(design) || design.schema_version !== 1) return usual
  return {
    ...usual,
    ...design,
    delivery: normalizeDelivery(design.delivery, usual.delivery),
    annotations: fittingAnnotations(design.annotations, copy),
    text_revision: Number.isSafeInteger(design.text_revision) ? Number(design.text_revision) : 0,
  }
}

/** The design for the dubbing. Presets and pace of earlier versions are reset. */
export const finalVoiceDesign = (design: VoiceDesign): VoiceDesign => ({
  ...design,
  preset_id: 'natural',
  preset_version: 1,
  delivery: { ...design.delivery, pace: 'normal' },
})

const endsSentence = (letter: string | undefined) => letter !== undefined && '。！？.!?\n'.includes(letter)

/** The range that a voice preview speaks: the sentences around the selection, or the first sentence. */
export function previewRange(copy: string, selection?: TextRange): TextRange {
  const letters = codePoints(copy)
  let { start, end } = selection ?? { start: 0, end: 0 }
  if (end > start) {
    while (start > 0 && !endsSentence(letters[start - 1]) && end - start < 180) start--
    while (end < letters.length && !endsSentence(letters[end - 1]) && end - start < 220) end++
  } else {
    const first = letters.slice(0, 220).findIndex(endsSentence)
    start = 0
    end = first < 0 ? Math.min(letters.length, 220) : first + 1
  }
  return snapToGraphemes(copy, start, end)
}

/** The voice design in a request. */
export function requestVoiceDesign(
  design: VoiceDesign,
  copy: string,
  purpose: 'final' | 'preview' = 'final',
  selection?: TextRange,
): VoiceDesign {
  const fitted = normalizeVoiceDesign(design, copy, design.delivery.emotion)
  return { ...fitted, purpose, ...(purpose === 'preview' && { preview_range: previewRange(copy, selection) }) }
}
