import { nameOf } from '../files/addresses.ts'

/** What a call is about, for its line: the first short text among its arguments. */
export function subjectOf(argsRaw: string): string {
  try {
    const { purpose, path, query, url, pattern, name, description } = JSON.parse(argsRaw) as Record<string, unknown>
    const file = typeof path === 'string' ? nameOf(path) : undefined
    const found = [purpose, description, query, file, url, pattern, name].find(value => typeof value === 'string')
    return typeof found === 'string' ? (found.split('\n')[0]?.slice(0, 80) ?? '') : ''
  } catch {
    return ''
  }
}
