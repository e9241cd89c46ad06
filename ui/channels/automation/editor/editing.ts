import { createContext, type DragEvent, type KeyboardEvent, useContext } from 'react'
import type { AutomationNode, AutomationResources } from '#common/channels/flows/records.ts'
import { createStore } from '#ui/kit/store.ts'
import type { Container, DragPayload, DropTarget } from './tree.ts'

/** The context of all steps in the editor. Its functions are stable, so that only changed steps render again. */
export type Editing = {
  resources: AutomationResources
  /** Read-only: a template preview, or a save that is running or unclear. */
  locked: boolean
  drag: NodeDrag
  /** Replaces a step, based on its latest version, or removes it. */
  edit(id: string, replace: (node: AutomationNode) => AutomationNode | undefined): void
  /** Reorders the steps of one list. */
  arrange(container: Container, nodes: AutomationNode[]): void
  /** Reports whether a step contains a picture that isn't saved yet. */
  reportAsset(id: string, busy: boolean): void
}

export const EditingContext = createContext<Editing | null>(null)

export function useEditing(): Editing {
  const editing = useContext(EditingContext)
  if (!editing) throw new Error('A step stands outside its flow')
  return editing
}

/** The keyboard handlers of a step's drag handle. */
export type HandleKeys = { press(event: KeyboardEvent<HTMLElement>, node: AutomationNode): void; leave(): void }

type NodeDragNeeds = { isLocked(): boolean; place(payload: DragPayload, target: DropTarget): void }

export const isIn = (target: DropTarget | null, { parent, branch }: Container): boolean =>
  target !== null && target.parent === parent && target.branch === branch

/**
 * Drag and drop within the editor: the dragged item and the drop target. Files and drags from elsewhere are ignored.
 */
export function createNodeDrag({ isLocked, place }: NodeDragNeeds) {
  const mark = createStore<{ target: DropTarget | null }>({ target: null })
  let payload: DragPayload | null = null

  function end() {
    payload = null
    mark.set({ target: null })
  }
  return {
    mark,
    start(event: DragEvent, next: DragPayload) {
      if (isLocked()) return event.preventDefault()
      payload = next
      const { dataTransfer } = event
      dataTransfer.effectAllowed = 'copyMove'
      if ('id' in next) dataTransfer.setData('application/morvia-node-id', next.id)
      else dataTransfer.setData('application/morvia-node-type', next.type)
    },
    hover(event: DragEvent, target: DropTarget) {
      if (!payload || isLocked()) return
      event.preventDefault()
      event.stopPropagation()
      event.dataTransfer.dropEffect = 'id' in payload ? 'move' : 'copy'
      const { target: before } = mark.read()
      if (!isIn(before, target) || before?.before !== target.before) mark.set({ target })
    },
    drop(event: DragEvent, target: DropTarget) {
      if (!payload) return
      event.preventDefault()
      event.stopPropagation()
      const dropped = payload
      end()
      if (!isLocked()) place(dropped, target)
    },
    end,
  }
}

export type NodeDrag = ReturnType<typeof createNodeDrag>
