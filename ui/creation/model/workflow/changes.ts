import { switchPackagingTemplate } from '../templates/inputs.ts'
import { shiftAnnotations } from '../voice/annotations.ts'
import { normalizeSpeechProfile } from '../voice/profiles.ts'
import { applyDefaultsPatch, invalidateEffects } from './effects.ts'
import { invalidate } from './invalidation.ts'
import type { CopyOrigin, WorkflowState } from './state.ts'
import { withTitleRevision } from './title.ts'

/** Adjusts the voice design to a changed copy or emotion. */
function followDesign(previous: WorkflowState, next: WorkflowState): WorkflowState {
  const { voiceDesign: design, copy, emotion } = next
  if (!design || design !== previous.voiceDesign) return next
  const copyChanged = copy !== previous.copy
  if (!copyChanged && emotion === previous.emotion) return next
  return {
    ...next,
    voiceDesign: {
      ...design,
      ...(copyChanged && {
        text_revision: design.text_revision + 1,
        annotations: shiftAnnotations(previous.copy, copy, design.annotations),
      }),
      delivery: emotion === previous.emotion ? design.delivery : { ...design.delivery, emotion },
    },
  }
}

/** Applies a change with all its consequences. Every change of the workflow goes through here. */
export function commitWorkflow(previous: WorkflowState, next: WorkflowState, defaults = false): WorkflowState {
  const { packagingTemplate: template, packagingInputs: inputs } = next
  // Without inputs in the change, those that were entered for this template before are restored.
  const switched = template !== previous.packagingTemplate && inputs === previous.packagingInputs
  const candidate = switched ? { ...next, ...switchPackagingTemplate(previous, template) } : next
  const settled = (defaults ? applyDefaultsPatch : invalidateEffects)(previous, candidate)
  return withTitleRevision(previous, followDesign(previous, settled))
}

/** The user edits the copy. */
export function editCopy(state: WorkflowState, copy: string): WorkflowState {
  if (copy === state.copy) return state
  return { ...invalidate(state, state.voiceDesign ? 'copyEditedWithDesign' : 'copyEdited'), copy }
}

/** Replaces the copy, or only its origin when the text is the same. */
export function replaceCopy(
  state: WorkflowState,
  copy: string,
  origin: CopyOrigin & Pick<WorkflowState, 'copyUseContext'> = {},
): WorkflowState {
  return { ...invalidate(state, copy === state.copy ? 'copyRelabelled' : 'copyReplaced'), copy, ...origin }
}

/** Whether replacing the copy would drop texts, results or jobs. */
export function copyReplacementNeedsConfirm(state: WorkflowState, copy: string): boolean {
  const { artifacts, pendingJobs } = state
  if (copy === state.copy) return false
  return [
    state.copy.trim(),
    state.title,
    state.voicePreview,
    state.pendingVoicePreview,
    ...[artifacts.audio, artifacts.avatar, artifacts.video, artifacts.cover],
    ...[pendingJobs.voice, pendingJobs.avatar, pendingJobs.effects, pendingJobs.cover],
  ].some(Boolean)
}

/** Changes the language or dialect. With a voice design the old dubbing stays until a new one is finished. */
export function changeSpeechProfile(state: WorkflowState, speechProfile: string): WorkflowState {
  if (normalizeSpeechProfile(state.speechProfile) === speechProfile) return state
  return { ...(state.voiceDesign ? state : invalidate(state, 'speechProfileChanged')), speechProfile }
}

/** Drops the results after a step, from which the user starts again. */
export const clearDownstream = (state: WorkflowState, step: string) =>
  invalidate(state, step === 'copy' ? 'clearedFromCopy' : 'clearedFromLaterStep')
