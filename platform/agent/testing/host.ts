import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { RemoteMethods } from '#common/agent/wire.ts'
import type { HostPlugin } from '../contract.ts'
import * as runtime from '../runtime.ts'
import { signIn } from './caller.ts'

export type TestHost = Awaited<ReturnType<typeof startTestHost>>

/**
 * The runtime without the program: an account home of its own, a model at `modelUrl`, and the given plugins.
 * `files` are written into the home first, so that a test can bring packages.
 */
export async function startTestHost({
  modelUrl,
  home,
  plugins = [],
  files = {},
  patch = [],
  runtimeRoot,
}: {
  modelUrl: string
  /** The home of an earlier host; `stop` doesn't remove it. */
  home?: string
  plugins?: readonly HostPlugin[]
  files?: Record<string, string>
  patch?: object[]
  /** A built runtime: the host then serves its page. */
  runtimeRoot?: string
}) {
  const folder = home ?? (await mkdtemp(join(tmpdir(), 'agent-host-')))
  for (const [name, content] of Object.entries(files)) {
    await mkdir(dirname(join(folder, name)), { recursive: true })
    await writeFile(join(folder, name), content)
  }
  const patchFile = join(folder, 'test.patch.yml')
  await writeFile(patchFile, JSON.stringify([{ id: 'llm-deepseek', config: { baseURL: modelUrl } }, ...patch]))

  const before = process.env.VAV_HOME
  process.env.VAV_HOME = folder
  await runtime.prepareProfile('test')
  if (before === undefined) delete process.env.VAV_HOME
  else process.env.VAV_HOME = before
  const clean = async () => {
    if (!home) await rm(folder, { recursive: true, force: true })
  }
  const running = await runtime
    .runProfile({
      environment: { ...process.env, VAV_HOME: folder, MORVIA_HARNESS_RUNTIME: runtimeRoot },
      profile: 'test',
      patchFiles: [patchFile],
      args: ['--no-open', '--port', '0'],
    })
    .catch(async error => {
      await clean()
      throw error
    })
  for (const plugin of plugins) await running.ctx.plugin(plugin, undefined).ready

  const address = running.ctx
    .use('connection')
    .authenticatedUrl(`http://127.0.0.1:${running.ctx.use('webServer').port}/`)
  const caller = await signIn(address)
  const call = <Name extends keyof RemoteMethods>(method: Name, request: RemoteMethods[Name][0]) =>
    caller.call<RemoteMethods[Name][1]>(method, request)

  return {
    ...running,
    home: folder,
    /** Opening it signs a browser in. */
    address,
    ...caller,
    call,
    /** Sends a prompt. Resolves when it is accepted; `settled` waits for the answer. */
    async say(sessionId: string, text: string, requestId = `request-${Math.random()}`) {
      await call('session/prompt', {
        sessionId,
        requestId,
        mode: 'queue',
        content: [{ type: 'text', text }],
        clientTimeZone: 'Asia/Shanghai',
      })
      return requestId
    },
    create: (sessionId: string, agentPreset = 'standard') =>
      call('session/create', { sessionId, workspaceId: 'default', agentPreset }),
    /** Waits until no turn runs any more, and returns the log. */
    async settled(id: string) {
      while (running.ctx.use('agents').get(id)?.running) await new Promise(resolve => setTimeout(resolve, 5))
      return (await running.ctx.use('sessionQuery').readSession(id)).events
    },
    async stop() {
      await running.shutdown(0)
      await clean()
    },
  }
}
