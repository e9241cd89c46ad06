import type { CreationForm } from '#ui/creation/model/form/form.ts'
import { promptFingerprint } from '#ui/creation/model/form/prompts.ts'

type Change = Partial<CreationForm>

/** Whether the prompt was written or confirmed for other wishes and settings than the form has now. */
export const isStalePrompt = (form: CreationForm): boolean =>
  form.prompt !== '' && form.promptFrom !== promptFingerprint(form)

/** The prompt as the user has typed it: it is meant for the form as it stands. */
export const typedPrompt = (form: CreationForm, prompt: string): Change => ({
  prompt,
  promptFrom: promptFingerprint(form),
})

export const confirmedPrompt = (form: CreationForm): Change => ({ promptFrom: promptFingerprint(form) })

export const promptFromIdea = (form: CreationForm): Change => ({
  ...typedPrompt(form, form.intent),
  undoPrompt: form.prompt,
})

/** Brings the earlier prompt back; again, and the later one is there. */
export const undonePrompt = (form: CreationForm): Change => ({
  ...typedPrompt(form, form.undoPrompt),
  undoPrompt: form.prompt,
})
