/** The entry of the process that reads and writes documents: `run-task.ts` starts it, gives it one task and ends it. */
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads'
import { Failure, messageOf } from '#common/failure.ts'
import { sheetsText } from '#common/table-text.ts'
import { decodeText } from '#common/text-encoding.ts'
import { readCapped } from '#platform/node/index.ts'
import { excerpt, excerptOf, type FileExcerpt, type Part } from '../text.ts'
import { htmlText, readWorkbook, wordText, writeWorkbook } from './documents.ts'
import { MAX_FILE_BYTES, TOO_LARGE } from './kinds.ts'
import { lossesOf } from './workbook-loss.ts'

type Source = { path: string; part: Part }

async function read({ path, part }: Source, textOf: (bytes: Buffer) => string | Promise<string>): Promise<FileExcerpt> {
  const bytes = await readCapped(path, MAX_FILE_BYTES)
  if (!bytes) throw new Failure(TOO_LARGE)
  return excerptOf(bytes, await textOf(bytes), part)
}

/** The files below a folder whose names match. Some patterns backtrack without end on a long name. */
async function namesBelow(folder: string, pattern: string): Promise<string[]> {
  const { glob } = await import('tinyglobby')
  return glob(pattern, {
    cwd: folder,
    ignore: ['**/node_modules/**', '**/.git/**'],
    absolute: true,
    caseSensitiveMatch: false,
    dot: false,
    expandDirectories: false,
    followSymbolicLinks: false,
  })
}

export const tasks = {
  text: (source: Source) => read(source, decodeText),
  word: (source: Source) => read(source, wordText),
  sheets: (source: Source) => read(source, async bytes => sheetsText(await readWorkbook(bytes))),
  page: async ({ html, part }: { html: string; part: Part }) => excerpt(await htmlText(html), part).text,
  workbook: ({ text }: { text: string }): Promise<Uint8Array> => writeWorkbook(text),
  losses: async ({ former, made }: { former: Uint8Array; made: Uint8Array }) => lossesOf(former, made),
  names: ({ folder, pattern }: { folder: string; pattern: string }) => namesBelow(folder, pattern),
}

type Value = string | string[] | Uint8Array | FileExcerpt
export type Tasks = typeof tasks
export type Task = { [Name in keyof Tasks]: { name: Name; input: Parameters<Tasks[Name]>[0] } }[keyof Tasks]
/** `sentence` is a message for the user; `error` comes from a library. */
export type Outcome = { value: Value } | { sentence: string } | { error: string }

async function outcomeOf({ name, input }: Task): Promise<Outcome> {
  const work = tasks[name] as (input: unknown) => Promise<Value>
  return work(input).then(
    value => ({ value }),
    error => (error instanceof Failure ? { sentence: error.message } : { error: messageOf(error) }),
  )
}

if (isMainThread) {
  // A busy library blocks its thread's event loop. This one stays free to notice that the host was killed.
  process.once('disconnect', () => process.exit())
  process.once('message', (task: Task) => {
    const worker = new Worker(new URL(import.meta.url), { workerData: task })
    worker.once('message', (outcome: Outcome) => process.send?.(outcome, () => process.exit()))
  })
} else parentPort?.postMessage(await outcomeOf(workerData))
