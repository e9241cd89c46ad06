import { codePointLength, isId, isKey, isNumberWithin, isRecord, type PlainRecord } from '#common/checks.ts'
import { type GenerationJob, hasEnded } from '#common/creation/jobs.ts'
import { isLocalMediaId } from '#common/creation/media.ts'
import type { Preparation, VoiceDescription, VoiceNaming } from '#common/creation/voice.ts'
import { isValidClipRange, voiceCreationTemplates } from '#ui/creation/model/voice/creation.ts'

/** Length limits of the cloud; a description is counted in code points. */
export const limits = { name: 160, transcript: 1000, language: 20, prompt: 500, promptLeast: 8, candidates: 12 }

/**
 * Cuts a name to the limit, without half an emoji at its end: a record with a longer name is rejected when it is
 * restored.
 */
export const cutName = (name: string) => name.slice(0, limits.name).replace(/[\ud800-\udbff]$/, '')

/** A paid request with its idempotency key: stored before it is sent, removed once its outcome is known. */
export type VoiceOrder<Body> = { key: string; body: Body }

/** The stored part of a voice made from a recording. */
type VoiceReferenceIntent = {
  /** The recording, on this machine or in the cloud. */
  source: string
  /** The job that cuts the clip out of the recording. */
  jobId: string
  name: string
  transcript: string
  language: string
  start: number
  end: number
  preparation: Preparation | null
  saveIntent: (VoiceOrder<VoiceNaming> & { jobId: string }) | null
}

/** A voice made from a description, with the job that generates its sample. */
export type Candidate = VoiceDescription & { id: string; job_id: string; transcript?: string; job?: GenerationJob }

/** The stored part of the voices made from a description. */
type VoiceCreationIntent = {
  /** `unknown`: the cloud has never received the order. */
  intent: (VoiceOrder<VoiceDescription> & { unknown?: true }) | null
  candidates: readonly Candidate[]
}

export const recordingKey = (userId: string) => `morvia-reference:v1:${userId}`
export const descriptionKey = (userId: string) => `morvia-voice-creation:v1:${userId}`

/** Whether the preparation has ended, with a clip or without. */
export const isPrepared = ({ job, reference }: Preparation) =>
  hasEnded(job) && (job.status !== 'succeeded' || reference !== undefined)

function parse(text: string | null): PlainRecord | undefined {
  try {
    const value: unknown = JSON.parse(text ?? 'null')
    return isRecord(value) ? value : undefined
  } catch {
    return undefined
  }
}

const isText = (value: unknown, most: number): value is string => typeof value === 'string' && value.length <= most

const isNaming = (value: unknown): value is VoiceNaming =>
  isRecord(value) &&
  isText(value.name, limits.name) &&
  isText(value.transcript, limits.transcript) &&
  isText(value.language, limits.language)

const isRange = (value: unknown): value is { start: number; end: number } =>
  isRecord(value) &&
  isNumberWithin(value.start, 0, Number.MAX_VALUE) &&
  isNumberWithin(value.end, value.start, Number.MAX_VALUE)

export function parseRecording(text: string | null): VoiceReferenceIntent | undefined {
  const record = parse(text)
  if (!record) return undefined
  const { jobId, source } = record
  const naming: unknown = record
  if (!isId(jobId) || !(isId(source) || isLocalMediaId(source)) || !isNaming(naming)) return undefined
  const { name, transcript, language } = naming
  const stored = record.preparation as Preparation | null
  const preparation = stored?.job?.id === jobId ? stored : null
  const { start, end } = [record, preparation?.reference].find(isRange) ?? { start: 0, end: 0 }
  const order = record.saveIntent
  const isOrder = isRecord(order) && isKey(order.key) && order.jobId === jobId && isNaming(order.body)
  const saveIntent = isOrder ? (order as VoiceReferenceIntent['saveIntent']) : null
  return { source, jobId, name, transcript, language, start, end, preparation, saveIntent }
}

function parseOrder(order: unknown): VoiceCreationIntent['intent'] {
  if (!isRecord(order) || !isKey(order.key) || !isRecord(order.body)) return null
  const { name, prompt } = order.body
  if (!isText(name, limits.name) || typeof prompt !== 'string') return null
  if (prompt.trim() === '' || codePointLength(prompt) > limits.prompt) return null
  return { key: order.key, body: { name, prompt }, ...(order.unknown === true && { unknown: true }) }
}

/** Whether a stored candidate can still become a voice: its sample is finished or being made. */
function isCandidate(value: unknown): value is Candidate {
  if (!isRecord(value) || !isId(value.id) || !isId(value.job_id)) return false
  const job = isRecord(value.job) ? (value.job as GenerationJob) : undefined
  return !job || !hasEnded(job) || job.status === 'succeeded'
}

export function parseDescription(text: string | null): VoiceCreationIntent {
  const record = parse(text) ?? {}
  // Earlier versions stored the order alone, without candidates.
  const intent = parseOrder('key' in record ? record : record.intent)
  const candidates: unknown[] = Array.isArray(record.candidates) ? record.candidates : []
  return { intent, candidates: candidates.filter(isCandidate).slice(-limits.candidates) }
}

/** Fine-tuning options; their values are appended to the description. */
export const tunings = [
  { id: 'type', label: '声音类型', values: ['女性', '男性', '中性声音'] },
  { id: 'age', label: '年龄感', values: ['青年', '成熟', '中年'] },
  { id: 'pitch', label: '音调感', values: ['偏低', '适中', '偏高'] },
  { id: 'texture', label: '音色特点', values: ['清澈', '温暖', '磁性', '稍有沙哑'] },
] as const
type TuningId = (typeof tunings)[number]['id']

/** The state of the add-voice dialog. */
export type CreationState = VoiceReferenceIntent &
  VoiceCreationIntent & {
    /** False until the records of an earlier opening have been read. */
    restored: boolean
    mode: 'recording' | 'description'
    /** Whether the cloud offers voices from a description. */
    describes: boolean
    /** The running operation; there is only one at a time. */
    doing: 'choose' | 'prepare' | 'save' | 'create' | null
    /** The clip is being cut out of the recording. */
    preparing: boolean
    message: string
    /** The name that the chosen recording suggests. */
    fileName: string
    /** Why there is no clip. It may be found out while the user is describing a voice, so it leaves `message` alone. */
    clipTrouble: string
    transcriptOpen: boolean
    template: string
    prompt: string
    /** In the order in which they were first set, which is their order in the request. */
    tuning: Readonly<Partial<Record<TuningId, string>>>
  }

export const initialCreationState: CreationState = {
  restored: false,
  mode: 'recording',
  describes: false,
  doing: null,
  preparing: false,
  message: '',
  fileName: '',
  clipTrouble: '',
  name: '',
  source: '',
  jobId: '',
  preparation: null,
  transcript: '',
  transcriptOpen: false,
  language: 'zh',
  start: 0,
  end: 0,
  saveIntent: null,
  template: '',
  prompt: '',
  tuning: {},
  intent: null,
  candidates: [],
}

/** A clip in preparation isn't waited for: the cloud may never finish it. */
export const isBusy = ({ doing, restored }: CreationState) => doing !== null || !restored

/** The inputs of a pending order can't be changed. */
export const isRecordingLocked = (state: CreationState) => isBusy(state) || state.saveIntent !== null
export const isDescriptionLocked = (state: CreationState) => isBusy(state) || state.intent !== null

/** Whether there is a description that wasn't ordered, which the next opening doesn't restore. */
export function isUnsaved({ prompt, intent, candidates }: CreationState): boolean {
  const known = [...voiceCreationTemplates, ...candidates, ...(intent ? [intent.body] : [])]
  return !known.some(each => each.prompt.startsWith(prompt))
}

/** What is missing before the voice can be saved; empty when nothing is. */
export function missingInRecording({ saveIntent, source, preparation, name, transcript }: CreationState): string {
  if (saveIntent) return ''
  if (!preparation?.reference) return source ? '请先整理参考音频' : '请先选择参考音频'
  if (!name.trim()) return '请先填写声音名称'
  return transcript.trim() ? '' : '请先填写参考原稿'
}
export const canSaveRecording = (state: CreationState) =>
  !isBusy(state) && !state.preparing && missingInRecording(state) === ''

export function canUseRange(state: CreationState): boolean {
  const clip = state.preparation?.reference
  return !isRecordingLocked(state) && !!clip && isValidClipRange(state.start, state.end, clip.source_duration)
}

export const canCreate = (state: CreationState) =>
  !isBusy(state) && (state.intent !== null || codePointLength(state.prompt) >= limits.promptLeast)

export function createLabel({ doing, intent, candidates }: CreationState): string {
  if (doing === 'create') return '正在创建'
  if (intent) return intent.unknown ? '重试本次创建' : '查询创建结果'
  return candidates.length ? '再试一种' : '创建试听'
}

const templateName = ({ template }: CreationState) => voiceCreationTemplates.find(({ id }) => id === template)?.name

const NEW_VOICE = '新声音'
/** The default name. */
export const usualName = (state: CreationState) => templateName(state) ?? NEW_VOICE

/** The name if the user has typed it: the field may also hold that of a template, a file or another voice. */
export function typedName({ name, fileName, candidates }: CreationState): string {
  const typed = name.trim()
  const suggested = [...voiceCreationTemplates, ...candidates].map(each => each.name)
  return [NEW_VOICE, fileName, ...suggested].includes(typed) ? '' : typed
}

/** The fields of an order for the description as it stands. */
export const describedVoice = (state: CreationState) => ({
  name: cutName(state.name.trim() || usualName(state)),
  prompt: [state.prompt, ...Object.values(state.tuning).flatMap(word => (word ? ` ${word}。` : []))].join(''),
})
