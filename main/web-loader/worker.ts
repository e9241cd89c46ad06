/** Runs the resource store in a worker thread, since hashing a whole release would block the main thread. */
import { parentPort, workerData } from 'node:worker_threads'
import { messageOf } from '#common/failure.ts'
import type { ResourceStore } from '../web-resources/records.ts'
import { createResourceStore, type StoreOptions } from '../web-resources/store.ts'

/** `id` pairs a reply with its request: they may come back in any order. */
export type Request = { id: number; operation: string; args?: unknown[] }
export type Reply = { id: number; value?: unknown; error?: string }

const OPERATIONS: readonly (keyof ResourceStore)[] = [
  'begin',
  'status',
  'check',
  'confirm',
  'reject',
  'defer',
  'restoreBuiltin',
  'prune',
  'release',
]

const store: ResourceStore = createResourceStore(workerData as StoreOptions)

async function run({ operation, args = [] }: Request): Promise<unknown> {
  const name = OPERATIONS.find(known => known === operation)
  if (!name) throw new Error('INVALID_OPERATION')
  return (store[name] as (...args: unknown[]) => unknown)(...args)
}

parentPort?.on('message', async (request: Request) => {
  const reply = await run(request).then(
    (value): Reply => ({ id: request.id, value }),
    (error): Reply => {
      const code = messageOf(error)
      // Any other message may name files or URLs.
      return { id: request.id, error: /^[A-Z_]+$/.test(code) ? code : 'RESOURCE_OPERATION_FAILED' }
    },
  )
  parentPort?.postMessage(reply)
})
