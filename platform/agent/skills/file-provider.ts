import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { codeOf } from '#common/failure.ts'
import { ifExists } from '#platform/node/index.ts'
import type { HostContext, SkillCandidate, SkillControl, SkillProvider } from '../contract.ts'
import { readSkill } from './skill-file.ts'

/** Where users keep skills of their own, whichever folder a conversation works in. */
export const ownSkillsOf = (home: string) => join(home, 'workspace', 'skills')

type FileSkillOptions = {
  providerName: string
  /** Also the user's own. */
  includeDefaultRoots?: boolean
  bundledSkillDir?: string
  /** Accepted for the form's sake: a folder is read when the list is asked for. */
  watch?: boolean
}

/** Offers the skills of a folder: each is a folder of its own, named by the skill's id, with a SKILL.md. */
export class FileSystemSkillProvider implements SkillProvider {
  private readonly roots: readonly string[]

  constructor(
    ctx: HostContext,
    _control: SkillControl,
    { includeDefaultRoots = true, bundledSkillDir }: FileSkillOptions,
  ) {
    const own = () => [ownSkillsOf(ctx.use('environment').home)]
    this.roots = [...(bundledSkillDir ? [bundledSkillDir] : []), ...(includeDefaultRoots ? own() : [])]
  }

  async list(): Promise<SkillCandidate[]> {
    const found: SkillCandidate[] = []
    for (const root of this.roots) {
      const entries = (await ifExists(readdir(root, { withFileTypes: true }))) ?? []
      const read = entries
        .filter(entry => entry.isDirectory())
        .map(async ({ name: id }) => {
          const folder = join(root, id)
          try {
            const { name, description } = await readSkill(folder)
            return [{ id, name, description, folder }]
          } catch (error) {
            // A folder without instructions is none; a damaged skill says so where it would be picked.
            return codeOf(error) ? [] : [{ id, name: id, description: '说明文件已损坏，暂时不能使用', folder }]
          }
        })
      found.push(...(await Promise.all(read)).flat())
    }
    return found
  }

  async get({ folder }: SkillCandidate): Promise<{ content: string } | undefined> {
    return folder === undefined ? undefined : { content: (await readSkill(folder)).body }
  }

  dispose(): void {}
}
