import type { VoiceDraft } from '#common/creation/voice.ts'
import type { WorkflowState } from '../workflow/state.ts'
import { defaultVoiceDesign, finalVoiceDesign, normalizeVoiceDesign, requestVoiceDesign } from './design.ts'

/** What the account's devices share of the workflow. */
export type VoiceDraftContent = Required<Omit<VoiceDraft, 'version'>>

export function voiceDraftContent(state: WorkflowState): VoiceDraftContent {
  const { copy, voiceId, speechProfile, speed, emotion, voiceDesign = defaultVoiceDesign(emotion) } = state
  const design = requestVoiceDesign(finalVoiceDesign(voiceDesign), copy)
  return { text: copy, voice_id: voiceId, speech_profile: speechProfile, speed, design }
}

/** The same for the same content, on every device. */
export const voiceDraftFingerprint = ({ text, voice_id, speech_profile, speed, design }: VoiceDraftContent) =>
  JSON.stringify([text, voice_id, speech_profile, speed, design])

/** What the cloud's draft changes in the workflow; nothing when it has no text. */
export function workflowFromVoiceDraft(draft: VoiceDraft): Partial<WorkflowState> | undefined {
  const { text: copy, voice_id: voiceId = '', speech_profile: speechProfile = 'zh-CN', speed = 1, design } = draft
  if (copy === undefined) return undefined
  const voiceDesign = finalVoiceDesign(normalizeVoiceDesign(design, copy, design?.delivery?.emotion ?? '自然.mp3'))
  return { copy, voiceId, speechProfile, speed, emotion: voiceDesign.delivery.emotion, voiceDesign }
}
