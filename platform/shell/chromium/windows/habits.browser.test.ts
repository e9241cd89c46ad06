/*
 * Presses keys, clicks and drags with a real mouse and keyboard on a virtual X11 screen, and
 * checks how the program's page and its frames react. One shell, one screen and one window serve
 * the whole run, and each test starts from a freshly loaded page, so inserted links and dialogs
 * don't outlast their test. Input goes in through xdotool at window coordinates, while results are
 * read by scripts in the page. The two sides aren't synchronised, so nearly every result is polled
 * for.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { Window } from '../../index.ts'
import { bounds, html, startShell } from '../fixture.ts'
import { skipWithReason, startScreen } from './fixture.ts'

/** What people press, drop and click by habit, in a real window whose browser would react to it. */

const place = (left: number, top: number) =>
  `style="position:fixed;left:${left}px;top:${top}px;width:200px;height:150px"`
const text = '<!doctype html><body contenteditable style="height:100px;margin:0"></body>'
/**
 * The four fields differ in how far a script in the page can see into them. `framed` and `article`
 * share the page's origin, but `foreign` has an empty sandbox, hence an opaque origin, and its
 * `contentDocument` is null. The places are fixed so that tests can aim by numbers: `framed`
 * covers x 300 to 500 and y 0 to 150.
 */
const page = `<!doctype html><title>workbench</title><textarea id="main" autocomplete="off" ${place(0, 0)}></textarea>
  <iframe id="framed" src="/frame" ${place(300, 0)}></iframe>
  <iframe id="article" sandbox="allow-same-origin" srcdoc='${text}' ${place(0, 200)}></iframe>
  <iframe id="foreign" sandbox="" srcdoc='${text}' ${place(300, 200)}></iframe>`
/** Scrolled to its end, where the field is. */
const frame = `<title>framed</title><body style="margin:300px 0 0"><script>onload = onresize = () => scrollTo(0, 999)</script>
  <textarea autocomplete="off" style="display:block;width:120px;height:140px"></textarea>`
/** A press that begins no drag is a click, which mustn't follow the link. */
const source = `<title>source</title><a href="http://127.0.0.1:9/" style="font-size:99px" onclick="return false"
  ondragstart="state = 'begun'" ondragend="state = 'ended'">链接</a>`
const pages: Record<string, string> = { frame, source }
/** A point in the field of each frame. */
const fields = { main: [50, 50], framed: [350, 50], article: [50, 250], foreign: [350, 250] } as const

let screen: Exclude<Awaited<ReturnType<typeof startScreen>>, string>
let setting: Awaited<ReturnType<typeof startShell>>
let window: Window
/**
 * Set when the machine has no screen for the tests; then the three variables above stay undefined.
 */
let reason = ''

beforeAll(async () => {
  const started = await startScreen()
  if (typeof started === 'string') {
    reason = started
    return
  }
  screen = started
  // The shell's browser has to find these variables when it starts, so they are set before
  // `startShell`.
  for (const [name, value] of Object.entries(screen.env)) vi.stubEnv(name, value)
  setting = await startShell({ headless: false })
  setting.shell.partition().serve('app', async (_, url) => html(pages[url.split('/').at(-1) ?? ''] ?? page))
  window = await setting.shell.createWindow({ bounds })
})
beforeEach(async ({ skip }) => {
  if (reason) skipWithReason(skip, reason)
  await window.page.load('app://ui/')
  // Input needs a mapped window with the new title, which may come later than the end of the load.
  await expect.poll(() => screen.window('workbench').isShown).toBe(true)
})
afterAll(async () => {
  // Both are undefined when the tests were skipped. The shell ends first, while its screen is
  // still there.
  await setting?.end()
  screen?.stop()
})

/**
 * Takes a point in window pixels. `--sync` waits until the window has the focus, so that keys sent
 * afterwards reach it. The rounding is for zoomed points, which have fractions.
 */
function clickAt([x, y]: readonly [number, number]) {
  const { id } = screen.window('workbench')
  screen.xdotool('windowfocus', '--sync', id, 'mousemove', '--window', id, Math.round(x), Math.round(y), 'click', 1)
}

test('no key reloads or closes the page, in whatever frame it is pressed', async () => {
  const keys = [
    'F5',
    'shift+F5',
    'ctrl+F5',
    'ctrl+r',
    'ctrl+shift+r',
    'ctrl+w',
    'ctrl+shift+w',
    'ctrl+F4',
    'XF86Reload',
    'alt+shift+p',
    'shift+F3',
  ]
  // `foreign` is missing here because its document can't be read from the page.
  const typed = () =>
    window.page.run(
      '[main.value, framed.contentDocument.querySelector("textarea").value, article.contentDocument.body.textContent]',
    )
  // An `x` follows each key, so a field ends with eleven of them if none of the eleven keys wiped
  // it or typed something itself. The fields keep their text until the end: a reload while `main`
  // has the keyboard would also empty `article` and `framed`.
  for (const point of [fields.foreign, fields.article, fields.framed, fields.main]) {
    clickAt(point)
    for (const key of keys) screen.xdotool('key', key, 'x')
  }
  const all = 'x'.repeat(keys.length)
  await expect.poll(typed).toEqual([all, all, all])
})

test.each([
  ['in the page', "document.body.insertAdjacentHTML('beforeend', '<div id=open role=dialog>?</div>')"],
  ['in a frame', "framed.contentDocument.body.insertAdjacentHTML('beforeend', '<dialog id=open open>?</dialog>')"],
])('back and forward wait for an open dialog %s', async (_, open) => {
  const hash = () => window.page.run<string>('location.hash')
  // Each new hash adds a history entry, so from `#c` one step back is `#b` and two are `#a`.
  for (const step of ['#a', '#b', '#c']) await window.page.run(`location.hash = '${step}'; 0`)
  await window.page.run(`${open}; 0`)
  for (const point of [fields.foreign, fields.article, fields.framed, fields.main]) {
    clickAt(point)
    screen.xdotool('key', 'alt+Left', 'XF86Back', 'x')
    // Button 8 is the mouse's back button in X11.
    screen.xdotool('click', 8)
  }
  // The `x` shows that the keys before it have arrived. That they moved nothing shows below, where
  // the first step back without a dialog has to end at `#b`.
  await expect.poll(() => window.page.run('main.value')).toBe('x')
  await window.page.run("(document.querySelector('#open') ?? framed.contentDocument.querySelector('#open')).remove()")
  // The dialog of a hidden frame doesn't count.
  await window.page.run("framed.contentDocument.body.insertAdjacentHTML('beforeend', '<dialog open>?</dialog>'); 0")
  await window.page.run("framed.style.visibility = 'hidden'; 0")
  screen.xdotool('key', 'alt+Left')
  await expect.poll(hash).toBe('#b')
  screen.xdotool('click', 8)
  await expect.poll(hash).toBe('#a')
})

test('a link that is dropped beside a field opens no window, and a field takes it', async () => {
  const source = await setting.shell.createWindow({ bounds: { ...bounds, x: 1000 } })
  await source.page.load('app://ui/source')
  await expect.poll(() => screen.window('source').isShown).toBe(true)
  // Drags the link to a point of the workbench window, drops it there, and returns whether the
  // last `dragenter` and `dragover` in that document were cancelled. The listeners are on the
  // document's window, where bubbling events arrive last, so they see what handlers further in
  // have decided.
  const drag = async ([x, y]: readonly [number, number], document: string) => {
    const [from, to] = [screen.window('source').id, screen.window('workbench').id]
    await source.page.run(`state = ''; 0`)
    await window.page.run(`(() => {
      globalThis.seen = {}
      globalThis.events = 0
      for (const type of ['dragenter', 'dragover'])
        ${document}.defaultView.addEventListener(type, event => {
          seen[type] = event.defaultPrevented
          events++
        })
    })()`)
    const hasBegun = () => source.page.run("state === 'begun'")
    /** A press that follows the last drop too soon is lost. */
    const begin = async () => {
      // The poll calls this again after a failed press, but a drag that has begun mustn't get a
      // second one. The `mouseup` releases the button of a failed attempt, and the three moves
      // take the pointer far enough for a drag.
      if (await hasBegun()) return true
      const moves = [60, 70, 80].flatMap(left => ['mousemove', '--window', from, left, 50])
      screen.xdotool('mouseup', 1, 'mousemove', '--window', from, 50, 50, 'mousedown', 1, ...moves)
      return hasBegun()
    }
    await expect.poll(begin, { interval: 1000 }).toBe(true)
    let by = 0
    const move = () => {
      // Cycles through offsets 1 to 8 and 0, so that each call really moves the pointer: from x 50
      // to 51, 52 and so on up to 58, then back to 50.
      by = (by + 1) % 9
      screen.xdotool('mousemove', '--window', to, x + by, y)
      return window.page.run('events')
    }
    // The system delivers a drop only after some answers.
    await expect.poll(move, { interval: 20 }).toBeGreaterThan(9)
    screen.xdotool('mouseup', 1)
    // The source hears of the end after the drop, so `seen` is final by then.
    await expect.poll(() => source.page.run('state')).toBe('ended')
    return window.page.run('seen')
  }
  const refused = { dragenter: true, dragover: true }
  // These points miss the fields narrowly: y 180 lies between `main` and `article`, x 450 is right
  // of the 120 pixel wide field in `framed`, and y 330 is below the 100 pixel high body of
  // `article`.
  expect(await drag([50, 180], 'document')).toEqual(refused)
  expect(await drag([450, 50], 'framed.contentDocument')).toEqual(refused)
  expect(await drag([50, 330], 'article.contentDocument')).toEqual(refused)
  const text = () => window.page.run("framed.contentDocument.querySelector('textarea').value")
  // Drags again only while the field is empty, so a drop that worked isn't repeated and the
  // address isn't doubled.
  const fill = async () => (await text()) || ((await drag(fields.framed, 'framed.contentDocument')) && text())
  await expect.poll(fill).toBe('http://127.0.0.1:9/')
  // Any window that a drop had opened would be listed here with its title.
  const shown = screen.xdotool('search', '--onlyvisible', '--name', '.').split('\n')
  expect(shown.map(id => screen.xdotool('getwindowname', id)).sort()).toEqual(['source', 'workbench'])
  source.destroy()
})

test('a file is left to file fields, and a picture that moves inside an article to the browser', async () => {
  // Sends the events in order to one target and tells whether the last was cancelled, since
  // `dispatchEvent` returns false for a cancelled event.
  const isRefused = (steps: string[], target: string) =>
    window.page.run(`(() => {
      const dataTransfer = new DataTransfer()
      dataTransfer.items.add(new File(['x'], 'x.png', { type: 'image/png' }))
      const event = type => new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer })
      return ${JSON.stringify(steps)}.map(type => !${target}.dispatchEvent(event(type))).at(-1)
    })()`)
  await window.page.run(`document.body.insertAdjacentHTML('beforeend', '<input id="file" type="file">'); 0`)
  const body = 'article.contentDocument.body'
  expect(await isRefused(['dragenter'], 'file')).toBe(false)
  expect(await isRefused(['dragenter'], 'main')).toBe(true)
  expect(await isRefused(['dragstart', 'dragenter'], body)).toBe(false)
  // The call before has left a drag under way inside the article; `dragend` finishes it, so the
  // same file counts as coming from outside again.
  expect(await isRefused(['dragend', 'dragenter'], body)).toBe(true)
})

test('copied text keeps the address of a link that the mouse is on', async () => {
  await window.page.run(`document.body.insertAdjacentHTML('beforeend',
    '<a id="link" href="http://127.0.0.1:9/" ${place(0, 400)}>链接</a>'); 0`)
  const { id } = screen.window('workbench')
  screen.xdotool('windowfocus', '--sync', id, 'mousemove', '--window', id, 10, 410)
  await expect.poll(() => window.page.run("link.getAttribute('href')")).toBe('http://[')
  await window.page.run('getSelection().selectAllChildren(document.body); 0')
  // The mouse stays on the link while copying; the click into the article comes afterwards, since
  // it moves the pointer away and changes the selection.
  screen.xdotool('key', 'ctrl+c')
  clickAt(fields.article)
  screen.xdotool('key', 'ctrl+v')
  await expect
    .poll(() => window.page.run("article.contentDocument.querySelector('a')?.href"))
    .toBe('http://127.0.0.1:9/')
})

test('a right click in any field opens the program’s own menu there, which edits that field', async () => {
  const { shell } = setting
  const editing = { label: '编辑', items: ['paste', 'selectAll'].map(role => ({ label: role, role })) }
  shell.setMenu([editing, { label: '文件', items: [{ label: '退出', role: 'quit' }] }])
  const foreign = createServer((_, response) => response.setHeader('content-type', 'text/html').end(frame))
  await new Promise<void>(resolve => foreign.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void foreign.close())
  const view = await shell.createView({})
  onTestFinished(view.destroy)
  await view.page.load(`http://127.0.0.1:${(foreign.address() as AddressInfo).port}/`)
  view.place({ x: 600, y: 0, width: 200, height: 150 })
  window.add(view)
  screen.xdotool('windowfocus', '--sync', screen.window('workbench').id, 'key', 'ctrl+plus')
  const zoom = 1.1
  await expect.poll(() => view.page.run('devicePixelRatio')).toBeCloseTo(zoom)
  // The view's place counts in zoomed pixels: 200 of them at 1.1 cover 220 on the screen, and the
  // page inside still measures 200.
  await expect.poll(() => view.page.run('innerWidth')).toBe(200)

  // `left` is where the page begins in the window, and the point counts from there. The frames'
  // points are those of the whole page, because their menu opens in the page's own document.
  for (const [page, left, document, [x, y], way] of [
    [window.page, 0, 'document', fields.main, 'keys'],
    [window.page, 0, 'framed.contentDocument', fields.framed, 'keys'],
    [window.page, 0, 'article.contentDocument', fields.article, 'mouse'],
    [view.page, 600, 'document', fields.main, 'keys'],
  ] as const) {
    // Sets the text of an untouched textarea too, since its value follows its content until
    // somebody edits it.
    await page.run(`${document}.querySelector('textarea, body[contenteditable]').textContent = '文字'; 0`)
    // The mouse needs screen pixels: in the view, x is (600 + 50) × 1.1 = 715. The menu's place
    // below is in the page's own pixels and is compared with 50 directly.
    clickAt([(left + x) * zoom, y * zoom])
    screen.xdotool('click', 3)
    const menu = () =>
      page.run<{ bottom: number } | null>(`document.querySelector(':popover-open')?.getBoundingClientRect().toJSON()`)
    await expect.poll(menu).toMatchObject({ x: expect.closeTo(x, 0), y: expect.closeTo(y, 0) })
    // The last item selects all.
    if (way === 'keys') screen.xdotool('key', 'Up', 'Return')
    else clickAt([(x + 20) * zoom, (((await menu())?.bottom ?? 0) - 20) * zoom])
    await expect.poll(() => page.run(`String(${document}.getSelection())`)).toBe('文字')
  }
})
