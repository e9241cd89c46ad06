/*
 * Has the cloud write a prompt from the form's intent and offers it as a candidate that the user
 * may accept. `optimize` takes the request stored in the project's draft or builds a new one, and
 * `write` sends it under its own key. The answer goes both to the screen's state and to the draft,
 * and `acceptCandidate` moves it into the form if the form's fingerprint still matches. While a
 * request stays in the draft, the next `optimize` repeats it instead of making another.
 */
import { isRecord } from '#common/checks.ts'
import { failedAnswer } from '#common/cloud/exchange.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { cleanBridgeError, codeOf, statusOf } from '#common/failure.ts'
import { createSendOnce, type Found } from '#common/send-once.ts'
import type { TextRequestRecord } from '../model/form/director.ts'
import { type PromptIntent, promptIntentOf } from '../model/form/intents.ts'
import { promptFingerprint, promptOptimizationContext } from '../model/form/prompts.ts'
import { answerOf, settling } from '../model/requests/settling.ts'
import type { VideoFormContext } from './form-context.ts'

/** Generates a prompt from what the user wants. It replaces the form's prompt when the user accepts it. */
export function createPromptWriting({ needs, state, scope, hold, readyModel, update }: VideoFormContext) {
  const { cloud, api, workspace, notices, snapshot } = needs

  /** A new request; undefined when the form is incomplete. */
  function intentFor({ id }: CreationProject): PromptIntent | undefined {
    const { form } = state.read()
    const model = readyModel(form, false)
    if (!model) return undefined
    const context = promptOptimizationContext(form, model.capabilities)
    const body = { project_id: id, text: form.intent, model_id: form.modelId, context }
    return { key: needs.uuid(), fingerprint: promptFingerprint(form), body }
  }

  async function find(key: string): Promise<Found<TextRequestRecord>> {
    try {
      return { state: 'found', value: await cloud.textRequest(key) }
    } catch (error) {
      // A 404 means that the cloud doesn't know the key. Other errors don't tell whether the
      // request has arrived, so they must not count as its absence.
      return { state: statusOf(error) === 404 ? 'none' : 'unclear' }
    }
  }

  /** The generated prompt. Fails with a message for the user when there is none. */
  async function write(intent: PromptIntent, isStored: boolean, patch: (fields: CreationProject['draft']) => void) {
    const { key, body } = intent
    const orders = createSendOnce<TextRequestRecord>({
      snapshot,
      newKey: () => key,
      store: {
        read: async () => (isStored ? { key, body: JSON.stringify(body), at: 0 } : null),
        // Resolves after the flush, so that a request reported as stored is also in the saved
        // draft and can be resumed with the same key.
        async write() {
          patch({ promptIntent: intent })
          await workspace.flush()
        },
        remove: async () => {}, // The draft is cleared below, together with the outcome.
      },
      send: () => api.prompt(body, key).then(result => ({ status: 'succeeded', result }), failedAnswer),
      find,
      settling: settling.creationPrompt,
    })
    const outcome = await orders.send('prompt', body)
    // Without this the draft would keep the refused request, and the next `optimize` would send it
    // again instead of building one from the current form.
    if (outcome.state === 'refused') patch({ promptIntent: undefined })
    const { status, result } = answerOf(outcome, '提示词结果待确认')
    if (status === 'failed') {
      patch({ promptIntent: undefined })
      throw new Error('原提示词请求已失败，可以重新优化')
    }
    // The intent stays in the draft here, unlike after a failure: the next `optimize` asks for the
    // same request by its key.
    if (status !== 'succeeded' || !isRecord(result) || typeof result.text !== 'string')
      throw new Error('原提示词请求尚未完成，请稍后核对')
    return result.text
  }

  return {
    async optimize(): Promise<void> {
      const { running, optimizing } = state.read()
      const project = needs.project()
      if (running || optimizing || !project || !snapshot()?.user) return
      const stored = promptIntentOf(project)
      // A stored request goes first even if the form has changed since, and the form isn't
      // validated for it.
      const intent = stored ?? intentFor(project)
      if (!intent) return

      const signal = scope()
      const release = hold()
      // Bound to the project of the start, because `needs.project()` may return another one after
      // a wait.
      const patch = (fields: CreationProject['draft']) => workspace.patchDraft(fields, project.id)
      state.set({ optimizing: true })
      try {
        const candidate = await write(intent, stored !== undefined, patch)
        // The draft still holds the intent at this point, so a later `optimize` can fetch the
        // result.
        if (signal.aborted) return
        // The candidate is kept with its old fingerprint, and `acceptCandidate` refuses it until
        // the form matches that again.
        if (promptFingerprint(state.read().form) !== intent.fingerprint)
          notices.info('需求已经变化，原请求的结果已保留，请重新优化当前需求')
        state.set({ candidate })
        patch({ candidate, candidateFor: intent.fingerprint, promptIntent: undefined })
      } catch (error) {
        if (!signal.aborted && codeOf(error) !== 'AUTH_SESSION_CHANGED')
          notices.error(cleanBridgeError(error, '提示词结果待确认'))
      } finally {
        release()
        if (!signal.aborted) state.set({ optimizing: false })
      }
    },

    /** Replaces the form's prompt by the generated one, if the form hasn't changed since. */
    acceptCandidate(): void {
      const { form, candidate } = state.read()
      const project = needs.project()
      const promptFrom = promptFingerprint(form)
      if (project?.draft.candidateFor === promptFrom) {
        update({ undoPrompt: form.prompt, prompt: candidate, promptFrom })
        state.set({ candidate: '' })
        workspace.patchDraft({ candidate: '' }, project.id)
      } else notices.error('需求或参数已变化，请重新优化，或手动编辑当前提示词')
    },
  }
}
