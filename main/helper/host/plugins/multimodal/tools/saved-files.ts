import { isRecord } from '#common/checks.ts'

const isPath = (value: unknown): value is string => typeof value === 'string' && value !== ''

/** The local paths of an answer's saved results, for the page. */
export function savedFiles(answer: unknown): string[] {
  if (!isRecord(answer)) return []
  const outputs = Array.isArray(answer.outputs) ? answer.outputs.filter(isRecord) : []
  // A poster is a single result with its path and whether it was saved before.
  const poster = typeof answer.alreadySaved === 'boolean' ? [answer.path] : []
  return [...outputs.map(({ local_path }) => local_path), ...poster].filter(isPath)
}
