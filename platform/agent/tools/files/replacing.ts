import { readFileSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { Failure } from '#common/failure.ts'
import { createFile, ifExists, readCapped, underFreeName, writeAtomic } from '#platform/node/index.ts'
import type { Execution } from '../../contract.ts'
import { digestOf } from '../text.ts'
import { extensionOf, isReadOnly, MAX_FILE_BYTES } from './kinds.ts'
import { knowledgeOf } from './known.ts'
import type { RunTask } from './run-task.ts'

/** Replaces a file, unless its bytes have changed since `former` was read: the user may just have saved it. */
export const replaceFile = (path: string, content: Uint8Array, former: Uint8Array): Promise<void> =>
  writeAtomic(path, content, {
    shared: true,
    check() {
      if (!readFileSync(path).equals(former)) throw new Failure('这个文件刚刚被改动，没有写入。请重新读取后再试')
    },
  })

export const READ_ONLY = '这个文件是只读的，没有修改。要改的话，请用户先取消它的“只读”'

type Target = {
  path: string
  /** The file counts only under its name, and takes the place of any other. */
  isNamed: boolean
  /** The content of a new file. */
  content: Uint8Array
  /** The content that takes the place of another. */
  contentFor(former: Uint8Array): Uint8Array
  runTask: RunTask
  exec: Execution
}

/** What a new workbook would lack of the one in its place. Null: that can't be told. */
async function lossesOf(former: Uint8Array, { path, content, runTask, exec }: Target): Promise<string[] | null> {
  if (extensionOf(path) !== '.xlsx') return []
  const losses = await runTask('losses', { former, made: content }, exec.signal).catch(() => null)
  exec.signal.throwIfAborted()
  return losses
}

/**
 * Saves what the model has written, and returns where. It takes the place of a file only if the model knows all of that,
 * and nothing that a new workbook lacks gets lost; `losses` names the latter. Otherwise it gets a free name.
 */
export async function saveWritten(target: Target): Promise<{ saved: string; losses: string[] }> {
  const { path, isNamed, content, contentFor, exec } = target
  await mkdir(dirname(path), { recursive: true })
  if (isNamed) {
    if (await ifExists(isReadOnly(path))) throw new Failure(READ_ONLY)
    await writeAtomic(path, content, { shared: true })
    return { saved: path, losses: [] }
  }
  // Null: there is none, or one that is too large to be known.
  const former = await ifExists(readCapped(path, MAX_FILE_BYTES))
  const knowledge = former && knowledgeOf(exec.agent.session.snapshotEvents(), path, former)
  const losses = former && knowledge !== 'written' ? await lossesOf(former, target) : []
  const isKnown = former?.length === 0 || (knowledge && losses?.length === 0)
  if (former && isKnown && !(await isReadOnly(path))) {
    const changed = contentFor(former)
    await replaceFile(path, changed, former)
    exec.know({ path, digest: digestOf(changed) })
    return { saved: path, losses: [] }
  }
  const saved = await underFreeName(path, free => createFile(free, content, { shared: true }))
  exec.know({ path: saved, digest: digestOf(content) })
  return { saved, losses: losses ?? [] }
}
