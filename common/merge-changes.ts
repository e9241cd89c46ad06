import { isRecord, type PlainRecord } from './checks.ts'
import { deepEqual } from './creation/deep-equal.ts'

/** Whether JSON stores the two as the same; the order of members says nothing. */
export function isStoredAlike(one: unknown, other: unknown): boolean {
  if (one === other) return true
  const [left = 'null', right = 'null'] = [JSON.stringify(one), JSON.stringify(other)]
  return left === right || deepEqual(JSON.parse(left), JSON.parse(right))
}

/**
 * What two people made of the same record at the same time: each member as it is with the one who changed it. `parts`
 * name members that are records themselves and are merged in the same way. Null where both changed the same member: a
 * mixture of the two would be a text that neither has written.
 */
export function mergeChanges<Whole extends object>(
  base: Whole,
  mine: Whole,
  theirs: Whole,
  parts: readonly string[] = [],
): Whole | null {
  const merged: [name: string, value: unknown][] = []
  for (const name of new Set([base, mine, theirs].flatMap(Object.keys))) {
    const [was, here, there] = [base, mine, theirs].map(whole => (whole as PlainRecord)[name])
    if (parts.includes(name) && isRecord(was) && isRecord(here) && isRecord(there)) {
      const part = mergeChanges(was, here, there)
      if (!part) return null
      merged.push([name, part])
    } else if (isStoredAlike(there, was) || isStoredAlike(there, here)) merged.push([name, here])
    else if (isStoredAlike(here, was)) merged.push([name, there])
    else return null
  }
  return Object.fromEntries(merged.filter(([, value]) => value !== undefined)) as Whole
}
