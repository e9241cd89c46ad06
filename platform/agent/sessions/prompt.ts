/*
 * Checks prompts, time zones and titles that arrive as unknown values, and derives a title from a
 * prompt's parts. The checks throw a RemoteError on bad input. A prompt is checked for shape, then
 * size, then on the disk, so attachments are looked up only for a well-formed one; it is returned
 * unchanged.
 */
import { realpath } from 'node:fs/promises'
import { basename, resolve } from 'node:path'
import type { ContentPart } from '#common/agent/events.ts'
import { isRecord } from '#common/checks.ts'
import { RemoteError } from '../remote.ts'
import { isInside } from '../tools/access/paths.ts'

const LONGEST_TEXT = 1_000_000
const LONGEST_TITLE = 30

const invalid = (message: string) => new RemoteError('gateway/arguments-invalid', message)

function isPart(value: unknown): value is ContentPart {
  if (!isRecord(value)) return false
  if (value.type === 'text') return typeof value.text === 'string'
  // An image may go without a name, a file may not.
  const named = typeof value.path === 'string' && (value.name === undefined || typeof value.name === 'string')
  if (value.type === 'image') return named && typeof value.mediaType === 'string'
  return value.type === 'file' && named && typeof value.name === 'string'
}

export function checkTimeZone(zone: unknown): void {
  try {
    // The constructor would accept undefined and take the system's zone; for an unknown name it
    // throws by itself.
    if (typeof zone !== 'string') throw new RangeError()
    new Intl.DateTimeFormat('en', { timeZone: zone })
  } catch {
    throw new RemoteError('session/invalid-time-zone', '时区无效')
  }
}

/** What a prompt may hold: words, and files that lie in the conversation's own folder. */
export async function checkContent(content: unknown, workspace: string): Promise<ContentPart[]> {
  if (!Array.isArray(content) || !content.every(isPart)) throw invalid('消息内容无效')
  // An attachment counts as 1, so it is enough alone, while blank text counts 0: “ hi ” with one
  // file gives 3.
  const said = content.reduce((sum, part) => sum + (part.type === 'text' ? part.text.trim().length : 1), 0)
  if (!said) throw invalid('请先输入内容')
  if (said > LONGEST_TEXT) throw invalid('消息太长，请把内容放进文件里再发送')
  // Root and attachments are both resolved, so a link in the folder is judged by where it leads.
  const root = await realpath(workspace).catch(() => workspace)
  for (const part of content) {
    if (part.type === 'text') continue
    const path = await realpath(resolve(workspace, part.path)).catch(() => null)
    if (path === null || path === root || !isInside(root, path))
      throw new RemoteError('session/attachment-invalid', `附件“${part.name ?? basename(part.path)}”已不在，请重新添加`)
  }
  return content
}

/** The beginning of the first prompt names the conversation. */
export function titleOf(content: readonly ContentPart[]): string {
  const words = content.map(part => (part.type === 'text' ? part.text : '')).join(' ')
  const line = words.replace(/[\s\0-\x1f\x7f-\x9f]+/g, ' ').trim()
  const file = content.find(part => part.type !== 'text')
  // Split by code points, so that the cut can't halve a surrogate pair: 31 become 30 and an
  // ellipsis. An attachment's name serves only when no words are left.
  const letters = [...(line || (file && 'name' in file ? (file.name ?? '') : ''))]
  return letters.length > LONGEST_TITLE ? `${letters.slice(0, LONGEST_TITLE).join('')}…` : letters.join('')
}

export function checkTitle(value: unknown): string {
  const title = typeof value === 'string' ? value.trim() : ''
  // Control characters are refused here, while titleOf turns them into spaces.
  if (!title || [...title].length > 80 || /[\0-\x1f\x7f-\x9f]/.test(title))
    throw new RemoteError('gateway/bad-request', '名称请输入 1–80 个字符')
  return title
}
