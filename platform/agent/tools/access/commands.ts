import { resolve } from 'node:path'
import { isInside, realPathOf } from './paths.ts'

/** Letters of any language, digits and signs that no shell gives a meaning to. */
const PLAIN = process.platform === 'win32' ? /^[\p{L}\p{N}_@%+=:,./\\-]+$/u : /^[\p{L}\p{N}_@%+=:,./-]+$/u

/** The words of a command that every shell understands alike; else nothing. Quotes may hold blanks. */
function plainWords(command: string): string[] | null {
  const words: string[] = []
  const word = /(?:"([^"]*)"|'([^']*)'|([^ \t"']+))(?:[ \t]+|$)/y
  const text = command.trim()
  while (word.lastIndex < text.length) {
    const found = word.exec(text)
    if (!found) return null
    const bare = found[1] ?? found[2] ?? found[3] ?? ''
    if (!bare.split(' ').every(part => part === '' || PLAIN.test(part))) return null
    words.push(bare)
  }
  return words
}

/**
 * Whether a command only runs a script of a skill that came with the program, on things in the workspace. Whatever
 * behind the script could be read as a path has to stay there.
 */
export async function isShippedScript(command: string, workspace: string, skills: readonly string[]): Promise<boolean> {
  const [program, script, ...rest] = plainWords(command) ?? []
  if (program !== 'node' || !script || script.startsWith('-')) return false
  const real = await realPathOf(resolve(workspace, script)).catch(() => null)
  if (!real || isInside(workspace, real) || !skills.some(folder => isInside(folder, real))) return false
  const paths = rest.flatMap(word => [word, ...word.split(/[=:,]/)])
  const led = await Promise.all(paths.map(path => realPathOf(resolve(workspace, path)).catch(() => null)))
  return led.every(path => path !== null && isInside(workspace, path))
}
