import { isRecord, matches } from '../checks.ts'

/** Results of earlier steps that an input may name. */
export const referenceKeys = [
  ...['artifact', 'job', 'text', 'operation', 'source', 'version', 'record', 'persona', 'search'],
] as const
/** Copies are made of words alone. */
const copyKeys = ['source', 'version', 'record', 'persona', 'search', 'text']

const STEP_ID = '[a-z][a-z0-9_-]{0,39}'
const reference = new RegExp(`^@(${STEP_ID})\\.(${referenceKeys.join('|')})$`)

export const isStepId = matches(new RegExp(`^${STEP_ID}$`))
export const isCopyReference = matches(new RegExp(`^@${STEP_ID}\\.(${copyKeys.join('|')})$`))

/** "@voice.artifact": the result `key` of the step `id`. Any other text is an ordinary value. */
export function referenceOf(value: unknown): { id: string; key: string } | null {
  const [, id, key] = (typeof value === 'string' && reference.exec(value)) || []
  return id && key ? { id, key } : null
}

/** The value with every reference in it, at any depth, replaced by what `resultOf` gives for it. */
export function replaceReferences(value: unknown, resultOf: (id: string, key: string) => unknown): unknown {
  const found = referenceOf(value)
  if (found) return resultOf(found.id, found.key)
  if (Array.isArray(value)) return value.map(each => replaceReferences(each, resultOf))
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([name, each]) => [name, replaceReferences(each, resultOf)]))
}

/** The steps that a value names, each once, in the order of their first appearance. */
export function referencedSteps(value: unknown): string[] {
  const ids = new Set<string>()
  replaceReferences(value, id => ids.add(id))
  return [...ids]
}
