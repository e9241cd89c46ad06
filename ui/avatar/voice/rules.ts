import { isRecord } from '#common/checks.ts'
import { DEFAULT_SPEECH_PROFILE } from '#common/creation/speech.ts'
import type { VoiceAnnotation, VoiceDesign } from '#common/creation/voice.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { defaultVoiceDesign, deliveryInEffect, finalVoiceDesign } from '#ui/creation/model/voice/design.ts'
import { codePoints } from '#ui/creation/model/voice/text-offsets.ts'
import { editCopy } from '#ui/creation/model/workflow/changes.ts'
import type { WorkflowArtifact, WorkflowState } from '#ui/creation/model/workflow/state.ts'
import type { PreviewPhase } from '#ui/creation/orders/state.ts'
import { MOST_LETTERS, TOO_LONG } from '../script/index.ts'

/** The voice design; older drafts store only the emotion. */
export const currentDesign = ({ voiceDesign, emotion }: WorkflowState): VoiceDesign =>
  finalVoiceDesign(voiceDesign ?? defaultVoiceDesign(emotion))

/** The state after an edit of the copy or its marks. */
export function withScript(state: WorkflowState, copy: string, annotations: readonly VoiceAnnotation[]): WorkflowState {
  const design = state.voiceDesign ?? currentDesign(state)
  return {
    ...editCopy({ ...state, voiceDesign: design }, copy),
    voiceDesign: { ...design, annotations, text_revision: design.text_revision + 1 },
  }
}

/** The changes for a new delivery; the emotion is also a field of its own. */
export const withDesign = (design: VoiceDesign): Partial<WorkflowState> => ({
  voiceDesign: finalVoiceDesign(design),
  emotion: design.delivery.emotion,
})

export function findVoices<Voice extends { name: string }>(voices: readonly Voice[], search: string): readonly Voice[] {
  const wanted = search.trim().toLowerCase()
  return wanted ? voices.filter(({ name }) => name.toLowerCase().includes(wanted)) : voices
}

/** What keeps the copy from being spoken; empty when nothing does. */
export function whatIsLacking({ copy, voiceId }: WorkflowState): string {
  if (copy.trim() === '') return '请先输入配音文案'
  if (codePoints(copy).length > MOST_LETTERS) return TOO_LONG
  return voiceId ? '' : '请先选择声音'
}

/** Whether the settings have changed since this was spoken. */
export function isOutOfDate({ snapshot }: WorkflowArtifact, state: WorkflowState): boolean {
  const spoken = snapshot.voice_design
  if (!isRecord(spoken)) return false
  const { text, reference_id, speech_profile = DEFAULT_SPEECH_PROFILE, speed } = snapshot
  const heard = isRecord(spoken.delivery) && deliveryInEffect(spoken.delivery)
  const { delivery, annotations } = currentDesign(state)
  return !deepEqual(
    [text, reference_id, speech_profile, speed, heard, spoken.annotations],
    [state.copy, state.voiceId, state.speechProfile, state.speed, deliveryInEffect(delivery), annotations],
  )
}

/** The voice and the emotion of a dubbing; the emotion is null when it copied the reference recording. */
export function recipeOf({ snapshot }: WorkflowArtifact, voices: readonly { id: string; name: string }[]) {
  const design = snapshot.voice_design
  const delivery = isRecord(design) && isRecord(design.delivery) ? design.delivery : { emotion: 'natural' }
  return {
    voice: voices.find(({ id }) => id === snapshot.reference_id)?.name ?? '我的声音',
    emotion: delivery.reference_style === true ? null : String(delivery.emotion),
  }
}

/** The button for a short preview of the voice. One with an unknown outcome can be looked up under any settings. */
export function previewButton(phase: PreviewPhase, blocked: boolean) {
  const querying = phase === 'submitting' || phase === 'tracking'
  const isOpen = phase === 'uncertain' || phase === 'unsubmitted'
  const labels: Partial<Record<PreviewPhase, string>> = { uncertain: '查询试听', unsubmitted: '重试本次试听' }
  return {
    label: querying ? '正在生成试听' : (labels[phase] ?? '试听一句'),
    disabled: blocked && !isOpen && !querying,
    busy: querying,
  }
}
