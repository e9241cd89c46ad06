/*
 * Starts one shell with one page and tries requests and scripts that must get nowhere. `knock`
 * comes from outside with raw HTTP, `show` loads a picture within the page, and `page.run` acts as
 * the page's own script. The tests share the page and the list of questions, so what one leaves
 * behind is seen by the next.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Page } from '../../index.ts'
import { bounds, html, startShell } from '../fixture.ts'

// Attacks by other programs on this machine, by other sites and by content within a page.

let setting: Awaited<ReturnType<typeof startShell>>
let page: Page
/**
 * The picture test expects this to be empty, so no test before it may call `desk.ask()`.
 */
const questions: string[] = []

beforeAll(async () => {
  setting = await startShell()
  const { shell, bridge } = setting
  shell.partition().serve('app', async () => html('page'))
  shell.answer('echo', (_, value) => value)
  shell.answerNow('question', () => questions.push('asked'))
  const window = await shell.createWindow({
    bounds,
    bridge: bridge(host =>
      host.expose('desk', {
        echo: (value: unknown) => host.invoke('echo', value),
        ask: () => host.ask('question'),
        // `in` follows the prototype chain, so a key planted on `Object.prototype` where this
        // function runs would show up in a new object.
        isClean: () => !('planted' in {}),
      }),
    ),
  })
  page = window.page
  await page.load('app://ui/')
})
afterAll(() => setting.end())

/** Sends a request to the shell's server from outside. Its port is readable in the browser's command line. */
function knock(host: string, path: string, headers = {}) {
  const children = readFileSync(`/proc/self/task/${process.pid}/children`, 'utf8').trim().split(' ')
  const commands = children.map(id => readFileSync(`/proc/${id}/cmdline`, 'utf8'))
  // Other test files may have left child processes.
  const port = commands.map(command => /localhost:80 127\.0\.0\.1:(\d+)/.exec(command)?.[1]).findLast(Boolean)
  // Resolves to the status of a plain answer, to 101 once an upgraded connection has closed, or to
  // `refused` if it breaks off without an answer. A server that kept the connection open after the
  // frame would leave this pending.
  return new Promise<number | 'refused' | undefined>(resolve => {
    request({ host: '127.0.0.1', port, path, agent: false, headers: { host, origin: `http://${host}`, ...headers } })
      .on('response', answer => resolve(answer.resume().statusCode))
      .on('upgrade', (_, stream) => {
        // A frame that declares a length of an exabyte.
        stream.on('close', () => resolve(101))
        stream.resume().write(Buffer.from([0x82, 0xff, 0x10, 0, 0, 0, 0, 0, 0, 0, 1, 2, 3, 4]))
      })
      .on('error', () => resolve('refused'))
      .end()
  })
}
const onLinux = test.runIf(process.platform === 'linux')
/**
 * Only `onerror` settles this promise, so the address has to answer with something that is no
 * picture. The event is replaced by 0, a plain value to hand back.
 */
const show = (address: string) =>
  page.run(`new Promise(onerror => Object.assign(new Image, { src: '${address}', onerror })).then(() => 0)`)

onLinux('a socket needs the secret address, and no frame on it ends the program', async () => {
  const upgrade = {
    connection: 'Upgrade',
    upgrade: 'websocket',
    'sec-websocket-version': '13',
    'sec-websocket-key': Buffer.alloc(16).toString('base64'),
  }
  expect(await knock('window.app.localhost', '/~shell/1', upgrade)).toBe('refused')
  expect(await knock(await page.run('location.host'), '/~shell/1', upgrade)).toBe(101)
  // The page can still reach the program, so the frame closed just its own connection.
  expect(await page.run('desk.echo(1)')).toBe(1)
})

test('other sites are not told the address', async () => {
  const told: unknown[] = []
  // A missing header is recorded as `undefined`, so the expected list shows one request without a
  // referrer.
  const site = createServer(({ headers }, response) => response.end(String(told.push(headers.referer))))
  await new Promise<void>(resolve => site.listen(0, '127.0.0.1', resolve))
  await show(`http://127.0.0.1:${(site.address() as AddressInfo).port}/a.png`)
  site.close()
  expect(told).toEqual([undefined])
})

onLinux('beside an own scheme no file is served, and a text that names one stays as it is', async () => {
  const file = join(setting.folder, 'private.txt')
  writeFileSync(file, 'private')
  // Turns `ui.<label>.app.localhost` into `local.<label>.file.localhost`, the host that file URLs
  // would have with this label.
  const host = (await page.run<string>('location.host')).replace(/^ui(.+)app/, 'local$1file')
  expect(await knock(host, file)).toBe(404)
  // The bracket before the URL makes it match the pattern for texts, so it stays unchanged only
  // because its scheme isn't served here.
  expect(await page.run("desk.echo('菜单(file:///D:/menu.pdf)')")).toBe('菜单(file:///D:/menu.pdf)')
})

test('a picture asks no questions', async () => {
  await show('/~ask/question')
  expect(questions).toEqual([])
  // `push` returns the new length, so 1 means that this was the first question.
  expect(await page.run('desk.ask()')).toBe(1)
})

test.each([
  ['a named member of a list', `desk.echo(withOwnProto([], withOwnProto({}, { planted: new Uint8Array(1) })))`],
  ['a value that becomes another', `desk.echo(withOwnProto({ toJSON: () => ({}) }, { planted: new Uint8Array(1) }))`],
  ['a forged copy', `Object.fromEntries = () => ({}); desk.echo(withOwnProto({}, { planted() {} }))`],
])('a script reaches no prototype outside its own world by %s', async (_, script) => {
  // A new document for each case, since one of the scripts replaces `Object.fromEntries`.
  await page.load('app://ui/')
  // Defines `__proto__` as an ordinary own key that is enumerated; assigning it would set the
  // prototype instead.
  await page.run(`const withOwnProto = (owner, value) => Object.defineProperty(owner, '__proto__', { value, enumerable: true })
    ${script}`)
  // Looks at this process too, and clears the key before the expectation so that a failure doesn't
  // spread to later cases.
  const planted = 'planted' in {}
  Reflect.deleteProperty(Object.prototype, 'planted')
  expect([planted, await page.run('desk.isClean()')]).toEqual([false, true])
})
