/*
 * Shows a page of a foreign server in a view inside a program window, and checks where the two are
 * kept apart: history, keyboard, cookies, permissions and crashes. The server answers with the
 * cookie that it received, as title, file or socket message, so a test can read who the server
 * thinks is asking. Shell, window and server last for the whole run, while each test gets a new
 * view. These views share the partition `persist:helper`, so what a test leaves in it, such as a
 * cookie or a rule, can reach the next.
 */
import { readFileSync } from 'node:fs'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { WebSocketServer } from 'ws'
import type { Ask, Page, View, Window } from '../../index.ts'
import { bounds, html, startShell } from '../fixture.ts'
import { playwrightAddress } from '../testing.ts'

/** A page of another server in a view, as the business helper's is. */

let setting: Awaited<ReturnType<typeof startShell>>
let window: Window
let view: View

/** A request without an answer yet, by which a test keeps a page busy. */
let held: ServerResponse | undefined
/** Tells each page, file and socket who has asked for it. */
const foreign = createServer(({ url, headers }, response) => {
  // `HttpOnly` hides the cookie from the page's scripts, and `SameSite=Strict` normally keeps it
  // from frames inside another site's page.
  if (url === '/sign-in') {
    return response.writeHead(303, { location: '/', 'set-cookie': 'sid=1; HttpOnly; SameSite=Strict; Path=/' }).end()
  }
  if (url === '/held') {
    // The request is left open until a test ends it.
    held = response
    return
  }
  const who = headers.cookie ?? 'nobody'
  if (url?.startsWith('/files/')) return response.end(who)
  response.writeHead(200, { 'content-type': 'text/html' }).end(`<title>${who}</title><textarea></textarea>`)
})
/**
 * The sockets share the server's port, so a cookie for the one counts for the other.
 */
const sockets = new WebSocketServer({ server: foreign })
sockets.on('connection', (socket, { headers }) => socket.send(headers.cookie ?? 'nobody'))
let origin = ''

beforeAll(async () => {
  await new Promise<void>(resolve => foreign.listen(0, '127.0.0.1', resolve))
  // Port 0 let the system choose a free port, which is known only after listening.
  origin = `http://127.0.0.1:${(foreign.address() as AddressInfo).port}`
  setting = await startShell({ debug: { socket: `view-${process.pid}` } })
  setting.shell.setMenu([{ label: '编辑', items: [{ label: '粘贴', role: 'paste' }] }])
  const own = setting.shell.partition()
  own.serve('app', async () => html('<title>workbench</title><main><input autofocus></main>'))
  // The window's page states which frames it may have; the port is a wildcard because it differs
  // in each run.
  own.headers(() => ({ 'Content-Security-Policy': "frame-src 'self' http://127.0.0.1:*" }))
  window = await setting.shell.createWindow({ bounds })
  await window.page.load('app://ui/')
})
beforeEach(async () => {
  view = await setting.shell.createView({ partition: 'persist:helper' })
  await view.page.load(`${origin}/`)
  view.place({ x: 300, y: 44, width: 500, height: 400 })
  window.add(view)
  // The test runner calls the returned function after the test.
  return () => view.destroy()
})
afterAll(async () => {
  await setting.end()
  sockets.close()
  foreign.close()
})

const title = () => view.page.run('document.title')

test('it lies on its place, and neither page reaches the other', async () => {
  await expect.poll(() => view.page.run('[innerWidth, innerHeight]')).toEqual([500, 400])
  expect(view.page.url).toBe(`${origin}/`)
  // The window's page can't find the view among its frames.
  expect(await window.page.run('[frames.length, document.querySelectorAll("iframe").length]')).toEqual([0, 0])
  // The value of the script is that of the `try` statement: `reached`, or the name of the error.
  const reach = (what: string) => view.page.run(`try { ${what}; 'reached' } catch (error) { error.name }`)
  expect([await reach('top.document'), await reach("top.location = 'about:blank'")]).toEqual([
    'SecurityError',
    'SecurityError',
  ])
  expect(await window.page.run('document.title')).toBe('workbench')
})

test('"back" in the window never leads to a former page of the view', async () => {
  await window.page.run("location.hash = '#a'; 0")
  await view.page.load(`${origin}/other`)
  // Frames normally share one history with their page, in which the view's `/other` would be the
  // latest step. Here the step back has to undo `#a` and leave the view alone.
  await window.page.run('history.back(); 0')
  await expect.poll(() => window.page.run('location.hash')).toBe('')
  expect(view.page.url).toBe(`${origin}/other`)
})

test('its page takes the keyboard from nobody, and the field that it wants to focus waits', async () => {
  // Gives false for a page without the keyboard, otherwise the tag of the element that has it.
  const focused = (page: Page) => page.run('document.hasFocus() && document.activeElement.localName')
  const goElsewhere = () => window.page.run("document.querySelector('input').focus(); 0")
  await goElsewhere()
  await view.page.run("document.querySelector('textarea').focus(); 0")
  // Nor does it get the keyboard when the user types on another screen by the time it opens.
  view.takeKeyboard()
  view.place({ x: 300, y: 44, width: 400, height: 400 })
  // The new width shows that the view has caught up, so that a wrong change of focus would be
  // visible by now.
  await expect.poll(() => view.page.run('innerWidth')).toBe(400)
  expect([await focused(view.page), await focused(window.page)]).toEqual([false, 'input'])
  // With no field focused in the window's page, the same call does hand over the keyboard.
  await window.page.run('document.activeElement.blur()')
  view.takeKeyboard()
  await expect.poll(() => focused(view.page)).toBe('textarea')

  // The last field to be focused was a dialog's: it is gone by the time that the view gets the keyboard again. A tick box
  // is still there, but nobody comes back to type in it.
  await view.page.run(`
    const [field, box] = ['text', 'checkbox'].map(type =>
      document.body.appendChild(Object.assign(document.createElement('input'), { type })))
    field.focus()
    field.remove()
    box.focus()`)

  // A busy page learns that it has the keyboard only when the user has gone elsewhere.
  await goElsewhere()
  await window.page.run('document.activeElement.blur()')
  // A synchronous request stops the page's scripts until the server answers. It isn't awaited
  // here, because the answer is sent further below.
  const busy = view.page.run(
    "const request = new XMLHttpRequest(); request.open('GET', '/held', false); request.send()",
  )
  // Once the request has arrived, the page is surely busy.
  await expect.poll(() => held).toBeDefined()
  view.takeKeyboard()
  // The window's page has already moved its focus to a `div`, although the view's page can't react
  // yet.
  await expect.poll(() => focused(window.page)).toBe('div')
  await goElsewhere()
  held?.end()
  await busy
  // A timer gives the page a turn for what piled up while it was blocked, before the focus is
  // checked.
  await view.page.run('new Promise(resolve => setTimeout(resolve, 0, 0))')
  expect([await focused(view.page), await focused(window.page)]).toEqual([false, 'input'])

  // A closing menu focuses its button: that is forgotten, and the text field has the keyboard.
  await view.page.run(`
    const button = document.body.appendChild(document.createElement('button'))
    button.ariaHasPopup = 'menu'
    button.focus()`)
  await window.page.run('document.activeElement.blur()')
  view.takeKeyboard()
  await expect.poll(() => focused(view.page)).toBe('textarea')

  // The field's menu closes by itself when the user goes elsewhere.
  const menus = () => view.page.run('document.querySelectorAll("[role=menu]").length')
  const openMenu = `document.querySelector('textarea').dispatchEvent(
    new MouseEvent('contextmenu', { bubbles: true, cancelable: true })); 0`
  // The event is sent again until a menu is there; the count has to be one even so.
  await expect.poll(() => view.page.run(openMenu).then(menus)).toBe(1)
  await goElsewhere()
  await expect.poll(menus).toBe(0)
  expect([await focused(view.page), await focused(window.page)]).toEqual([false, 'input'])
})

test('it loads also when its frame’s first document comes late, as on a busy machine', async () => {
  const driver = await chromium.connectOverCDP(await playwrightAddress(join(setting.folder, 'data')), {
    noDefaults: true,
  })
  onTestFinished(() => driver.close())
  const [page] = driver.contexts().flatMap(context => context.pages())
  const debug = await page?.context().newCDPSession(page)
  // Listens before auto-attach is switched on, so the event can't be missed.
  const paused = new Promise<string>(resolve =>
    debug?.on('Target.attachedToTarget', event => event.waitingForDebugger && resolve(event.sessionId)),
  )
  // New targets below the page now stop before their first document until they are told to run.
  // Without `flatten`, commands for them go through `Target.sendMessageToTarget`.
  await debug?.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: false })
  const late = await setting.shell.createView({ partition: 'persist:helper' })
  const loading = late.page.load(`${origin}/`)
  // Keeps a failure before `await loading` from being reported as unhandled; that line still sees
  // it.
  loading.catch(() => {})
  // The load has begun by the second answer.
  for (const script of ['1', '2']) await expect(late.page.run(script)).rejects.toThrow('execution context')
  const message = JSON.stringify({ id: 1, method: 'Runtime.runIfWaitingForDebugger' })
  // Releases the stopped frame, after which the load can finish.
  await debug?.send('Target.sendMessageToTarget', { sessionId: await paused, message })
  await loading
  late.destroy()
})

test('a load ends with its view, also one that has not begun', async () => {
  // A `javascript:` address whose result is a number leads to no new document, so this load would
  // stay open. The expectation is attached before the view goes, so the rejection has a handler.
  const loading = expect(view.page.load('javascript:0')).rejects.toThrow(/the page has closed/i)
  // Its answer shows that the view still works while the load is open.
  await view.page.run('0')
  view.destroy()
  await loading
})

test('who has signed in by the program is known in pages, sockets and downloads, and forgotten together', async () => {
  const helper = setting.shell.partition('persist:helper')
  const saved = vi.fn()
  // The window's page has downloads of its own, in the same browser.
  window.page.onDownload(() => null, saved)
  // Both pages report to the same `saved`, so a single call with this path shows that the download
  // went to the view's handler and not to the window's.
  view.page.onDownload(name => join(setting.folder, name), saved)
  expect(await title()).toBe('nobody')
  await helper.fetch(`${origin}/sign-in`)
  expect(await helper.cookies(origin)).toEqual([{ name: 'sid', value: '1' }])
  // The title tells who asked when the page was loaded, so a new cookie shows only after another
  // load.
  await view.page.load(`${origin}/`)
  expect(await title()).toBe('sid=1')
  const told = `new Promise(resolve => {
    new WebSocket(location.origin.replace('http', 'ws')).onmessage = ({ data }) => resolve(data)
  })`
  expect(await view.page.run(told)).toBe('sid=1')

  // The file is named by the link's `download`, not by the address, which ends in `a`.
  await view.page.run("Object.assign(document.createElement('a'), { href: '/files/a', download: '账.csv' }).click()")
  await expect.poll(() => saved.mock.calls).toEqual([[join(setting.folder, '账.csv')]])
  // The content is the cookie that came with the download's request.
  expect(readFileSync(join(setting.folder, '账.csv'), 'utf8')).toBe('sid=1')

  await helper.clearCookies()
  expect(await helper.cookies(origin)).toEqual([])
  await view.page.load(`${origin}/`)
  expect(await title()).toBe('nobody')
})

test('its permissions follow its own partition’s rule', async () => {
  const asked: Ask[] = []
  setting.shell.partition('persist:helper').allow(ask => {
    asked.push(ask)
    // A request for the microphone alone has the media `audio` and passes. The camera's doesn't
    // match, sound and picture together would join to more than `audio`, and geolocation has no
    // media at all.
    return ask.name === 'clipboard-write' || ask.media?.join() === 'audio'
  })
  await view.page.load(`${origin}/`)
  // The rule is asked during the load already, before the page queries anything.
  expect(asked[0]).toMatchObject({ page: view.page, mainFrame: true, url: `${origin}/` })
  const state = (name: string) => `navigator.permissions.query({ name: '${name}' }).then(({ state }) => state)`
  expect(
    await view.page.run(`Promise.all([${['microphone', 'clipboard-write', 'camera', 'geolocation'].map(state)}])`),
  ).toEqual(['granted', 'granted', 'denied', 'denied'])
})

test('it goes with the window’s page, and its crash is its own', async () => {
  const driver = await chromium.connectOverCDP(await playwrightAddress(join(setting.folder, 'data')))
  const frames = () => driver.contexts().flatMap(context => context.pages().flatMap(page => page.frames()))
  const find = () => frames().find(frame => frame.url() === `${origin}/`)
  await expect.poll(find).toBeTruthy()
  const frame = find()
  // The session belongs to the view's frame and not to the page around it, so the crash hits the
  // view's process.
  const session = frame && (await frame.page().context().newCDPSession(frame))
  const crashed = new Promise<void>(resolve => view.page.on('crashed', resolve))
  // A crashed page may never answer the command, so its failure is ignored and the event is
  // awaited instead.
  session?.send('Page.crash').catch(() => {})
  await crashed
  await driver.close()
  expect(await window.page.run('document.title')).toBe('workbench')
  // The first view has crashed, so the reload is tested with another.
  const other = await setting.shell.createView({ partition: 'persist:helper' })
  await other.page.load(`${origin}/`)
  const asked = vi.fn(() => true)
  window.mayClose(asked)
  await window.page.run('location.reload(); 0')
  // The view closes when the window's page is left, even if that page comes back.
  await expect.poll(() => other.page.closed).toBe(true)
  // The page itself has no unsaved work.
  expect(asked.mock.calls).toEqual([[false]])
})
