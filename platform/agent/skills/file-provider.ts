import { lstat, readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { codeOf, Failure } from '#common/failure.ts'
import { ifExists } from '#platform/node/index.ts'
import type { HostContext, SkillCandidate, SkillControl, SkillProvider } from '../contract.ts'

export const skillFile = 'SKILL.md'
const MAX_CHARACTERS = 200_000

type SkillText = { name: string; description: string; body: string }

/** A value of the YAML front matter: plain, in quotes, or the indented lines below a `|` or `>`. */
function fieldText(first: string, below: string): string {
  if (/^[|>][+-]?$/.test(first)) {
    const lines = below.split('\n').map(line => line.trim())
    return lines.filter(Boolean).join(first.startsWith('|') ? '\n' : ' ')
  }
  if (first.startsWith('"')) {
    try {
      return String(JSON.parse(first))
    } catch {}
  }
  return first.replace(/^'(.*)'$/, (_, inner: string) => inner.replaceAll("''", "'"))
}

/** Parses a SKILL.md: front matter with name and description, then the instructions. Null when it has no such form. */
export function parseSkill(text: string): SkillText | null {
  const [, head, body] = /^\ufeff?---\r?\n(.*?)\r?\n---[ \t]*(?:\r?\n|$)(.*)$/s.exec(text) ?? []
  if (head === undefined || body === undefined) return null
  const fields = new Map<string, string>()
  for (const [, key = '', first = '', below = ''] of head.matchAll(
    /^([\w-]+):[ \t]*(.*)((?:\r?\n(?:[ \t]+.*|(?=\r?\n)))*)/gm,
  ))
    fields.set(key, fieldText(first.trim(), below))
  const name = fields.get('name')
  const description = fields.get('description')
  return name && description && body.trim() ? { name, description, body: body.trim() } : null
}

async function readSkill(folder: string): Promise<SkillText> {
  const path = join(folder, skillFile)
  // No symbolic links: one could lead to a file that the helper may write without asking.
  const isOwn = (await lstat(path)).isFile()
  const text = isOwn ? await readFile(path, 'utf8') : ''
  const skill = text.length > MAX_CHARACTERS ? null : parseSkill(text)
  if (!skill) throw new Failure('这个技能的说明文件已损坏，不能使用。可以不用它，直接把要求说清楚')
  return skill
}

/** The folder of the user's own skills, the same for every workspace. */
export const ownSkillsOf = (home: string) => join(home, 'workspace', 'skills')

type FileSkillOptions = {
  providerName: string
  /** Adds the user's own skills. */
  includeDefaultRoots?: boolean
  bundledSkillDir?: string
  /** Accepted for compatibility and ignored: folders are read when the list is asked for. */
  watch?: boolean
}

/** Offers the skills below a folder: each is a subfolder with a SKILL.md, named by the skill's id. */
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
            // Without a SKILL.md (the error has a code) the folder is no skill. A damaged one is listed as such.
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
