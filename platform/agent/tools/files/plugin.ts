/*
 * Gives the model three tools for reading, writing and editing files. A call gets the path it may
 * use from `access` and then does its work inside `withFile`. What was read as text, written or
 * edited is reported through `exec.know`, and a later write relies on that knowledge to decide
 * whether it may take a file's place or needs another name. Workbooks, Word documents and long
 * texts go through `runTask` to a child process, so that the host isn't blocked; pictures and
 * shorter texts are handled here.
 */
import { isAscii } from 'node:buffer'
import { createReadStream } from 'node:fs'
import { readdir, readFile, stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { buffer } from 'node:stream/consumers'
import type { ContentPart } from '#common/agent/events.ts'
import { Failure } from '#common/failure.ts'
import { decodeText } from '#common/text-encoding.ts'
import { readCapped } from '#platform/node/index.ts'
import { defineTool, type Execution, type HostPlugin } from '../../contract.ts'
import { createAccess, shownPath } from '../access/index.ts'
import { digestOf, excerptOf, type FileExcerpt, type Part } from '../text.ts'
import {
  extensionOf,
  HEAD_BYTES,
  isPacked,
  isReadOnly,
  isText,
  MAX_FILE_BYTES,
  pictureOf,
  TOO_LARGE,
  unseenBecause,
  withFile,
} from './kinds.ts'
import { replacePassage, replaceText } from './passages.ts'
import { READ_ONLY, replaceFile, saveWritten } from './replacing.ts'
import { createTaskRunner, type RunTask } from './run-task.ts'

const MAX_NAMES = 500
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
/**
 * Used both for things that aren't regular files, such as pipes, and for content that turns out
 * not to be text.
 */
const UNKNOWN = '不能读取这种格式。可以读取文字、CSV、Excel（.xlsx）、Word（.docx）和图片'

async function folderText(path: string): Promise<string> {
  const entries = await readdir(path, { withFileTypes: true })
  // A link to a folder gets no slash, since a directory entry describes the link itself. The order
  // is by character code.
  const names = entries.map(entry => (entry.isDirectory() ? `${entry.name}/` : entry.name)).sort()
  if (!names.length) return '（空文件夹）'
  // With 620 entries, the first 500 names are followed by a line that gives 620 as the total.
  const more = names.length > MAX_NAMES ? `\n…（共 ${names.length} 项）` : ''
  return names.slice(0, MAX_NAMES).join('\n') + more
}

/** The content of a file or folder as the model gets it. */
async function readForModel(
  path: string,
  { offset, limit }: Part,
  { runTask, exec }: { runTask: RunTask; exec: Execution },
): Promise<ContentPart[]> {
  const { signal } = exec
  // The tool passes its whole arguments, which also hold the path as the model gave it. Just these
  // two fields go on to the child process.
  const part = { offset, limit }
  const text = (whole: string): ContentPart[] => [{ type: 'text', text: whole }]
  // For text results alone: it records the digest and the lines that the model got to see. Folder
  // listings and pictures leave no such record.
  const shown = ({ text: whole, digest, lines }: FileExcerpt) => {
    exec.know({ path, digest, lines })
    return text(whole)
  }
  const status = await stat(path)
  if (status.isDirectory()) return text(await folderText(path))
  // Pipes and devices stop here, because reading one could wait forever or never end.
  if (!status.isFile()) throw new Failure(UNKNOWN)
  if (status.size === 0) throw new Failure('这个文件是空的')
  // Checked by size before any content is loaded, so a huge file costs no memory.
  if (status.size > MAX_FILE_BYTES) throw new Failure(TOO_LARGE)
  // `end` is inclusive, hence the minus one: this reads at most `HEAD_BYTES` bytes.
  const head = await buffer(createReadStream(path, { end: HEAD_BYTES - 1 }))

  // The content decides before the name does: a picture that is called notes.txt is still shown as
  // a picture.
  const mediaType = pictureOf(head)
  if (mediaType) {
    const unseen = await unseenBecause(await readFile(path))
    if (unseen) throw new Failure(unseen)
    // The part carries the path, not the bytes.
    return [{ type: 'image', path, mediaType, name: basename(path) }]
  }
  const extension = extensionOf(path)
  if (extension === '.xlsx' || extension === '.xlsm') return shown(await runTask('sheets', { path, part }, signal))
  if (extension === '.docx') return shown(await runTask('word', { path, part }, signal))
  // Must come before the text check, or these formats could end in the general refusal instead of
  // their own advice.
  const refusal = CLOSED.find(([pattern]) => pattern.test(extension))?.[1]
  if (refusal) throw new Failure(refusal)
  if (!isText(head)) throw new Failure(UNKNOWN)
  // A text of exactly 1 MiB is still split here; one byte more sends it to the child process.
  if (status.size > MAX_TEXT_HERE) return shown(await runTask('text', { path, part }, signal))
  const bytes = await readFile(path)
  return shown(excerptOf(bytes, decodeText(bytes), part))
}

/**
 * The schema that the tools' path parameters share; each tool adds its own description.
 */
const path = { type: 'string', required: true, minLength: 1, maxLength: 1000 } as const

const ONLY_TEXT = '只能修改文字文件。表格请先读取，再用 write 整份写入'
/**
 * The refusal in `edit` spells this limit out as 5 MB, so change both together.
 */
const LARGEST_EDITED = 5 * 1024 * 1024

/** Adds a byte order mark to CSV files: without it Chinese office programs assume another encoding. */
const forDisk = (target: string, text: string) =>
  extensionOf(target) === '.csv' ? `\ufeff${text.replace(/^\ufeff/, '')}` : text

/** A known file with a new text in its own form. A CSV file needs the mark as soon as it has Chinese letters. */
function rewritten(target: string, former: Uint8Array, text: string): Uint8Array | null {
  // Null passes through to `write`, which then falls back to the bytes it made for a new file.
  const changed = replaceText(former, text)
  // If the former file held `a,1` and the new text is `苹果,1`, the mark is added. A file that
  // already has a mark isn't ASCII, so it doesn't get a second one.
  const isFirst = changed && extensionOf(target) === '.csv' && isAscii(former) && !isAscii(changed)
  return isFirst ? Buffer.concat([Buffer.from('\ufeff'), changed]) : changed
}

/** What the model is told where a file that it doesn't know whole has kept its name. */
function savedAs(former: string, path: string, losses: readonly string[]): string {
  const told = `已另存为 ${path}，接着改请用这个名称。原有的 ${former} 没有改动`
  if (extensionOf(path) !== '.xlsx') return told
  // The list is also empty when the comparison failed, so without names the message says nothing
  // about losses.
  const lacks = losses.length ? [`新表格里没有原表的${losses.join('、')}`] : []
  return [told, ...lacks, '要沿用原名，请用户先把原来的文件改名'].join('。')
}

/** Checks whether a file of this name can be written. Returns whether it is a workbook. */
function isWorkbook(path: string): boolean {
  // `.xlsx` has to be let through before packed formats are refused. A refusal is thrown, so
  // `false` means that the content is written as text.
  if (extensionOf(path) === '.xlsx') return true
  if (isPacked(path)) throw new Failure('不能生成这种格式。可以写成 .xlsx 表格，或 .md、.txt、.csv、.html 等文字文件')
  return false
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
        name: 'read',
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
          return withFile(args.path, () => readForModel(real, args, { runTask, exec }))
        },
      }),
    )

    tools.register(
      defineTool<{ path: string; content: string }, string>({
        name: 'write',
        label: '写入文件',
        description:
          '新建一个文件，或整份替换你写过、或者完整读过的文件；其它同名文件原样留下，新的会另存。名称以 .xlsx 结尾时生成真正的 Excel 表格：content 写逗号分隔的行，第一行是表头，含逗号的内容加双引号；多个工作表时每个前面加一行“【工作表：名称】”。其它名称按文字写入（.md、.csv、.txt、.html 等），不能生成 Word、PDF 或图片。写好后用 present 交给用户。',
        parameters: {
          path: { ...path, description: '相对工作文件夹的路径，用看得懂的中文文件名' },
          content: { type: 'string', required: true, maxLength: 2_000_000, description: '完整内容' },
        },
        async execute({ path: wanted, content }, exec) {
          // Called for its refusal alone: a name that can't be written fails before access is
          // requested.
          isWorkbook(wanted)
          const path = await access.toWrite(wanted, exec, content)
          // The call may have been cancelled while access was being decided.
          exec.signal.throwIfAborted()
          return withFile(wanted, async () => {
            // A link may have another kind of name than its file.
            const workbook = isWorkbook(path) && (await runTask('workbook', { text: content }, exec.signal))
            // The content is complete before anything is saved, so a failed workbook task leaves
            // the disk as it was.
            const made = workbook || Buffer.from(forDisk(path, content))
            // `content` is for a new file and `contentFor` for replacing one. The latter prefers
            // the workbook, then the text in the former file's own form, then the plain bytes. An
            // emptied text still counts there, as an empty byte array is truthy.
            const { saved, losses } = await saveWritten({
              path,
              isNamed: await access.isStandingInstruction(path, exec),
              content: made,
              contentFor: former => workbook || rewritten(path, former, content) || made,
              runTask,
              exec,
            })
            const shown = (file: string) => shownPath(exec.agent.session.workspace, file)
            if (saved === path) return `已写入 ${shown(path)}`
            // Calls that follow may still use the old name, which belongs to the untouched file.
            // The model has to see the new name first.
            exec.dropRest('没有执行：前面的文件换了名称。请看清新的名称，再重新调用')
            return savedAs(shown(path), shown(saved), losses)
          })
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
          if (isPacked(wanted)) throw new Failure(ONLY_TEXT)
          const target = await access.toWrite(wanted, exec, after)
          // The name was checked above, but a link called notes.txt may lead to a packed file.
          if (isPacked(target)) throw new Failure('这个快捷链接指向的不是文字文件，不能修改')
          return withFile(wanted, async () => {
            if (await isReadOnly(target)) throw new Failure(READ_ONLY)
            const bytes = await readCapped(target, LARGEST_EDITED)
            if (!bytes) throw new Failure('这个文件超过 5 MB，不能修改。可以写一份新的')
            if (!isText(bytes)) throw new Failure(ONLY_TEXT)
            const { changed, found } = replacePassage(bytes, { before, after, all })
            // The last point at which a cancel keeps the file unchanged.
            exec.signal.throwIfAborted()
            // Passing the bytes that were searched makes the write fail if the file has changed
            // since, so newer content isn't overwritten.
            await replaceFile(target, changed, bytes)
            // Unlike a whole write, an edit reports the former digest too, which ties the new
            // content to what it was made from.
            exec.know({ path: target, digest: digestOf(changed), was: digestOf(bytes) })
            return `已修改 ${shownPath(exec.agent.session.workspace, target)}${found > 1 ? `（${found} 处）` : ''}`
          })
        },
      }),
    )
  },
}
