import { createReadStream } from 'node:fs'
import { mkdir, readdir, readFile, stat } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { buffer } from 'node:stream/consumers'
import type { ContentPart } from '#common/agent/events.ts'
import { fileTools } from '#common/agent/names.ts'
import { Failure } from '#common/failure.ts'
import { decodeText } from '#common/text-encoding.ts'
import { readCapped, writeAtomic } from '#platform/node/index.ts'
import { defineTool, type HostPlugin } from '../../contract.ts'
import { createAccess, shownPath } from '../access/index.ts'
import { excerpt, type Part } from '../text.ts'
import { extensionOf, isPacked, MAX_FILE_BYTES, pictureOf, TOO_LARGE, unseenBecause, withFile } from './kinds.ts'
import { replacePassage } from './passages.ts'
import { createTaskRunner, type RunTask } from './run-task.ts'

const MAX_NAMES = 500
const HEAD_BYTES = 8192
/** Longer texts are split into lines by the reader process: here they would block the host. */
const MAX_TEXT_HERE = 1024 * 1024

/** Common formats that can't be read, with the advice for each. */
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

/** The content of a file or folder as the model gets it. */
async function readForModel(
  path: string,
  { offset, limit }: Part,
  { runTask, signal }: { runTask: RunTask; signal: AbortSignal },
): Promise<ContentPart[]> {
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
  if (extension === '.xlsx' || extension === '.xlsm') return text(await runTask('sheets', { path, part }, signal))
  if (extension === '.docx') return text(await runTask('word', { path, part }, signal))
  const refusal = CLOSED.find(([pattern]) => pattern.test(extension))?.[1]
  if (refusal) throw new Failure(refusal)
  const utf16 = head[0] === 0xff && head[1] === 0xfe
  if (!utf16 && head.includes(0)) throw new Failure(UNKNOWN)
  if (status.size > MAX_TEXT_HERE) return text(await runTask('text', { path, part }, signal))
  return text(excerpt(decodeText(await readFile(path)), part))
}

const path = { type: 'string', required: true, minLength: 1, maxLength: 1000 } as const

const LARGEST_EDITED = 5 * 1024 * 1024

/** Adds a byte order mark to CSV files: without it Chinese office programs assume another encoding. */
const forDisk = (target: string, text: string) =>
  extensionOf(target) === '.csv' ? `\ufeff${text.replace(/^\ufeff/, '')}` : text

async function save(target: string, content: string | Uint8Array) {
  await mkdir(dirname(target), { recursive: true })
  await writeAtomic(target, content, { shared: true })
}

export const toolFs: HostPlugin = {
  name: 'tool-fs',
  inject: ['tools', 'skills', 'environment', 'permissionPresets', 'interactions'],
  apply(ctx) {
    const access = createAccess(ctx)
    const runTask = createTaskRunner(ctx)
    const tools = ctx.use('tools')

    tools.register(
      defineTool<{ path: string; offset?: number; limit?: number }, ContentPart[]>({
        name: fileTools.read,
        label: '读取文件',
        description:
          '读取工作文件夹中的文件：文字、CSV、Excel（.xlsx，按工作表给出逗号分隔的内容）、Word（.docx）和图片。给出文件夹时列出其中的内容。较长的文件分段读取。',
        parameters: {
          path: { ...path, description: '相对工作文件夹的路径，或绝对路径' },
          offset: { type: 'integer', minimum: 1, description: '从第几行开始，默认 1' },
          limit: { type: 'integer', minimum: 1, maximum: 10_000, description: '最多读取多少行，默认 2000' },
        },
        output: { render: (_, parts) => parts },
        async execute(args, exec) {
          const real = await access.toRead(args.path, exec)
          return withFile(args.path, () => readForModel(real, args, { runTask, signal: exec.signal }))
        },
      }),
    )

    tools.register(
      defineTool<{ path: string; content: string }, string>({
        name: 'write',
        label: '写入文件',
        description:
          '新建或整份替换一个文件。名称以 .xlsx 结尾时生成真正的 Excel 表格：content 写逗号分隔的行，第一行是表头，含逗号的内容加双引号；多个工作表时每个前面加一行“【工作表：名称】”。其它名称按文字写入（.md、.csv、.txt、.html 等），不能生成 Word、PDF 或图片。写好后用 present 交给用户。',
        parameters: {
          path: { ...path, description: '相对工作文件夹的路径，用看得懂的中文文件名' },
          content: { type: 'string', required: true, maxLength: 2_000_000, description: '完整内容' },
        },
        async execute({ path: wanted, content }, exec) {
          const workbook = extensionOf(wanted) === '.xlsx'
          if (!workbook && isPacked(wanted))
            throw new Failure('不能生成这种格式。可以写成 .xlsx 表格，或 .md、.txt、.csv、.html 等文字文件')
          const target = await access.toWrite(wanted, exec, content)
          exec.signal.throwIfAborted()
          await withFile(wanted, async () =>
            save(
              target,
              workbook ? await runTask('workbook', { text: content }, exec.signal) : forDisk(target, content),
            ),
          )
          return `已写入 ${shownPath(exec.agent.session.workspace, target)}`
        },
      }),
    )

    tools.register(
      defineTool<{ path: string; old_text: string; new_text: string; all?: boolean }, string>({
        name: 'edit',
        label: '修改文件',
        description:
          '把文字文件中的一段原文换成新内容。原文必须与文件完全一致，并且只出现一次（除非 all 为 true）。表格（.xlsx）请先读取，再用 write 整份写入。',
        parameters: {
          path: { ...path, description: '相对工作文件夹的路径，或绝对路径' },
          old_text: { type: 'string', required: true, minLength: 1, description: '要替换的原文，带足前后文' },
          new_text: { type: 'string', required: true, description: '新内容' },
          all: { type: 'boolean', description: '替换所有出现的地方' },
        },
        async execute({ path: wanted, old_text: before, new_text: after, all = false }, exec) {
          if (isPacked(wanted)) throw new Failure('只能修改文字文件。表格请先读取，再用 write 整份写入')
          const target = await access.toWrite(wanted, exec, after)
          return withFile(wanted, async () => {
            const bytes = await readCapped(target, LARGEST_EDITED)
            if (!bytes) throw new Failure('这个文件超过 5 MB，不能修改。可以写一份新的')
            const { changed, found } = replacePassage(bytes, { before, after, all })
            exec.signal.throwIfAborted()
            await save(target, changed)
            return `已修改 ${shownPath(exec.agent.session.workspace, target)}${found > 1 ? `（${found} 处）` : ''}`
          })
        },
      }),
    )
  },
}
