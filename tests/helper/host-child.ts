/*
 * Builds a test's plugin into an account's home, forks the helper's host process on that home and
 * plays its partner over the IPC channel. installPlugin runs first, because the overlay path it
 * returns is an argument of the fork. startChild then answers the child's context and model
 * messages, and it returns once the child has sent its URL and the sign-in there is done. The
 * requests and output arrays it hands back are live and go on filling while the test runs.
 */
import { type ChildProcess, fork } from 'node:child_process'
import { mkdir, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { rolldown } from 'rolldown'
import type { ChildMessage, MainMessage } from '#common/agent/channel.ts'
import { launchEnvironment, runtimeExecutable } from '#main/helper/runtime.ts'
import { signIn } from '#platform/agent/testing/caller.ts'
import { eventsOf, type ModelRequest, type Said } from '#platform/agent/testing/model.ts'
import { dist } from '../support/program.ts'

const built = resolve(dist)
const runtime = join(built, `harness-runtime/${process.platform}-${process.arch}`)

/** Installs a test's plugin into an account's home; returns the patch file that mounts it. */
export async function installPlugin(home: string, source: string, modules: readonly string[]): Promise<string> {
  const folder = join(home, 'profiles/morvia/packages/@shop/contract')
  await mkdir(folder, { recursive: true })
  for (const name of modules) {
    // Each module becomes one file of its own, so code that two modules share is copied into both
    // bundles.
    const bundle = await rolldown({ input: join(source, `${name}.ts`), cwd: process.cwd(), platform: 'node' })
    await bundle.write({ file: join(folder, `${name}.mjs`), format: 'es', codeSplitting: false })
  }
  // The module index stands for the package itself: ['index', 'tools'] gives { '.': './index.mjs',
  // './tools': './tools.mjs' }.
  const exported = modules.map(name => [name === 'index' ? '.' : `./${name}`, `./${name}.mjs`])
  const manifest = { name: '@shop/contract', version: '1.0.0', exports: Object.fromEntries(exported), vav: {} }
  await writeFile(join(folder, 'plugin.json'), JSON.stringify(manifest))
  const overlay = join(home, 'overlay.yml')
  // JSON is also valid YAML, so no YAML writer is needed for this file.
  await writeFile(overlay, JSON.stringify([{ insert: [{ id: 'shop-contract', name: '@shop/contract' }] }]))
  return overlay
}

/** The child process that runs an account's helper. */
export const forkHost = (home: string, overlay: string): ChildProcess =>
  fork(join(built, 'harness-host/host-entry.mjs'), [runtime, overlay], {
    cwd: join(home, 'workspace'),
    env: launchEnvironment(home, { root: runtime, desktop: process.execPath, entry: null }),
    execPath: runtimeExecutable(runtime),
    execArgv: ['--expose-internals'],
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  })

/** Starts the child process and waits until it is ready. The test plays the main process. */
export async function startChild(home: string, overlay: string, answer: (request: ModelRequest, call: number) => Said) {
  // The folder is the child's working directory, and a fork into a missing directory fails.
  await mkdir(join(home, 'workspace'), { recursive: true })
  const requests: ModelRequest[] = []
  const open = new Map<string, string[]>()
  const output: string[] = []
  const child = forkHost(home, overlay)
  // The close event comes after the output streams have ended, so the error below can quote all
  // that was printed. The code is null when a signal ended the child.
  const ended = new Promise<number | null>(done => child.once('close', done))
  for (const stream of [child.stdout, child.stderr]) stream?.on('data', part => output.push(String(part)))
  const send = (message: MainMessage) => void (child.connected && child.send(message))
  const chunk = (events: readonly string[]) => Buffer.from(events.join('')).toString('base64')

  const url = await new Promise<string>((ready, failed) => {
    // Once the URL has arrived this rejection has no effect, because a promise settles once.
    ended.then(code => failed(new Error(`The child ended with ${code}\n${output.join('')}`)))
    child.on('message', (message: ChildMessage) => {
      if (message.kind === 'ready') ready(message.url)
      else if (message.kind === 'context')
        send({ kind: 'context-response', requestId: message.requestId, context: { categories: [], brandAssets: [] } })
      else if (message.kind === 'model') {
        const { requestId } = message
        requests.push(JSON.parse(message.body))
        // The request is recorded first, so the first call has number 1. The body is parsed again
        // so that a change made by answer doesn't reach the recorded copy.
        const said = answer(JSON.parse(message.body), requests.length)
        const words = typeof said === 'string' ? { text: said } : said
        const { first, rest } = eventsOf(words)
        send({ kind: 'model-response', requestId, status: 200, chunk: chunk(first) })
        // A held answer has sent its first part without done, so the child goes on waiting.
        if ('hold' in words) open.set(requestId, rest)
        else send({ kind: 'model-response', requestId, chunk: chunk(rest), done: true })
      }
    })
  })

  return {
    ...(await signIn(url)),
    requests,
    /** Ends the held answers before they are complete. */
    breakOff() {
      // The stored rest isn't sent: done arrives straight after the first part.
      for (const requestId of open.keys()) send({ kind: 'model-response', requestId, done: true })
      open.clear()
    },
    send,
    async kill() {
      child.kill('SIGKILL')
      await ended
    },
    ended,
    output,
  }
}
