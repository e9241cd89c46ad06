import { lstat, realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import type { PermissionPreset } from '#common/agent/events.ts'
import { codeOf, Failure } from '#common/failure.ts'

export function isInside(folder: string, path: string): boolean {
  const way = relative(folder, path)
  return way === '' || (way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way))
}

/** Where a path leads with all links followed; what doesn't exist yet hangs on its nearest existing folder. */
export async function realPathOf(path: string): Promise<string> {
  const missing: string[] = []
  for (let at = path; ; at = dirname(at)) {
    try {
      return join(await realpath(at), ...missing)
    } catch (error) {
      if (codeOf(error) !== 'ENOENT' || dirname(at) === at) throw error
      // The link itself is there, and writing through it could create a file anywhere.
      if (await lstat(at).catch(() => null)) throw new Failure(`“${basename(at)}”是一个失效的快捷链接，不能使用`)
      missing.unshift(basename(at))
    }
  }
}

/** What the model wrote as a path, seen from the conversation's workspace. */
export const fullPath = (workspace: string, path: string): string =>
  resolve(workspace, /^~(?=[/\\]|$)/.test(path) ? join(homedir(), path.slice(1)) : path)

/** Real paths that matter to every decision. */
export type Places = {
  /** The account home. */
  home: string
  /** The conversation's workspace. */
  workspace: string
  skills: readonly string[]
  /** Where the user keeps skills of their own. */
  ownSkills: string
}

/**
 * Names that some disk takes for the same: compatibility forms fold letters into ASCII ones, and disks of older Macs ignore
 * invisible letters.
 */
const folded = (path: string) =>
  path
    .normalize('NFKC')
    .replace(/\p{DI}/gu, '')
    .toLowerCase()
/** Windows ignores what is behind the ending. */
const STANDING = /^(instructions|skill)\.md[. ]*(:.*)?$/

/**
 * Whether later conversations read a file as the user's own wish: instructions and skills. Any folder may become a
 * workspace, so their names count wherever they lie.
 */
export const isStanding = ({ ownSkills }: Pick<Places, 'ownSkills'>, path: string): boolean =>
  STANDING.test(folded(basename(path))) || isInside(folded(ownSkills), folded(path))

/** `closed`: no permission opens it. The account home holds conversations, settings and keys. */
export function judgePath(
  places: Places,
  preset: PermissionPreset,
  mode: 'read' | 'write',
  path: string,
): 'yes' | 'ask' | 'closed' {
  const { home, workspace, skills } = places
  if (mode === 'read' && skills.some(folder => isInside(folder, path))) return 'yes'
  // Beside it lie the homes of this machine's other accounts.
  const accounts = basename(dirname(home)) === 'accounts' ? dirname(home) : home
  if (isInside(accounts, path) && !isInside(join(home, 'workspace'), path)) return 'closed'
  if (preset === 'full-access') return 'yes'
  if (mode === 'write' && isStanding(places, path)) return 'ask'
  if (isInside(workspace, path)) return mode === 'read' || preset !== 'read-only' ? 'yes' : 'ask'
  return 'ask'
}
