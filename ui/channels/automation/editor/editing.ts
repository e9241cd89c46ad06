import { createContext, type KeyboardEvent, useContext } from 'react'
import type { AutomationNode, AutomationResources } from '#common/channels/flows/records.ts'
import type { NodeDrag } from './node-drag.ts'
import type { Container } from './tree.ts'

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
