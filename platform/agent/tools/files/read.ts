/*
 * Turns a path into content that a model can take in. A folder becomes a list of names. A file is
 * judged by its status, then its first bytes, then its extension, and the first test that fits
 * decides. Workbooks, Word documents and texts over 1 MiB are handed to `aside` together with the
 * caller's signal, while pictures and shorter texts are dealt with here. What can't be shown ends
 * in a `Failure` with advice for the user.
 */
import { createReadStream } from 'node:fs'
import { readdir, readFile, stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { buffer } from 'node:stream/consumers'
import type { ContentPart } from '#common/agent/events.ts'
import { Failure } from '#common/failure.ts'
import type { Aside } from './aside.ts'
import { extensionOf, MAX_FILE_BYTES, pictureOf, TOO_LARGE, unseenBecause } from './kinds.ts'
import { decodeText, excerpt, type Part } from './text.ts'

const MAX_NAMES = 500
/**
 * Enough of a file to recognise a picture and to look for zero bytes.
 */
const HEAD_BYTES = 8192
/** Taking a longer text apart would hold up everything else. */
const MAX_TEXT_HERE = 1024 * 1024

/** Formats that users bring and nothing here can open, with the way around. */
const CLOSED: [RegExp, string][] = [
  [/^\.(xls|et)$/, '这是旧版表格格式，不能读取。请用办公软件另存为 .xlsx 再发来'],
  [/^\.(doc|wps)$/, '这是旧版文档格式，不能读取。请用办公软件另存为 .docx 再发来'],
  [/^\.hei[cf]$/, '这是手机的 HEIC 照片，不能读取。请截图发来，或者另存为 JPG'],
  [/^\.pdf$/, '不能读取 PDF。请把需要的页面截图发来，或者复制其中的文字'],
  [/^\.pptx?$/, '不能读取演示文稿。请把需要的页面截图发来，或者复制其中的文字'],
]
const UNKNOWN = '不能读取这种格式。可以读取文字、CSV、Excel（.xlsx）、Word（.docx）和图片'

async function folderText(path: string): Promise<string> {
  const entries = await readdir(path, { withFileTypes: true })
  // The slash is added before sorting, so it takes part in the order.
  const names = entries.map(entry => (entry.isDirectory() ? `${entry.name}/` : entry.name)).sort()
  if (!names.length) return '（空文件夹）'
  const more = names.length > MAX_NAMES ? `\n…（共 ${names.length} 项）` : ''
  return names.slice(0, MAX_NAMES).join('\n') + more
}

/** What a model can take in of a file or folder. */
export async function readForModel(
  path: string,
  { offset, limit }: Part,
  { aside, signal }: { aside: Aside; signal: AbortSignal },
): Promise<ContentPart[]> {
  // Passes on the two fields alone, whatever else the caller's object holds.
  const part = { offset, limit }
  const text = (whole: string): ContentPart[] => [{ type: 'text', text: whole }]
  const status = await stat(path)
  if (status.isDirectory()) return text(await folderText(path))
  if (!status.isFile()) throw new Failure(UNKNOWN)
  if (status.size === 0) throw new Failure('这个文件是空的')
  if (status.size > MAX_FILE_BYTES) throw new Failure(TOO_LARGE)
  const head = await buffer(createReadStream(path, { end: HEAD_BYTES - 1 }))

  const mediaType = pictureOf(head)
  if (mediaType) {
    const unseen = await unseenBecause(await readFile(path))
    if (unseen) throw new Failure(unseen)
    return [{ type: 'image', path, mediaType, name: basename(path) }]
  }
  const extension = extensionOf(path)
  if (extension === '.xlsx' || extension === '.xlsm') return text(await aside('sheets', { path, part }, signal))
  if (extension === '.docx') return text(await aside('word', { path, part }, signal))
  // Comes before the look at zero bytes, so a known format gets its own advice.
  const refusal = CLOSED.find(([pattern]) => pattern.test(extension))?.[1]
  if (refusal) throw new Failure(refusal)
  // UTF-16 text holds zero bytes too: `A` is 41 00. Its byte order mark, FF FE, exempts it from
  // the test for binary content below.
  const utf16 = head[0] === 0xff && head[1] === 0xfe
  if (!utf16 && head.includes(0)) throw new Failure(UNKNOWN)
  if (status.size > MAX_TEXT_HERE) return text(await aside('text', { path, part }, signal))
  return text(excerpt(decodeText(await readFile(path)), part))
}
