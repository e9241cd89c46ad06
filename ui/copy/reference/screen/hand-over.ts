/*
 * Makes a text the project's copy and opens the page where the user confirms it. A plain text,
 * such as a transcript or a card's original, goes through `enterCopyConfirmation`, a generated one
 * through `confirmGeneratedCopy`. Both ask `requestCopyReplacement` first and share the flag
 * `handingOver`, so that a second hand-over can't start while one is running. Only the generated
 * copy is taken back if the page fails to open, and its dialog then stays for another try.
 */
import type { LibraryItem } from '#common/cloud/answers/discovery.ts'
import type { CopyGeneration } from '#common/cloud/answers/texts.ts'
import { replaceCopy } from '#ui/creation/model/workflow/changes.ts'
import { openingOf } from '#ui/creation/model/workflow/copy-history.ts'
import { consequences } from '#ui/creation/model/workflow/invalidation.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { scriptOf } from '../../library/labels.ts'
import { copyIntentForSource } from '../../requests/index.ts'
import type { Screen } from './state.ts'

/**
 * Both the label stored with the copy and the mark by which `enterCopyConfirmation` picks its
 * success message.
 */
const AS_IT_IS = '直接使用原文'
const NOT_ENTERED = '进入文案编辑失败，请重试'

export const onOneLine = (text: string) => text.replace(/\s+/g, ' ')

/**
 * The text becomes the copy itself, and `copyGeneration` keeps the rest without it, so the text
 * isn't stored twice there.
 */
export const applyCopyGeneration = (state: WorkflowState, { text, ...made }: CopyGeneration, copyLabel: string) =>
  replaceCopy(state, text, {
    copyIntent: copyIntentForSource(made),
    copyUseContext: true,
    copyTitle: made.source.title,
    copyLabel,
    copyGeneration: made,
  })

/** The fields that a new copy replaces or resets; the cover's person goes with the digital human. */
const copyFields = [
  ...(['copy', 'copyHistory', 'artifacts', 'pendingJobs', 'orderErrors', 'coverPhotoJobId'] as const),
  ...(Object.keys(consequences.copyReplaced.reset) as (keyof typeof consequences.copyReplaced.reset)[]),
]

/** Restores the earlier copy, unless the user has gone on to another one. */
export function restoreCopyState(state: WorkflowState, earlier: WorkflowState, generationId: string): WorkflowState {
  if (state.copyGeneration?.id !== generationId) return state
  // A field that the earlier state lacked comes back as undefined, which overwrites the new copy's
  // value instead of leaving it behind.
  const fields = Object.fromEntries(copyFields.map(name => [name, earlier[name]]))
  return { ...state, ...fields, copyUseContext: earlier.copyUseContext ?? true }
}

/** Makes a text the project's copy, and opens the page that confirms it. */
export function createHandOver({ read, set, workflow, openCopy, leaveInHistory }: Screen) {
  async function enterCopyConfirmation(text: string, title?: string, copyLabel = '视频文案提取') {
    if (!text.trim() || read().handingOver) return
    set({ handingOver: true })
    try {
      const origin = { copyTitle: title || openingOf(onOneLine(text)), copyLabel }
      // A refusal ends here with the link and its transcript still on the screen, so that the user
      // can go on to rewrite them.
      if (!(await workflow.requestCopyReplacement(text, state => replaceCopy(state, text, origin)))) return
      await openCopy()
      set({ libraryOpen: false, replicating: null, single: null, transcript: '', typed: '' })
      toast.success(copyLabel === AS_IT_IS ? '已使用原文案，可编辑确认' : '文案已提取，可编辑确认')
    } catch {
      set({ error: NOT_ENTERED })
    } finally {
      set({ handingOver: false })
    }
  }

  async function takeOriginal(copy: string, title: string, whenBlank = '该作品暂无可使用的原文案') {
    if (copy.trim()) await enterCopyConfirmation(copy, title, AS_IT_IS)
    else toast.info(whenBlank)
  }

  return {
    enterCopyConfirmation,
    takeOriginal,
    useLibraryOriginal: (item: LibraryItem) => takeOriginal(scriptOf(item), item.title),

    leaveGeneratedCopy() {
      if (read().handingOver) return
      set({ result: null })
      leaveInHistory()
    },

    async confirmGeneratedCopy() {
      const { result, handingOver, structures } = read()
      if (!result || handingOver) return
      set({ handingOver: true })
      const { generation } = result
      const structure = structures.find(({ key }) => key === generation.structure_type)?.name ?? '原创'
      const label = generation.action === 'structured' ? `ORIGINAL · ${structure}` : '爆款文案仿写'
      let earlier = workflow.read()
      try {
        const isReplaced = await workflow.requestCopyReplacement(generation.text, state => {
          // The question may stay open for a while, so the state to go back to is taken at the
          // moment of the replacement, not when the button was pressed.
          earlier = state
          // The copy was put into the history when it was offered; once taken, it would otherwise
          // stand there and be the current copy, too.
          const copyHistory = state.copyHistory.filter(({ id }) => id !== generation.id)
          return { ...applyCopyGeneration(state, generation, label), copyHistory }
        })
        if (!isReplaced) return
        await openCopy()
        // Comes last, so that a refusal or a failure leaves the written copy on offer.
        set({ result: null })
      } catch {
        workflow.update(state => restoreCopyState(state, earlier, generation.id))
        toast.error(NOT_ENTERED)
      } finally {
        set({ handingOver: false })
      }
    },
  }
}

export type HandOver = ReturnType<typeof createHandOver>
