/*
 * Runs the client against a real worker thread. The worker is bundled once into a temporary
 * folder, which also holds the built-in page, and each test starts its own client from there. One
 * test keeps a call open on a feed that doesn't answer, to show that calls are independent and
 * that closing ends them.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { rolldown } from 'rolldown'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { encodeManifest } from '../web-resources/contract.ts'
import { manifestOf, testContract } from '../web-resources/fixture.ts'
import { serving } from '../web-resources/store/fixture.ts'
import { createClient, type ResourceClient } from './client.ts'

let folder: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'worker-'))
  const bundle = await rolldown({ input: 'main/web-loader/worker.ts', platform: 'node' })
  // One file without further chunks, because the thread is started from this path alone.
  await bundle.write({ file: join(folder, 'worker.mjs'), codeSplitting: false })
  await bundle.close()
  await writeFile(join(folder, 'index.html'), 'page')
})
afterAll(() => rm(folder, { recursive: true, force: true }))

const start = (artifactBase: string) => {
  // The same four bytes that `beforeAll` writes to index.html, so the manifest describes the file
  // on disk.
  const page = { path: 'index.html', bytes: Buffer.from('page') }
  const archive = { url: `${artifactBase}r.zip`, bytes: 1, sha256: '0'.repeat(64) }
  return createClient(join(folder, 'worker.mjs'), {
    root: join(folder, 'store'),
    builtinRoot: folder,
    builtinEnvelope: encodeManifest(manifestOf([page], { revision: 'builtin', archive })),
    config: { ...testContract, artifactBase, allowLoopback: true },
  })
}

test('the store answers from its own thread, each call for itself, until the thread ends', async () => {
  let asked = () => {}
  const reached = new Promise<void>(resolve => {
    asked = resolve
  })
  const base = await serving(() => asked())
  const client = start(base)
  // With no call open, this resolves at once.
  await client.whenIdle()
  // The feed doesn't answer; other calls must still work.
  const hanging = expect(client.call('check', `${base}current`)).rejects.toThrow('RESOURCE_WORKER_STOPPED')
  // Goes on only when the request has arrived, so the check is certainly under way during the
  // calls that follow.
  await reached
  expect(await client.call('begin', { stableOnly: true })).toMatchObject({ id: 'builtin', root: folder })
  await expect(client.call('confirm', 'a')).rejects.toThrow('NO_PENDING_TRIAL')
  await expect(client.call('check', 'no address')).rejects.toThrow('RESOURCE_OPERATION_FAILED')
  // The cast gets a name past the compiler that the store doesn't offer. The client sends it on
  // unchecked, so the refusal comes back as the worker's reply.
  const anything = client.call as (operation: string) => Promise<unknown>
  await expect(anything('prepare')).rejects.toThrow('INVALID_OPERATION')

  // Ending the thread fires "exit", which fails the calls still open. That is what settles
  // `hanging`.
  await client.close()
  await hanging
  await expect(client.call('status')).rejects.toThrow('RESOURCE_WORKER_STOPPED')
})

test('a worker that fails takes its calls with it', async () => {
  const client: ResourceClient = createClient(join(folder, 'missing.mjs'), {} as never)
  // The first call is open when loading the module fails and gets that error. The failure also
  // marks the client as closed, so the second is refused without being sent.
  await expect(client.call('status')).rejects.toThrow(/missing/)
  await expect(client.call('status')).rejects.toThrow('RESOURCE_WORKER_STOPPED')
})
