import { cleanBridgeError } from '#common/failure.ts'
import { replaceCopy } from '#ui/creation/model/workflow/changes.ts'
import { historyWith } from '#ui/creation/model/workflow/copy-history.ts'
import type {
  CompanionReference,
  CopyCreation,
  CopyCreationMode,
  CopyCreationResult,
} from '#ui/creation/model/workflow/copy-records.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  copyIntentForText,
  KEPT_IN_HISTORY,
  keepInHistory,
  keepInProject,
  moveHistory,
  PROJECT_LEFT,
  type TextAnswer,
  type TextGenerationRequest,
  type TextWork,
} from '../requests/index.ts'
import { buildCopyCreationRequest, buildReferenceRequest, copyCreationDefaults, remakeOf } from './requests.ts'

type WritingNeeds = TextWork & {
  /** The mode that the page shows now; undefined on the chooser and after unmount. */
  shownMode(): string | undefined
  /** An empty text clears the error. */
  showError(sentence: string): void
  open(route: '/copy' | '/voice'): Promise<void>
}

const labels = { hooks: '钩子创作', idea: 'AI 加工' }

export const formOf = ({ copyCreation }: WorkflowState): CopyCreation => ({ ...copyCreationDefaults, ...copyCreation })

/** The project's own history once another result takes the place of the last one: with that, if it was never shown. */
function historyAfter(state: WorkflowState, { id }: Pick<TextAnswer, 'id'>) {
  const { copyCreationResult: last, copyHistory } = state
  return last && !last.accepted && last.id !== id ? historyWith(state, last) : copyHistory
}

/** The operations of the copy creation page. */
export function createWriting(needs: WritingNeeds) {
  const { workflow, write, shownMode, showError, open } = needs
  const { read, update } = workflow

  /** Runs `work` unless another text is being written; it gets the token of the present copy. */
  async function alone(otherwise: string, work: (baseline: string) => Promise<void>) {
    const release = workflow.acquireTextTask()
    if (!release) return
    showError('')
    try {
      await work(workflow.captureCopyDraft())
    } catch (error) {
      const sentence = cleanBridgeError(error, otherwise)
      // The page was unmounted with its project.
      if (sentence === PROJECT_LEFT) toast.info(sentence)
      else showError(sentence)
    } finally {
      release()
      void moveHistory(needs)
    }
  }

  /**
   * Makes a text the copy. One without a request of its own counts as an idea, which a revision without notes
   * elaborates.
   */
  function accept(copy: Pick<CopyCreationResult, 'text' | 'useContext' | 'intent'>, label: string, baseline?: string) {
    const { text, useContext = true } = copy
    const copyIntent = copy.intent ?? copyIntentForText(buildCopyCreationRequest('idea', text, '', useContext))
    const origin = { copyUseContext: useContext, copyIntent, copyLabel: label }
    return workflow.requestCopyReplacement(text, state => replaceCopy(state, text, origin), baseline)
  }

  async function goOnWith({ id }: CopyCreationResult) {
    const result = read().copyCreationResult
    if (result && result.id === id) update({ copyCreationResult: { ...result, accepted: true } })
    await open('/copy')
  }

  const failed = (error: unknown) => showError(cleanBridgeError(error, '文案生成失败，请重试'))

  return {
    edit: (change: Partial<CopyCreation>) => update({ copyCreation: { ...formOf(read()), ...change } }),

    /** `stored` is the body of a pending request, which is then looked up. */
    generate: (mode: CopyCreationMode, stored?: TextGenerationRequest) =>
      alone('文案生成失败，请重试', async baseline => {
        const { topic, idea, hook, useContext } = formOf(read())
        const body = stored ?? buildCopyCreationRequest(mode, mode === 'hooks' ? topic : idea, hook, useContext)
        const resultOf = ({ id, text }: TextAnswer): CopyCreationResult => ({
          mode,
          id,
          text,
          accepted: false,
          useContext: body.use_my_context !== false,
          intent: copyIntentForText(body),
        })
        const keep = (answer: TextAnswer) =>
          keepInProject(needs, { copyCreationResult: resultOf(answer), copyHistory: historyAfter(read(), answer) })
        const answer = await write('/v1/text/generate', body, body.kind, { keep })
        if (!answer) return
        const result = resultOf(answer)
        if (shownMode() === mode && (await accept(result, labels[mode], baseline))) await goOnWith(result)
        else toast.success('文案已生成，可返回创作页查看结果')
      }),

    async giveUp() {
      if (await needs.giveUp()) showError('')
    },

    async viewCopy() {
      const { copyCreationResult: result, copy } = read()
      if (!result) return
      try {
        const isCurrent = result.accepted && copy === result.text
        if (isCurrent || (await accept(result, labels[result.mode]))) await goOnWith(result)
      } catch (error) {
        failed(error)
      }
    },

    async dubDirectly() {
      const { idea, useContext } = formOf(read())
      try {
        if (await accept({ text: idea, useContext }, '我有想法')) await open('/voice')
      } catch (error) {
        failed(error)
      }
    },

    async writeFromReference(reference: CompanionReference) {
      if (!needs.userId) return
      await alone('创作未完成，请查询原请求', async baseline => {
        const body = buildReferenceRequest(reference)
        // The text is kept in the history until it has become the copy.
        const keep = (answer: TextAnswer) => keepInHistory(needs, answer)
        const answer = await write('/v1/text/generate', body, body.kind, { keep })
        if (!answer) return
        const { id, text } = answer
        const origin = {
          copyTitle: reference.title,
          copyLabel: remakeOf(reference).label,
          copyUseContext: true,
          copyIntent: copyIntentForText(body),
        }
        const apply = (state: WorkflowState): WorkflowState => ({
          ...replaceCopy(state, text, origin),
          copyCreationResult: { id, text, mode: 'idea', accepted: true, useContext: true },
          copyHistory: historyAfter(state, { id }).filter(entry => entry.id !== id),
        })
        if (await workflow.requestCopyReplacement(text, apply, baseline)) await open('/copy')
        else toast.info(KEPT_IN_HISTORY)
      })
    },
  }
}

export type Writing = ReturnType<typeof createWriting>
