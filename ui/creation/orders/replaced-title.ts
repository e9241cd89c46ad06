import { dismissToast, toast } from '#ui/kit/notices/toasts.ts'
import { coverSubject } from '../model/requests/bodies.ts'
import type { WorkflowState } from '../model/workflow/state.ts'
import type { Workflow } from '../workspace/workflow/workflow-store.ts'

const id = 'title-generated'

/** `isTyped`: the former title is the user's own, so further generated ones don't take its place here. */
type Replaced = { before: string; isTyped: boolean; title: string; film?: string }

/** Offers to restore the title that a generated one has replaced, until the title or its film changes. */
export function createTitleRestoring(workflow: () => Pick<Workflow, 'read' | 'update'>) {
  let last: Replaced | undefined
  const filmOf = (state: WorkflowState) => coverSubject(state)?.id
  const isStill = (state: WorkflowState) => last?.title === state.title && last.film === filmOf(state)

  function restore() {
    if (last && isStill(workflow().read())) workflow().update({ title: last.before })
  }
  function dispose() {
    if (last) dismissToast(id)
    last = undefined
  }

  return {
    /** Called as soon as a generated title has replaced the title `before`. */
    replaced(before: string) {
      const state = workflow().read()
      const isTyped = before.trim() !== '' && last?.title !== before
      const former = last?.isTyped && !isTyped ? last : { before, isTyped }
      last = { ...former, title: state.title, film: filmOf(state) }
    },
    say(text: string) {
      const canRestore = last && last.before.trim() !== '' && last.before !== last.title
      const offer = { action: { label: '恢复原标题', run: restore }, duration: Number.POSITIVE_INFINITY }
      toast.info(text, { id, ...(canRestore && offer) })
    },
    /** Called with every state of the workflow. */
    watch(state: WorkflowState) {
      if (!isStill(state)) dispose()
    },
    dispose,
  }
}
