import { Worker } from 'node:worker_threads'
import { pendingTable } from '#common/queues.ts'
import { pause } from '#common/waiting.ts'
import type { ResourceStore } from '../web-resources/records.ts'
import type { StoreOptions } from '../web-resources/store.ts'
import type { Reply, Request } from './worker.ts'

const POLL_MS = 20

export type ResourceClient = {
  call<Name extends keyof ResourceStore>(
    operation: Name,
    ...args: Parameters<ResourceStore[Name]>
  ): Promise<Awaited<ReturnType<ResourceStore[Name]>>>
  close(): Promise<void>
  /** Resolves once no call is running, including calls that are made meanwhile. */
  whenIdle(): Promise<void>
}

/** Starts the resource worker and calls its store. A stopped worker isn't restarted. */
export function createClient(worker: string, options: StoreOptions): ResourceClient {
  // Not inherited: Node's flags, such as preloaded scripts, are meant for the main thread.
  const thread = new Worker(worker, { workerData: options, execArgv: [] })
  const calls = pendingTable<never>()
  let closed = false
  const stopped = () => new Error('RESOURCE_WORKER_STOPPED')
  function end(error: Error) {
    closed = true
    calls.failAll(error)
  }
  thread.on('message', ({ id, value, error }: Reply) => {
    if (error === undefined) calls.settle(id, value as never)
    else calls.fail(id, new Error(error))
  })
  thread.on('error', end)
  thread.on('exit', () => end(stopped()))

  return {
    async call(operation, ...args) {
      if (closed) throw stopped()
      const { id, answer } = calls.open()
      thread.postMessage({ id, operation, args } satisfies Request)
      return answer
    },
    async close() {
      closed = true
      await thread.terminate()
    },
    async whenIdle() {
      while (calls.size > 0) await pause(POLL_MS)
    },
  }
}
