import { isRecord } from '#common/checks.ts'

const isPath = (value: unknown): value is string => typeof value === 'string' && value !== ''

/** Where an answer's results were saved on this machine, so that the page may show them. */
export function savedFiles(answer: unknown): string[] {
  if (!isRecord(answer)) return []
  const outputs = Array.isArray(answer.outputs) ? answer.outputs.filter(isRecord) : []
  // A poster comes alone, with its path and whether it had been saved before.
  const poster = typeof answer.alreadySaved === 'boolean' ? [answer.path] : []
  return [...outputs.map(({ local_path }) => local_path), ...poster].filter(isPath)
}
