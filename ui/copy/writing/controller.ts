import { cleanBridgeError } from '#common/failure.ts'
import { replaceCopy } from '#ui/creation/model/workflow/changes.ts'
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
  PROJECT_LEFT,
  type TextAnswer,
  type TextGenerationRequest,
  type TextWork,
} from '../requests/index.ts'
import {
  buildCopyCreationRequest,
  buildReferenceRequest,
  copyCreationDefaults,
  isReferenceRequest,
  remakeOf,
} from './requests.ts'

type WritingNeeds = TextWork & {
  /** The mode that the page shows now; nothing on the chooser and once the page is gone. */
  shownMode(): string | undefined
  /** Empty clears the line. */
  showError(sentence: string): void
  open(route: '/copy' | '/voice'): Promise<void>
}

const labels = { hooks: '钩子创作', idea: 'AI 加工' }

export const formOf = ({ copyCreation }: WorkflowState): CopyCreation => ({ ...copyCreationDefaults, ...copyCreation })

/** What the buttons of the copy creation page do. */
export function createWriting(needs: WritingNeeds) {
  const { workflow, write, shownMode, showError, open } = needs
  const { read, update } = workflow

  /** Runs `work` with the token of the copy as it is now, unless another text is being written. */
  async function alone(otherwise: string, work: (baseline: string) => Promise<void>) {
    const release = workflow.acquireTextTask()
    if (!release) return
    showError('')
    try {
      await work(workflow.captureCopyDraft())
    } catch (error) {
      const sentence = cleanBridgeError(error, otherwise)
      // The page has gone with its project.
      if (sentence === PROJECT_LEFT) toast.info(sentence)
      else showError(sentence)
    } finally {
      release()
    }
  }

  /** A text that nobody has written from anything counts as an idea: a revision without notes works it up. */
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

  /** Fetches what a reference that has been edited since has had written. Answers whether there was such a request. */
  async function fetchStranded(body: TextGenerationRequest): Promise<boolean> {
    const earlier = await needs.openRequest()
    if (!earlier || !isReferenceRequest(earlier) || JSON.stringify(earlier.body) === JSON.stringify(body)) return false
    const keep = (answer: TextAnswer) => keepInHistory(needs, answer)
    await write('/v1/text/generate', earlier.body, String(earlier.body.kind), { keep })
    toast.info(KEPT_IN_HISTORY)
    return true
  }

  return {
    edit: (change: Partial<CopyCreation>) => update({ copyCreation: { ...formOf(read()), ...change } }),

    /** With `stored`, the body of a request that was left open, that one is looked up. */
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
        const keep = (answer: TextAnswer) => keepInProject(needs, { copyCreationResult: resultOf(answer) })
        const result = resultOf(await write('/v1/text/generate', body, body.kind, { keep }))
        if (shownMode() === mode && (await accept(result, labels[mode], baseline))) await goOnWith(result)
        else toast.success('文案已生成，可返回创作页查看结果')
      }),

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
        if (await fetchStranded(body)) return
        // Until it is the copy, the history is the only place where this text can wait.
        const keep = (answer: TextAnswer) => keepInHistory(needs, answer)
        const { id, text } = await write('/v1/text/generate', body, body.kind, { keep })
        const origin = {
          copyTitle: reference.title,
          copyLabel: remakeOf(reference).label,
          copyUseContext: true,
          copyIntent: copyIntentForText(body),
        }
        const apply = (state: WorkflowState): WorkflowState => ({
          ...replaceCopy(state, text, origin),
          copyCreationResult: { id, text, mode: 'idea', accepted: true, useContext: true },
          copyHistory: state.copyHistory.filter(entry => entry.id !== id),
        })
        if (await workflow.requestCopyReplacement(text, apply, baseline)) await open('/copy')
        else toast.info(KEPT_IN_HISTORY)
      })
    },
  }
}

export type Writing = ReturnType<typeof createWriting>
