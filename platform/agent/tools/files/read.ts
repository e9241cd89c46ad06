import { readdir, stat } from 'node:fs/promises'
import { basename } from 'node:path'
import type { ContentPart } from '#common/agent/events.ts'
import { Failure } from '#common/failure.ts'
import { MAX_MODEL_PICTURE_BYTES } from '#common/pictures.ts'
import { sheetsText } from '#common/table-text.ts'
import { readCapped } from '#platform/node/index.ts'
import { wordText } from './documents.ts'
import { extensionOf, MAX_FILE_BYTES, pictureOf } from './kinds.ts'
import { readWorkbook } from './tables.ts'
import { decodeText, excerpt } from './text.ts'

const MAX_NAMES = 500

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
  const names = entries.map(entry => (entry.isDirectory() ? `${entry.name}/` : entry.name)).sort()
  if (!names.length) return '（空文件夹）'
  const more = names.length > MAX_NAMES ? `\n…（共 ${names.length} 项）` : ''
  return names.slice(0, MAX_NAMES).join('\n') + more
}

/** What a model can take in of a file or folder. */
export async function readForModel(path: string, part: { offset?: number; limit?: number }): Promise<ContentPart[]> {
  const text = (whole: string): ContentPart[] => [{ type: 'text', text: whole }]
  const status = await stat(path)
  if (status.isDirectory()) return text(await folderText(path))
  if (!status.isFile()) throw new Failure(UNKNOWN)
  if (status.size === 0) throw new Failure('这个文件是空的')
  const bytes = await readCapped(path, MAX_FILE_BYTES)
  if (!bytes) throw new Failure('这个文件超过 20 MB，不能读取。请只保留需要的部分再试')

  const mediaType = pictureOf(bytes)
  if (mediaType && bytes.length > MAX_MODEL_PICTURE_BYTES)
    throw new Failure('这张图片太大，看不了。请缩小到 3 MB 以内，或者截图发来')
  if (mediaType) return [{ type: 'image', path, mediaType, name: basename(path) }]
  const extension = extensionOf(path)
  if (extension === '.xlsx' || extension === '.xlsm') return text(excerpt(sheetsText(await readWorkbook(bytes)), part))
  if (extension === '.docx') return text(excerpt(await wordText(bytes), part))
  const refusal = CLOSED.find(([pattern]) => pattern.test(extension))?.[1]
  if (refusal) throw new Failure(refusal)
  const utf16 = bytes[0] === 0xff && bytes[1] === 0xfe
  if (!utf16 && bytes.subarray(0, 8192).includes(0)) throw new Failure(UNKNOWN)
  return text(excerpt(decodeText(bytes), part))
}
