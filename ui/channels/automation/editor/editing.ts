import { createContext, type DragEvent, type KeyboardEvent, useContext } from 'react'
import type { AutomationNode, AutomationResources } from '#common/channels/flows/records.ts'
import { createStore } from '#ui/kit/store.ts'
import type { Container, DragPayload, DropTarget } from './tree.ts'

/** What every step of the open flow needs. All its functions stay the same, so that only what changes is drawn. */
export type Editing = {
  resources: AutomationResources
  /** Nothing can be changed: a template is looked at, or a save is under way or open. */
  locked: boolean
  drag: NodeDrag
  /** Changes a step as it is by then, or takes it away. */
  edit(id: string, replace: (node: AutomationNode) => AutomationNode | undefined): void
  /** The same steps of one list in another order. */
  arrange(container: Container, nodes: AutomationNode[]): void
  /** A step holds a picture that isn't stored yet. */
  reportAsset(id: string, busy: boolean): void
}

export const EditingContext = createContext<Editing | null>(null)

export function useEditing(): Editing {
  const editing = useContext(EditingContext)
  if (!editing) throw new Error('A step stands outside its flow')
  return editing
}

/** Moves a step by the keyboard from its handle. */
export type HandleKeys = { press(event: KeyboardEvent<HTMLElement>, node: AutomationNode): void; leave(): void }

type NodeDragNeeds = { isLocked(): boolean; place(payload: DragPayload, target: DropTarget): void }

export const isIn = (target: DropTarget | null, { parent, branch }: Container): boolean =>
  target !== null && target.parent === parent && target.branch === branch

/** What is being dragged in an open flow, and where it would land. Files and what other pages drag are none of it. */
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
