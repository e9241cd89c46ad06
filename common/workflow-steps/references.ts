import { isRecord, matches } from '../checks.ts'

/** The results of earlier steps that an input can refer to. */
export const referenceKeys = [
  ...['artifact', 'job', 'text', 'operation', 'source', 'version', 'record', 'persona', 'search'],
] as const
/** Steps that write texts accept only these. */
const copyKeys = ['source', 'version', 'record', 'persona', 'search', 'text']

const STEP_ID = '[a-z][a-z0-9_-]{0,39}'
const reference = new RegExp(`^@(${STEP_ID})\\.(${referenceKeys.join('|')})$`)

export const isStepId = matches(new RegExp(`^${STEP_ID}$`))
export const isCopyReference = matches(new RegExp(`^@${STEP_ID}\\.(${copyKeys.join('|')})$`))

/** Parses a reference such as "@voice.artifact": the result `key` of the step `id`. Null for ordinary values. */
export function referenceOf(value: unknown): { id: string; key: string } | null {
  const [, id, key] = (typeof value === 'string' && reference.exec(value)) || []
  return id && key ? { id, key } : null
}

/** Replaces all references in a value, at any depth, by `resultOf`. */
export function replaceReferences(value: unknown, resultOf: (id: string, key: string) => unknown): unknown {
  const found = referenceOf(value)
  if (found) return resultOf(found.id, found.key)
  if (Array.isArray(value)) return value.map(each => replaceReferences(each, resultOf))
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([name, each]) => [name, replaceReferences(each, resultOf)]))
}

/** The ids of the steps that a value refers to, without duplicates. */
export function referencedSteps(value: unknown): string[] {
  const ids = new Set<string>()
  replaceReferences(value, id => ids.add(id))
  return [...ids]
}
