import { mkdtempSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { DesktopShell, Page, Rect, View, Window } from '#platform/shell/index.ts'
import lock from './harness-lock.json' with { type: 'json' }
import { type AgentHostOptions, createHarness } from './index.ts'

/** A fake host child that speaks the real protocol; `article` requests choose its behaviour. */
const entry = `
import { createServer } from 'node:http'
import { appendFileSync } from 'node:fs'
appendFileSync(process.env.VAV_HOME + '/starts', process.pid + '\\n')
const received = []
process.on('message', message => {
  received.push(message)
  const { kind, requestId, input } = message
  if (kind === 'shutdown') process.exit(0)
  if (kind === 'credential') process.send({ kind: 'credential-response', requestId, configured: true })
  if (kind === 'mentor') process.send({ kind: 'mentor-response', requestId, value: { id: '0'.repeat(32) } })
  if (kind !== 'article') return
  const value = { environment: process.env, received }
  if (input.operation === 'request') process.send({ kind: 'article-response', requestId, value })
  if (input.operation === 'ask') for (const sent of JSON.parse(input.context)) process.send(sent)
  if (input.operation === 'ask') process.send({ kind: 'article-response', requestId, value })
})
const server = createServer((request, response) => {
  if (request.url === '/api/moved') response.writeHead(302, { location: '/' }).end()
  else response.end(JSON.stringify({ url: request.url, headers: request.headers }))
})
server.listen(0, '127.0.0.1', () => {
  process.send({ kind: 'progress', phase: 'profile' })
  process.send({ kind: 'ready', url: 'http://127.0.0.1:' + server.address().port + '/?token=secret' })
})
`

export const key = '12345678-1234-1234-1234-123456789abc'

/** A supervisor with a real child process and a fake shell that records its calls. */
export function startHarness(change: Partial<AgentHostOptions> = {}, hostEntry = entry) {
  // A new folder for each call, so tests don't share state. It serves as resources, user data,
  // download folder, runtime root and host root at once.
  const folder = mkdtempSync(join(tmpdir(), 'helper-test-'))
  const write = (name: string, text: string) => writeFileSync(join(folder, name), text)
  write('host-entry.mjs', hostEntry)
  // Built from the lock file and the running machine, so the manifest agrees with both wherever
  // the tests run.
  const manifest = { ...lock, upstreamSourceSha: lock.sourceSha, platform: process.platform, arch: process.arch }
  write('manifest.json', JSON.stringify(manifest))

  // The callbacks below read this object at each call, so a test can switch the user or raise the
  // generation while the harness runs.
  const account = { id: 'user-1', generation: 1 }
  // A growing record of calls, whereas `screen` holds just the latest state.
  const seen = { failures: [] as string[], sent: [] as [string, unknown][], views: 0, loads: [] as string[] }
  const screen = { view: null as View | null, area: null as Rect | null, visible: false, keyboard: 0 }
  const page = {
    url: '',
    closed: false,
    // Records the address and resolves at once; nothing is loaded, and `url` stays empty.
    async load(url: string) {
      seen.loads.push(url)
    },
    send: (event: string, value: unknown) => void seen.sent.push([event, value]),
    run: async () => undefined,
    addStyle: async () => {},
    mayNavigate() {},
    onNewWindow() {},
    onDownload() {},
    on: () => () => {},
    focus() {},
    close() {},
  } as unknown as Page
  const view: View = {
    page,
    // `Object.assign` changes the one `screen` object that tests hold, so they see the new state
    // without asking again.
    place: area => void Object.assign(screen, { area }),
    show: visible => void Object.assign(screen, { visible }),
    takeKeyboard: () => void screen.keyboard++,
    destroy() {},
  }
  const window = {
    closed: false,
    contentSize: () => ({ width: 1000, height: 700 }),
    add: (added: View) => void Object.assign(screen, { view: added }),
    remove: () => void Object.assign(screen, { view: null }),
  } as unknown as Window
  const shell = {
    program: { packaged: false, executable: process.execPath, entry: null, resources: folder },
    folders: { userData: folder },
    partition: () => ({
      allow() {},
      // The real `fetch`, so requests reach the HTTP server that the child runs on 127.0.0.1.
      fetch: (url: string) => fetch(url),
      cookies: async () => [{ name: 'session', value: 'one' }],
      clearCookies: async () => {},
      rest: async () => {},
    }),
    async createView() {
      // The same view is returned each time; the counter shows how often one was asked for.
      seen.views++
      return view
    },
  } as unknown as DesktopShell
  // For services a test doesn't expect to be called: a call rejects unless the test passes its own
  // version in `change`, which is spread last and wins.
  const unused = async () => {
    throw new Error('not expected')
  }
  const harness = createHarness({
    shell,
    window: () => window,
    identity: () => ({ id: account.id }),
    snapshot: () => ({ generation: account.generation, user: { id: account.id } }),
    mentorResources: unused,
    getContext: async () => ({ categories: [], brandAssets: null, secret: 'kept' }),
    assistantStream: unused,
    media: unused,
    onOpenCompanion: () => true,
    onOnboardingAction() {},
    onOpenContext() {},
    onFailure: message => void seen.failures.push(message),
    downloadFolder: async () => folder,
    runtimeRoot: folder,
    hostRoot: folder,
    executable: process.execPath,
    ...change,
  })
  return {
    harness,
    account,
    seen,
    screen,
    page,
    folder,
    /** Has the child send these messages, and returns what it has received by then. */
    async exchange(messages: object[]) {
      // The messages travel as JSON text in the `context` field; the child parses it and sends
      // each one as its own.
      const context = JSON.stringify(messages)
      const ask = {
        operation: 'ask',
        key,
        sessionId: key,
        instruction: '',
        context,
        allowSearch: false,
        referenceUrl: '',
      }
      // The child sends the messages before it answers the request, and the channel keeps their
      // order, so they have arrived when this resolves.
      await harness.wechatGrowth(ask)
      // Asks the child anew at each call, so a test can call it again for replies that came later.
      // The `article` requests are left out, as this helper itself causes them.
      const received = async () => {
        const value = (await harness.wechatGrowth({ operation: 'request', key })) as unknown as {
          received: { kind: string }[]
        }
        return value.received.filter(({ kind }) => kind !== 'article')
      }
      return { received }
    },
    async end() {
      // Comes before the removal, so the harness is reset while its folder still exists.
      await harness.reset()
      // The log file may still be written to.
      await rm(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
