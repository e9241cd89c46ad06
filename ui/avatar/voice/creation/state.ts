import { codePointLength } from '#common/checks.ts'
import { isValidClipRange, voiceCreationTemplates } from '#ui/creation/model/voice/creation.ts'
import { cutName, limits, type VoiceCreationIntent, type VoiceReferenceIntent } from './records.ts'

/** What can be set finer than the description says; the values are words that join it. */
export const tunings = [
  { id: 'type', label: '声音类型', values: ['女性', '男性', '中性声音'] },
  { id: 'age', label: '年龄感', values: ['青年', '成熟', '中年'] },
  { id: 'pitch', label: '音调感', values: ['偏低', '适中', '偏高'] },
  { id: 'texture', label: '音色特点', values: ['清澈', '温暖', '磁性', '稍有沙哑'] },
] as const
export type TuningId = (typeof tunings)[number]['id']

/** Everything that the add-voice dialog shows. */
export type CreationState = VoiceReferenceIntent &
  VoiceCreationIntent & {
    /** False until what an earlier opening has left is known. */
    restored: boolean
    mode: 'recording' | 'description'
    /** Voices can be made of a description. */
    describes: boolean
    /** What the user has set going; one thing at a time. */
    doing: 'choose' | 'prepare' | 'save' | 'create' | null
    /** The clip is being cut out of the recording. */
    preparing: boolean
    message: string
    transcriptOpen: boolean
    template: string
    prompt: string
    /** In the order in which they were first set. */
    tuning: Readonly<Partial<Record<TuningId, string>>>
  }

export const initialCreationState: CreationState = {
  restored: false,
  mode: 'recording',
  describes: false,
  doing: null,
  preparing: false,
  message: '',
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

export const isBusy = ({ doing, preparing, restored }: CreationState) => doing !== null || preparing || !restored

/** An order that is on its way keeps what it was made of. */
export const isRecordingLocked = (state: CreationState) => isBusy(state) || state.saveIntent !== null
export const isDescriptionLocked = (state: CreationState) => isBusy(state) || state.intent !== null

/** What the user still has to do before the voice can be saved; empty when there is nothing. */
export function missingInRecording({ saveIntent, source, preparation, name, transcript }: CreationState): string {
  if (saveIntent) return ''
  if (!preparation?.reference) return source ? '请先整理参考音频' : '请先选择参考音频'
  if (!name.trim()) return '请先填写声音名称'
  return transcript.trim() ? '' : '请先填写参考原稿'
}
export const canSaveRecording = (state: CreationState) => !isBusy(state) && missingInRecording(state) === ''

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

/** The name that a voice has until the user gives it one. */
export const usualName = (state: CreationState) => templateName(state) ?? '新声音'

/** What is ordered with the description as it stands. */
export const describedVoice = (state: CreationState) => ({
  name: cutName(state.name.trim() || usualName(state)),
  prompt: [state.prompt, ...Object.values(state.tuning).flatMap(word => (word ? ` ${word}。` : []))].join(''),
})
