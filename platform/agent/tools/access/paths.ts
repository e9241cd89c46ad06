import { lstat, realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import type { PermissionPreset } from '#common/agent/events.ts'
import { codeOf, Failure } from '#common/failure.ts'
import type { Session } from '../../contract.ts'

export function isInside(folder: string, path: string): boolean {
  const way = relative(folder, path)
  return way === '' || (way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way))
}

/** Resolves all symbolic links of a path, also of one that doesn't exist yet: from its nearest existing folder. */
export async function realPathOf(path: string): Promise<string> {
  const missing: string[] = []
  for (let at = path; ; at = dirname(at)) {
    try {
      return join(await realpath(at), ...missing)
    } catch (error) {
      if (codeOf(error) !== 'ENOENT' || dirname(at) === at) throw error
      // A dangling link: writing through it could create a file anywhere.
      if (await lstat(at).catch(() => null)) throw new Failure(`“${basename(at)}”是一个失效的快捷链接，不能使用`)
      missing.unshift(basename(at))
    }
  }
}

/** The real path of a conversation's folder, which may have been moved, or its drive unplugged. */
export const workspacePath = ({ workspace }: Session): Promise<string> =>
  realpath(workspace).catch(cause => {
    const sentence = '这段对话的文件夹打不开了，可能已被移走，或者所在的 U 盘没有插上。请放回原处再试，或者新建对话'
    throw new Failure(sentence, { cause })
  })

/** Resolves a path from the model against the conversation's workspace; `~` is the user's home. */
export const fullPath = (workspace: string, path: string): string =>
  resolve(workspace, /^~(?=[/\\]|$)/.test(path) ? join(homedir(), path.slice(1)) : path)

/** The folders that the rules refer to, all as real paths. */
export type Places = {
  /** The folder of the account's data. */
  home: string
  workspace: string
  skills: readonly string[]
  /** The folder of the user's own skills. */
  ownSkills: string
}

/**
 * Normalises a path as the most lenient file system compares it: without case, compatibility forms and, as on older
 * Macs, invisible characters.
 */
const folded = (path: string) =>
  path
    .normalize('NFKC')
    .replace(/\p{DI}/gu, '')
    .toLowerCase()
/** Windows ignores trailing dots and spaces, and a stream name after a colon. */
const STANDING = /^(instructions|skill)\.md[. ]*(:.*)?$/

/**
 * Whether later conversations obey a file as the user's own instruction: INSTRUCTIONS.md and skills. Any folder may
 * become a workspace, so the file names count everywhere.
 */
export const isStandingInstruction = ({ ownSkills }: Pick<Places, 'ownSkills'>, path: string): boolean =>
  STANDING.test(folded(basename(path))) || isInside(folded(ownSkills), folded(path))

/** `closed`: refused under every preset, since the account's folder holds conversations, settings and API keys. */
export function judgePath(
  places: Places,
  preset: PermissionPreset,
  mode: 'read' | 'write',
  path: string,
): 'yes' | 'ask' | 'closed' {
  const { home, workspace, skills } = places
  if (mode === 'read' && skills.some(folder => isInside(folder, path))) return 'yes'
  // The sibling folders belong to other accounts on this machine.
  const accounts = basename(dirname(home)) === 'accounts' ? dirname(home) : home
  if (isInside(accounts, path) && !isInside(join(home, 'workspace'), path)) return 'closed'
  if (preset === 'full-access') return 'yes'
  if (mode === 'write' && isStandingInstruction(places, path)) return 'ask'
  if (isInside(workspace, path)) return mode === 'read' || preset !== 'read-only' ? 'yes' : 'ask'
  return 'ask'
}
