/*
 * Runs partitions in a real browser, through a window whose page comes from the program's own app
 * scheme, with a local HTTP server as the foreign site. One shell and one window, made in
 * beforeAll, serve the tests in order, so a test that swaps the handler or loads a file puts the
 * old state back for the next. The rules installed at the start record permission questions in
 * asked and set the headers that later tests check.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Ask, Window } from '../../index.ts'
import { bounds, html, startShell } from '../fixture.ts'

let setting: Awaited<ReturnType<typeof startShell>>
let window: Window
const asked: Ask[] = []
const pageHeaders = { 'Content-Security-Policy': "default-src 'self' 'unsafe-inline' 'unsafe-eval'" }

/** A foreign web server. */
const foreign = createServer((request, response) => {
  // One load of /away makes two requests, so the filter gets a chance to stop the second.
  if (request.url === '/away') response.writeHead(302, { location: '/refused' }).end()
  else response.writeHead(200, { 'content-type': 'text/html' }).end('<p>')
})
let origin = ''

async function servePage(request: Request, url: string) {
  // The request's body becomes the answer's body, and x-own marks the answer for the header rule.
  if (request.method === 'POST') return new Response(request.body, { headers: { 'x-own': 'kept' } })
  // The title shows the URL that the handler received, which has no fragment.
  return html(`<title>${url}</title><iframe src="/inner" allow="fullscreen">`, {
    'content-security-policy': 'default-src *',
  })
}

beforeAll(async () => {
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await new Promise<void>(resolve => foreign.listen(0, '127.0.0.1', resolve))
  origin = `http://127.0.0.1:${(foreign.address() as AddressInfo).port}`
  setting = await startShell()
  const own = setting.shell.partition()
  own.serve('app', servePage)
  // An answer marked x-own gets no added headers; the others get the page policy in place of their
  // own.
  own.headers((_, answer) => (answer['x-own'] ? {} : pageHeaders))
  own.allow(ask => {
    asked.push(ask)
    // A frame whose address differs from the page's is refused whatever it asks for; media passes
    // for audio alone, not together with video.
    if (ask.page?.url !== ask.url) return false
    return ask.name === 'fullscreen' || (ask.name === 'media' && ask.media?.join() === 'audio')
  })
  window = await setting.shell.createWindow({ bounds })
  await window.page.load('app://ui/page?1#/here')
})
afterAll(async () => {
  await setting.end()
  foreign.close()
})

test('an own scheme is a secure place with an address of its own, whose answers stream', async () => {
  expect(window.page.url).toBe('app://ui/page?1#/here')
  expect(await window.page.run('[document.title, isSecureContext]')).toEqual(['app://ui/page?1', true])
  const sent = "fetch('/post', { method: 'POST', body: new Uint8Array(3e6) })"
  expect(
    await window.page.run(`${sent}.then(async r => [(await r.arrayBuffer()).byteLength, r.headers.get('x-own')])`),
  ).toEqual([3_000_000, 'kept'])
})

test('a media element is served piece by piece, so that many of them leave the page its connections', async () => {
  const ranges: (string | null)[] = []
  setting.shell.partition().serve('app', async request => {
    ranges.push(request.headers.get('range'))
    return new Response(null, { status: 404 })
  })
  // The 404 makes the element fail, which ends the wait; the final 0 replaces the event as the
  // result.
  await window.page.run("new Promise(resolve => (new Audio('/sound.mp3').onerror = resolve)).then(() => 0)")
  // Bytes 0 to 1048575 are the first 1,048,576, so the element's request is cut to one mebibyte.
  expect(ranges).toEqual(['bytes=0-1048575'])
  // The tests below need the page handler again.
  setting.shell.partition().serve('app', servePage)
})

test("the program's headers replace those of the answer, whatever their case", async () => {
  expect(await window.page.run("fetch('/').then(answer => answer.headers.get('content-security-policy'))")).toBe(
    pageHeaders['Content-Security-Policy'],
  )
})

test('permissions follow the rule, for the main frame only', async () => {
  expect(asked[0]).toMatchObject({ page: window.page, mainFrame: true, url: 'app://ui/page?1#/here' })
  const state = (name: string) => `navigator.permissions.query({ name: '${name}' }).then(({ state }) => state)`
  expect(
    await window.page.run(`Promise.all([${['microphone', 'camera', 'notifications', 'clipboard-write'].map(state)}])`),
  ).toEqual(['granted', 'denied', 'denied', 'denied'])
  // The frame is refused although its allow attribute names fullscreen, because /inner is not the
  // page's address.
  expect(await window.page.run('[document.fullscreenEnabled, frames[0].document.fullscreenEnabled]')).toEqual([
    true,
    false,
  ])
})

test('a file address is a page, whose scripts can not read files', async () => {
  // The space and the Chinese characters must survive the encoding of the address.
  const folder = join(setting.folder, '素材 1')
  mkdirSync(folder)
  writeFileSync(join(folder, 'page.html'), '<meta charset="utf-8"><title>文件</title><script src="a.js"></script>')
  writeFileSync(join(folder, 'a.js'), 'document.title += location.protocol')
  const address = pathToFileURL(join(folder, 'page.html')).href
  await window.page.load(address)
  expect(window.page.url).toBe(address)
  // The title ends in http:, so the script ran, and under a web address instead of file:. Fetching
  // that same script as data gives 403.
  expect(await window.page.run("fetch('a.js').then(({ status }) => [document.title, status])")).toEqual([
    '文件http:',
    403,
  ])
  await window.page.load('app://ui/page?1#/here')
})

test('a filter is asked for every request and for each redirect', async () => {
  const partition = setting.shell.partition('capture')
  const seen: string[] = []
  partition.filter(async url => {
    // The browser may ask for an icon by itself, which would make the list unsteady.
    if (!url.endsWith('.ico')) seen.push(url.replace(origin, ''))
    return !url.endsWith('/refused')
  })
  const hidden = await setting.shell.createWindow({ bounds, hidden: true, partition: 'capture', scripts: false })
  await hidden.page.load(`${origin}/`)
  await expect(hidden.page.load(`${origin}/away`)).rejects.toThrow('ERR_BLOCKED_BY_CLIENT')
  expect(seen).toEqual(['/', '/away', '/refused'])
  hidden.destroy()
  await partition.clear()
})

test('clearing a partition leaves nothing that its pages have stored', async () => {
  const store = "localStorage.a = 1; document.cookie = 'a=1'; caches.open('a').then(() => 0)"
  const stored = 'caches.keys().then(keys => [localStorage.length, document.cookie, keys.length])'
  await window.page.run(store)
  expect(await window.page.run(stored)).toEqual([1, 'a=1', 1])
  await setting.shell.partition().clear()
  // A new document of the same origin shows what is left in the storage.
  await window.page.load('app://ui/again')
  expect(await window.page.run(stored)).toEqual([0, '', 0])
})
