/*
 * Checks how steps are placed, replaced and removed in a tree, on one small flow with an if in the
 * middle. Trees are compared as short strings of ids, so each case reads as a drop and the order
 * it leads to. Besides the result, the tests check identity: a refused drop must return the very
 * same tree, and an edit must leave the steps beside it untouched.
 */
import { expect, test } from 'vitest'
import { ifNode, newAutomationNode, sendTextNode, waitNode } from '#common/channels/flows/factories.ts'
import type { AutomationNode } from '#common/channels/flows/records.ts'
import { type DragPayload, type DropTarget, placeAutomationNode, replaceAutomationNode } from './tree.ts'

/**
 * Overwrites the factory's id with a fixed one, so that the expected strings can name it.
 */
const named = <Node extends AutomationNode>(id: string, node: Node): Node => ({ ...node, id })
/**
 * Built anew at each call, so no test sees another's tree.
 */
const tree = () => [
  named('a', sendTextNode('甲')),
  { ...named('if', ifNode([], [named('y1', waitNode(9)), named('y2', sendTextNode('乙'))])), no: [] },
  named('c', newAutomationNode('end')),
]
/** The ids of a list, with those of branches in brackets. */
const shape = (nodes: readonly AutomationNode[]): string =>
  nodes.map(node => (node.type === 'if' ? `${node.id}[${shape(node.yes)}|${shape(node.no)}]` : node.id)).join(' ')
/**
 * Stands in for the factory. Every created step is called new, which tells a copy from a moved
 * original; an unknown type yields nothing.
 */
const make = (type: string) =>
  type === 'unknown' ? undefined : named('new', type === 'if' ? ifNode([], []) : sendTextNode())

const yes = { parent: 'if', branch: 'yes' } as const
const no = { parent: 'if', branch: 'no' } as const
/**
 * The untouched tree, and in the table also the sign that a drop has no effect.
 */
const same = 'a if[y1 y2|] c'

test.each<[string, DragPayload, DropTarget, string]>([
  ['moves up within its list', { id: 'c' }, { before: 'a' }, 'c a if[y1 y2|]'],
  ['moves to the end', { id: 'a' }, {}, 'if[y1 y2|] c a'],
  ['moves within a branch', { id: 'y2' }, { ...yes, before: 'y1' }, 'a if[y2 y1|] c'],
  ['stays before itself', { id: 'a' }, { before: 'a' }, same],
  ['stays before the next one', { id: 'a' }, { before: 'if' }, same],
  ['comes from the palette', { type: 'send' }, { before: 'if' }, 'a new if[y1 y2|] c'],
  ['brings an if to the top level', { type: 'if' }, {}, 'a if[y1 y2|] c new[|]'],
  ['leaves the original outside a branch', { id: 'a' }, { ...yes, before: 'y2' }, 'a if[y1 new y2|] c'],
  ['leaves the original in the other branch', { id: 'y2' }, no, 'a if[y1 y2|new] c'],
  ['never comes out of a branch', { id: 'y1' }, {}, same],
  ['takes no if into a branch', { type: 'if' }, yes, same],
  ['takes no if from the top level into a branch', { id: 'if' }, no, same],
  ['knows no such kind', { type: 'unknown' }, {}, same],
  ['finds no such neighbour', { type: 'send' }, { ...no, before: 'y1' }, same],
  ['finds no such branch', { type: 'send' }, { parent: 'a', branch: 'yes' }, same],
  ['names a branch of nothing', { type: 'send' }, { branch: 'yes' }, same],
])('a step that %s', (_, payload, target, expected) => {
  const before = tree()
  const after = placeAutomationNode(before, payload, target, make)
  expect(shape(after)).toBe(expected)
  // Identity has to hold exactly when nothing changed: a new but equal array fails, and so does a
  // changed one passed off as the old.
  expect(after === before).toBe(expected === same)
  // The input must not have been altered in place.
  expect(shape(before)).toBe(same)
})

test('a change in a branch leaves everything beside it as it was', () => {
  const before = tree()
  const after = replaceAutomationNode(before, 'y2', node => ({ ...node, text: '丙' }) as AutomationNode)
  expect(JSON.stringify(after)).toBe(JSON.stringify(before).replace('乙', '丙'))
  // Only the if on the path to y2 is a new object; its neighbours are shared with the old tree.
  expect([after[0] === before[0], after[1] === before[1], after[2] === before[2]]).toEqual([true, false, true])
  expect(shape(replaceAutomationNode(before, 'y1', () => undefined))).toBe('a if[y2|] c')
})
