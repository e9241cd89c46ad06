import { stat } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { codeOf } from '#common/failure.ts'
import { readCapped } from '#platform/node/index.ts'
import { isInside, isStanding, type Places, realPathOf } from './paths.ts'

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

const LARGEST_REQUEST = 1024 * 1024

/** Whether a path stays in the workspace, away from what later conversations read as the user's wish. */
async function stays(path: string, places: Places): Promise<boolean> {
  try {
    const real = await realPathOf(resolve(places.workspace, path))
    return isInside(places.workspace, real) && !isStanding(places, real)
  } catch (error) {
    // A text that is too long for a name can't lead anywhere.
    return codeOf(error) === 'ENAMETOOLONG'
  }
}

/** The texts of a file that a script may take for its request: they can name further files. Null where it is too large. */
async function textsIn(path: string): Promise<string[] | null> {
  const bytes = await readCapped(path, LARGEST_REQUEST)
  if (!bytes) return null
  const texts: string[] = []
  try {
    JSON.parse(bytes.toString('utf8'), (_, value: unknown) => {
      if (typeof value === 'string') texts.push(value)
    })
  } catch {
    // No request, but a table or a text.
  }
  return texts
}

/**
 * Whether a command only runs a script of a skill that came with the program, on things in the workspace. Whatever
 * behind the script could be read as a path has to stay there, and so has what a request file names.
 */
export async function isShippedScript(command: string, places: Places): Promise<boolean> {
  const { home, workspace, skills } = places
  const [program, script, ...rest] = plainWords(command) ?? []
  if (program !== 'node' || !script || script.startsWith('-')) return false
  const real = await realPathOf(resolve(workspace, script)).catch(() => null)
  if (!real || !skills.some(folder => isInside(folder, real))) return false
  // What lies in a workspace, skills of the user's own included, may be the model's work.
  if (isInside(workspace, real) || isInside(join(home, 'workspace'), real)) return false
  for (const path of rest.flatMap(word => [word, ...word.split(/[=:,]/)])) {
    if (!(await stays(path, places))) return false
    const file = resolve(workspace, path)
    if (!(await stat(file).catch(() => null))?.isFile()) continue
    const named = await textsIn(file)
    if (!named) return false
    for (const text of named) if (!(await stays(text, places))) return false
  }
  return true
}
