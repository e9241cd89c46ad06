import { lstat, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Failure } from '#common/failure.ts'

export const skillFile = 'SKILL.md'
const MAX_CHARACTERS = 200_000

type SkillText = { name: string; description: string; body: string }

/** A value of the head: plain, in quotes, or the indented lines below a `|` or `>`. */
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

/** A skill's head and its instructions; null where the text has no such form. */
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

export async function readSkill(folder: string): Promise<SkillText> {
  const path = join(folder, skillFile)
  // A link could lead to what the helper writes without asking.
  const isOwn = (await lstat(path)).isFile()
  const text = isOwn ? await readFile(path, 'utf8') : ''
  const skill = text.length > MAX_CHARACTERS ? null : parseSkill(text)
  if (!skill) throw new Failure('这个技能的说明文件已损坏，不能使用。可以不用它，直接把要求说清楚')
  return skill
}
