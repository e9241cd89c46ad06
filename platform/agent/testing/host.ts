import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { WebSocket } from 'ws'
import type { RemoteAnswer, RemoteMethods, SocketDown, SocketUp } from '#common/agent/wire.ts'
import type { HostPlugin } from '../contract.ts'
import * as runtime from '../runtime.ts'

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
  /** A home of an earlier host; removed by nobody but its owner. */
  home?: string
  plugins?: readonly HostPlugin[]
  files?: Record<string, string>
  patch?: object[]
  /** A built runtime, whose page is then served. */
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
  const running = await runtime.runProfile({
    environment: { ...process.env, VAV_HOME: folder, MORVIA_HARNESS_RUNTIME: runtimeRoot },
    profile: 'test',
    patchFiles: [patchFile],
    args: ['--no-open', '--port', '0'],
  })
  for (const plugin of plugins) await running.ctx.plugin(plugin, undefined).ready

  const origin = `http://127.0.0.1:${running.ctx.use('webServer').port}`
  const address = running.ctx.use('connection').authenticatedUrl(origin)
  const signedIn = await fetch(address, { redirect: 'manual' })
  const cookie = signedIn.headers.get('set-cookie')?.split(';')[0] ?? ''
  const headers = { Cookie: cookie, Origin: origin }

  async function call<Name extends keyof RemoteMethods>(
    method: Name,
    request: RemoteMethods[Name][0],
  ): Promise<RemoteMethods[Name][1]> {
    const body = { type: 'client-request', rpcId: '1', method, payload: { args: { request } } }
    const response = await fetch(`${origin}/api/${method}`, { method: 'POST', headers, body: JSON.stringify(body) })
    const { result } = (await response.json()) as RemoteAnswer
    if (!result.ok) throw Object.assign(new Error(result.error.message), { code: result.error.code })
    return result.value as RemoteMethods[Name][1]
  }

  return {
    ...running,
    home: folder,
    /** Signs a browser in. */
    address,
    origin,
    headers,
    call,
    /** Has the helper answer; settles at the end of the turn. */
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
    /** The log once no turn runs any more. */
    async settled(id: string) {
      while (running.ctx.use('agents').get(id)?.running) await new Promise(resolve => setTimeout(resolve, 5))
      return (await running.ctx.use('sessionQuery').readSession(id)).events
    },
    /** A page's socket. Unless it is silent, it acknowledges every list. */
    async socket({ silent = false } = {}) {
      const lists: SocketDown[] = []
      const socket = new WebSocket(`${origin.replace('http', 'ws')}/api/remote.mux`, { headers })
      const send = (message: SocketUp) => socket.send(JSON.stringify(message))
      socket.on('message', data => {
        const list = JSON.parse(String(data)) as SocketDown
        lists.push(list)
        if (!silent) send({ ack: list.id })
      })
      await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
      return { lists, send, close: () => socket.close() }
    },
    async stop() {
      await running.shutdown(0)
      if (!home) await rm(folder, { recursive: true, force: true })
    },
  }
}
