/*
 * Gives the model two tools, one that finds files by name and one that finds lines in text files.
 * Both get their starting point from `access`. `filesBelow` lets a child process match the names,
 * drops whatever is closed or leads outside the folder, and puts the newest first. The content
 * search then reads one file after another and tests its lines in a VM context, since it runs in
 * the host and needs a time limit. A search that starts at a single file skips the listing.
 */
import { realpath, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { createContext, Script } from 'node:vm'
import { Failure } from '#common/failure.ts'
import { decodeText } from '#common/text-encoding.ts'
import { readCapped } from '#platform/node/index.ts'
import type { Execution, HostPlugin } from '../../contract.ts'
import { defineTool } from '../../contract.ts'
import { type Access, createAccess, shownPath } from '../access/index.ts'
import { isInside } from '../access/paths.ts'
import { isText, withFile } from './kinds.ts'
import { createTaskRunner, type RunTask } from './run-task.ts'

/**
 * Caps the answer of `glob` alone; a content search goes through the whole list of files.
 */
const MOST_FILES = 200
const MOST_LINES = 200
const AT_ONCE = 200
/**
 * Larger files are skipped without a word in the result.
 */
const LARGEST_SEARCHED = 5 * 1024 * 1024
const LONGEST_LINE = 300
/** Time limit for one file: the search blocks the host, and some patterns backtrack without end. */
const FILE_MS = 500
/** Time limit for all files of a search together. */
const SEARCH_MS = 5000
/** Time limit for listing file names, enough for a whole disk. */
const NAMES_MS = 60_000
const TOO_SLOW = '这个匹配式太费时，请换成更简单的写法，或缩小文件范围'

/**
 * The files below a folder (a real path) whose names match, the newest first. Links to places outside are left out: the
 * user has to be asked for those.
 */
async function filesBelow(
  folder: string,
  pattern: string,
  { access, runTask, exec }: { access: Access; runTask: RunTask; exec: Execution },
): Promise<string[]> {
  // Refuses `../x`, `{a,../b}/c`, `/etc`, `~/x` and `C:x`, but lets `v1..2.txt` through, where the
  // dots are part of a name.
  if (/(^|[/\\{,(|])\.\.([/\\]|$)/.test(pattern) || /^([/\\~]|[a-z]:)/i.test(pattern))
    throw new Failure('匹配式只能指向所选文件夹之内，其它位置请用 path 指定')
  const late = AbortSignal.timeout(NAMES_MS)
  // Either signal ends the child process, and the error alone doesn't tell which one it was. Only
  // a timeout without a cancel by the user is blamed on the pattern.
  const found = await runTask('names', { folder, pattern }, AbortSignal.any([exec.signal, late])).catch(error => {
    throw late.aborted && !exec.signal.aborted ? new Failure(TOO_SLOW, { cause: error }) : error
  })
  const isClosed = await access.closedPaths(exec)
  const open: { path: string; at: number }[] = []
  const look = async (path: string) => {
    // Null for a broken link, or for a file that has gone since the listing.
    const real = await realpath(path).catch(() => null)
    // Tests the real path, because a link inside the folder may lead anywhere.
    if (!real || !isInside(folder, real) || isClosed(real)) return
    const status = await stat(real).catch(() => null)
    // Keeps the path as it was found, so a link appears under its own name. `join` just normalises
    // the separators.
    if (status?.isFile()) open.push({ path: join(path), at: status.mtimeMs })
  }
  // In chunks: the files of a whole disk at once would block the host.
  for (let from = 0; from < found.length; from += AT_ONCE) {
    exec.signal.throwIfAborted()
    await Promise.all(found.slice(from, from + AT_ONCE).map(look))
  }
  return open.sort((a, b) => b.at - a.at).map(({ path }) => path)
}

type Match = { path: string; line: number; text: string }

/** Finds the matching lines of a file. A VM context's timeout stops patterns that backtrack without end. */
function createSearcher(pattern: string) {
  let expression: RegExp
  try {
    // Without the `g` flag `test` keeps no position, so each line is searched from its start.
    expression = new RegExp(pattern, 'iu')
  } catch {
    throw new Failure('这个匹配式写错了。要找普通文字时，把其中的符号前面加上反斜杠')
  }
  // The script sees the fields of `world` as its globals, and its assignment to `found` can be
  // read there afterwards. It is compiled once and run for each file.
  const script = new Script('found = lines.flatMap((line, at) => (expression.test(line) ? [at] : []))')
  const world: { expression: RegExp; lines: string[]; found: number[] } = { expression, lines: [], found: [] }
  const context = createContext(world)
  // Shared by all calls of the returned function, so one searcher must serve one search.
  let left = SEARCH_MS
  return (lines: string[]): number[] => {
    world.lines = lines
    const from = performance.now()
    try {
      // The timeout has to be a positive whole number. With 120.4 ms left a file gets 121 ms, with
      // 3000 ms left it gets 500, and with nothing left it gets 1.
      script.runInContext(context, { timeout: Math.max(1, Math.ceil(Math.min(left, FILE_MS))) })
    } catch (error) {
      // One file that takes too long ends the whole search, and the matches found so far are
      // dropped.
      throw new Failure(TOO_SLOW, { cause: error })
    }
    left -= performance.now() - from
    return world.found
  }
}

async function grep(
  files: string[],
  pattern: string,
  signal: AbortSignal,
): Promise<{ matches: Match[]; more: boolean }> {
  const search = createSearcher(pattern)
  const matches: Match[] = []
  for (const path of files) {
    signal.throwIfAborted()
    // A file that can't be read is treated like one that is too large: the search goes on without
    // it.
    const bytes = await readCapped(path, LARGEST_SEARCHED).catch(() => null)
    if (!bytes || !isText(bytes)) continue
    const lines = decodeText(bytes).split(/\r?\n/)
    for (const at of search(lines)) {
      // Checked before adding, so `more` means that a 201st match exists. Exactly 200 matches
      // count as complete.
      if (matches.length === MOST_LINES) return { matches, more: true }
      matches.push({ path, line: at + 1, text: (lines[at] ?? '').trim().slice(0, LONGEST_LINE) })
    }
  }
  return { matches, more: false }
}

export const toolFsSearch: HostPlugin = {
  name: 'tool-fs-search',
  inject: ['tools', 'skills', 'environment', 'permissionPresets', 'interactions'],
  apply(ctx) {
    const access = createAccess(ctx)
    const runTask = createTaskRunner(ctx)
    const folder = { type: 'string', maxLength: 1000, description: '在哪个文件夹中找，默认是工作文件夹' } as const

    ctx.use('tools').register(
      defineTool<{ pattern: string; path?: string }, string>({
        name: 'glob',
        label: '查找文件',
        description: '按名称查找文件，例如“**/*.xlsx”或“**/*销售*”。最近修改的在前。',
        parameters: { pattern: { type: 'string', required: true, minLength: 1, maxLength: 300 }, path: folder },
        async execute({ pattern, path = '.' }, exec) {
          const root = await access.toRead(path, exec)
          const files = await withFile(path, () => filesBelow(root, pattern, { access, runTask, exec }))
          if (!files.length) return '没有找到符合的文件'
          const shown = files.slice(0, MOST_FILES).map(file => shownPath(exec.agent.session.workspace, file))
          // With 250 files, 200 are listed and the last line gives 250 as the total.
          return [...shown, ...(files.length > MOST_FILES ? [`…（共 ${files.length} 个）`] : [])].join('\n')
        },
      }),
    )

    ctx.use('tools').register(
      defineTool<{ pattern: string; path?: string; files?: string }, string>({
        name: 'grep',
        label: '搜索文件内容',
        description: '在文字文件中查找包含某段文字的行，不分大小写，可以用正则表达式。表格和 Word 文档请用 read。',
        parameters: {
          pattern: { type: 'string', required: true, minLength: 1, maxLength: 500 },
          path: folder,
          files: { type: 'string', maxLength: 300, description: '只看名称符合的文件，例如“**/*.md”' },
        },
        async execute({ pattern, path = '.', files = '**/*' }, exec) {
          const root = await access.toRead(path, exec)
          // When `path` is a file, it is searched directly and `files` has no effect.
          const single = (await stat(root).catch(() => null))?.isFile()
          const below = single
            ? [join(dirname(root), basename(root))]
            : await withFile(path, () => filesBelow(root, files, { access, runTask, exec }))
          const { matches, more } = await grep(below, pattern, exec.signal)
          if (!matches.length) return '没有找到'
          const lines = matches.map(
            ({ path: file, line, text }) => `${shownPath(exec.agent.session.workspace, file)}:${line}: ${text}`,
          )
          return [...lines, ...(more ? ['…（还有更多，请缩小范围）'] : [])].join('\n')
        },
      }),
    )
  },
}
