import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { Failure } from '#common/failure.ts'
import type { HostContext } from '../../contract.ts'
import { commandEnvironment } from '../commands.ts'
import type { Outcome, Task, Tasks } from './reader.ts'

/** The built reader, beside the runtime's entry module. */
export const readerFile = 'documents.mjs'

const LONGEST_MS = 120_000
const MOST_MEMORY_MB = 1024
const NOT_DONE = '没有完成：内容太多，或者文件已损坏。请只保留需要的部分，或者另存一份再试'

/**
 * Runs a task of `reader.ts` in a child process. The libraries for documents are synchronous, and a few kilobytes can
 * keep them busy for minutes. So the host stays responsive, memory is limited, and a cancel just kills the process.
 */
export function createTaskRunner(ctx: HostContext) {
  return async <Name extends keyof Tasks>(
    name: Name,
    input: Parameters<Tasks[Name]>[0],
    signal: AbortSignal,
  ): Promise<Awaited<ReturnType<Tasks[Name]>>> => {
    signal.throwIfAborted()
    const file = join(ctx.use('environment').runtime, readerFile)
    const child = spawn(process.execPath, [`--max-old-space-size=${MOST_MEMORY_MB}`, file], {
      env: commandEnvironment(),
      stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
      serialization: 'advanced',
      windowsHide: true,
      killSignal: 'SIGKILL',
      timeout: LONGEST_MS,
      signal,
    })
    const outcome = await new Promise<Outcome | null>((resolve, reject) => {
      child.once('message', resolve)
      child.once('error', reject)
      child.once('close', () => resolve(null))
      child.send({ name, input } as Task, () => {})
    })
    if (outcome && 'value' in outcome) return outcome.value as Awaited<ReturnType<Tasks[Name]>>
    if (outcome && 'error' in outcome) console.error(`A document was not read: ${outcome.error}`)
    throw new Failure(outcome && 'sentence' in outcome ? outcome.sentence : NOT_DONE)
  }
}

export type RunTask = ReturnType<typeof createTaskRunner>
