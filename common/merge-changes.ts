import { isRecord, type PlainRecord } from './checks.ts'
import { deepEqual } from './deep-equal.ts'

/** Whether both values have the same JSON; the order of members doesn't matter. */
export function isSameJson(one: unknown, other: unknown): boolean {
  if (one === other) return true
  const [left = 'null', right = 'null'] = [JSON.stringify(one), JSON.stringify(other)]
  return left === right || deepEqual(JSON.parse(left), JSON.parse(right))
}

type MergeRule = {
  /** Members that are records themselves: their own members are merged one by one. */
  parts?: readonly string[]
  /** Groups of members that depend on each other: a change of one counts as a change of all. */
  together?: readonly (readonly string[])[]
}

/**
 * Three-way merge of two concurrent edits of one record. Returns null on a conflict, that is, when both changed the
 * same member: texts are never mixed.
 */
export function mergeChanges<Whole extends object>(
  base: Whole,
  mine: Whole,
  theirs: Whole,
  rule: MergeRule = {},
): Whole | null {
  const { parts = [], together = [] } = rule
  const [was, here, there] = [base, mine, theirs] as PlainRecord[] as [PlainRecord, PlainRecord, PlainRecord]
  const merged: [name: string, value: unknown][] = []
  for (const name of new Set([was, here, there].flatMap(Object.keys))) {
    const [old, own, other] = [was[name], here[name], there[name]]
    if (parts.includes(name) && isRecord(old) && isRecord(own) && isRecord(other)) {
      const part = mergeChanges(old, own, other, { together })
      if (!part) return null
      merged.push([name, part])
      continue
    }
    const names = together.find(group => group.includes(name)) ?? [name]
    const isAlike = (one: PlainRecord, two: PlainRecord) => names.every(each => isSameJson(one[each], two[each]))
    if (isAlike(there, was) || isAlike(there, here)) merged.push([name, own])
    else if (isAlike(here, was)) merged.push([name, other])
    else return null
  }
  return Object.fromEntries(merged.filter(([, value]) => value !== undefined)) as Whole
}
