import { stat } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { codeOf } from '#common/failure.ts'
import { readCapped } from '#platform/node/index.ts'
import { isInside, isStandingInstruction, type Places, realPathOf } from './paths.ts'

/** Letters, digits and characters without a meaning to any shell. */
const PLAIN = process.platform === 'win32' ? /^[\p{L}\p{N}_@%+=:,./\\-]+$/u : /^[\p{L}\p{N}_@%+=:,./-]+$/u

/** The words of a command that every shell parses the same way; null for any other. Quotes may hold spaces. */
function plainWords(command: string): string[] | null {
  const words: string[] = []
  const word = /(?:"([^"]*)"|'([^']*)'|([^ \t"']+))(?:[ \t]+|$)/y
  const text = command.trim()
  while (word.lastIndex < text.length) {
    const found = word.exec(text)
    if (!found) return null
    const quoted = found[1] ?? found[2]
    const bare = quoted ?? found[3] ?? ''
    // Within quotes parentheses, as in "card (1).json", have no meaning either.
    const parts = (quoted?.replace(/[()]/g, '') ?? bare).split(' ')
    if (!parts.every(part => part === '' || PLAIN.test(part))) return null
    words.push(bare)
  }
  return words
}

const LARGEST_REQUEST = 1024 * 1024

/** Whether a path leads into the workspace and to no standing instructions. */
async function stays(path: string, places: Places): Promise<boolean> {
  try {
    const real = await realPathOf(resolve(places.workspace, path))
    return isInside(places.workspace, real) && !isStandingInstruction(places, real)
  } catch (error) {
    // A text that is too long for a file name is no path.
    return codeOf(error) === 'ENAMETOOLONG'
  }
}

/** All strings in a JSON file that a script may read as its request: they can name further files. Null: too large. */
async function textsIn(path: string): Promise<string[] | null> {
  const bytes = await readCapped(path, LARGEST_REQUEST)
  if (!bytes) return null
  const texts: string[] = []
  try {
    JSON.parse(bytes.toString('utf8'), (_, value: unknown) => {
      if (typeof value === 'string') texts.push(value)
    })
  } catch {
    // Not JSON: no request, but a table or a text.
  }
  return texts
}

/**
 * Whether a command only runs a script of a shipped skill on files in the workspace. Every argument that could be a
 * path has to lead into the workspace, and so does every path in a JSON file among them.
 */
export async function isShippedScript(command: string, places: Places): Promise<boolean> {
  const { home, workspace, skills } = places
  const [program, script, ...rest] = plainWords(command) ?? []
  if (program !== 'node' || !script || script.startsWith('-')) return false
  const real = await realPathOf(resolve(workspace, script)).catch(() => null)
  if (!real || !skills.some(folder => isInside(folder, real))) return false
  // Scripts in a workspace, and in the user's own skills, may have been written by the model.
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
