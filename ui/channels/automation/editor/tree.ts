import type { AutomationNode, IfNode } from '#common/channels/flows/records.ts'

/**
 * The steps of a flow form a tree: each `if` contains two lists. All functions return new trees and change nothing in
 * place.
 */

type Nodes = readonly AutomationNode[]
export type Branch = 'yes' | 'no'
/** The top-level list or a branch of an `if`. */
export type Container = { parent?: string; branch?: Branch }
/** A position in a list: before a step, or at the end. */
export type DropTarget = Container & { before?: string }
/** An existing step by id, or a new one by type. */
export type DragPayload = { id: string } | { type: string }

const isIf = (node: AutomationNode): node is IfNode => node.type === 'if'

export function findAutomationNode(
  nodes: Nodes,
  id: string,
  container: Container = {},
): (Container & { node: AutomationNode }) | undefined {
  for (const node of nodes) {
    if (node.id === id) return { ...container, node }
    if (!isIf(node)) continue
    for (const branch of ['yes', 'no'] as const) {
      const found = findAutomationNode(node[branch], id, { parent: node.id, branch })
      if (found) return found
    }
  }
  return undefined
}

/** Replaces a step. Subtrees without that step keep their identity, so that they don't render again. */
export function replaceAutomationNode(
  nodes: Nodes,
  id: string,
  replace: (node: AutomationNode) => AutomationNode | undefined,
): AutomationNode[] {
  return nodes.flatMap(node => {
    if (node.id === id) return replace(node) ?? []
    if (!isIf(node) || !findAutomationNode([...node.yes, ...node.no], id)) return node
    return {
      ...node,
      yes: replaceAutomationNode(node.yes, id, replace),
      no: replaceAutomationNode(node.no, id, replace),
    }
  })
}

/** The steps in a container; undefined if it doesn't exist. */
function listOf(nodes: Nodes, { parent, branch }: Container): Nodes | undefined {
  if (parent === undefined) return branch === undefined ? nodes : undefined
  const node = findAutomationNode(nodes, parent)?.node
  return node && isIf(node) && branch ? node[branch] : undefined
}

export function withList(nodes: Nodes, { parent, branch }: Container, list: AutomationNode[]): AutomationNode[] {
  if (parent === undefined || branch === undefined) return list
  return replaceAutomationNode(nodes, parent, node => ({ ...node, [branch]: list }) as AutomationNode)
}

/**
 * Drops an item. Within its own list a step moves. In another list a new step of its type is created, and the original
 * stays. Invalid drops return the same tree.
 */
export function placeAutomationNode(
  nodes: AutomationNode[],
  payload: DragPayload,
  target: DropTarget,
  make: (type: string) => AutomationNode | undefined,
): AutomationNode[] {
  const list = listOf(nodes, target)
  if (!list || (target.before !== undefined && !list.some(({ id }) => id === target.before))) return nodes
  const dragged = 'id' in payload ? findAutomationNode(nodes, payload.id) : undefined
  if ('id' in payload && (!dragged || payload.id === target.before)) return nodes

  const stays = dragged !== undefined && dragged.parent === target.parent && dragged.branch === target.branch
  if (dragged && !stays && target.parent === undefined) return nodes
  const type = dragged ? dragged.node.type : 'type' in payload ? payload.type : ''
  if (type === 'if' && target.parent !== undefined) return nodes
  const placed = stays ? dragged.node : make(type)
  if (!placed) return nodes

  const rest = list.filter(node => node !== placed)
  const index = target.before === undefined ? rest.length : rest.findIndex(({ id }) => id === target.before)
  const next = rest.toSpliced(index, 0, placed)
  const isSame = next.length === list.length && next.every((node, place) => node === list[place])
  return isSame ? nodes : withList(nodes, target, next)
}
