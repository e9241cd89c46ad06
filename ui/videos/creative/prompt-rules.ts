import type { CreationForm } from '#ui/creation/model/form/form.ts'
import { promptFingerprint } from '#ui/creation/model/form/prompts.ts'

type Change = Partial<CreationForm>

/** Whether the idea or the settings have changed since the prompt was written or confirmed. */
export const isStalePrompt = (form: CreationForm): boolean =>
  form.prompt !== '' && form.promptFrom !== promptFingerprint(form)

/** A typed prompt counts as written for the present form. */
export const typedPrompt = (form: CreationForm, prompt: string): Change => ({
  prompt,
  promptFrom: promptFingerprint(form),
})

export const confirmedPrompt = (form: CreationForm): Change => ({ promptFrom: promptFingerprint(form) })

export const promptFromIdea = (form: CreationForm): Change => ({
  ...typedPrompt(form, form.intent),
  undoPrompt: form.prompt,
})

/** Swaps the prompt with the one before: a second undo is a redo. */
export const undonePrompt = (form: CreationForm): Change => ({
  ...typedPrompt(form, form.undoPrompt),
  undoPrompt: form.prompt,
})
