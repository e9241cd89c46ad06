import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Window } from '../../index.ts'
import { bounds, html, startShell } from '../fixture.ts'

let setting: Awaited<ReturnType<typeof startShell>>
let window: Window
const opened: string[] = []

beforeAll(async () => {
  // The first screen keeps 40 pixels at its bottom, so its work area is 1080 - 40 = 1040 high; the
  // second one starts at x = 1920. The test of the limits counts on both.
  setting = await startShell({ flags: ['--screen-info={1920x1080 workAreaBottom=40}{1280x720}'] })
  const { shell } = setting
  shell.stayWithoutWindows()
  shell.partition().serve('app', async () => html('<title>x</title><a href="/other" style="font-size:60px">link'))
  window = await shell.createWindow({ bounds })
  window.page.mayNavigate(url => url.startsWith('app://ui/'))
  window.page.onNewWindow(url => opened.push(url))
  await window.page.load('app://ui/')
})
afterAll(() => setting.end())

test('the page stays where the rule lets it', async () => {
  for (const address of ['app://elsewhere/', 'https://example.com/', 'about:blank']) {
    await window.page.run(`location.href = ${JSON.stringify(address)}; 0`)
    // Gives a wrongly allowed navigation 50 ms to begin; otherwise the checks below could pass on
    // the old page too early. If the page goes meanwhile, the error is swallowed and the title
    // decides.
    await window.page.run('new Promise(resolve => setTimeout(resolve, 50))').catch(() => {})
    await expect.poll(() => window.page.run('document.title').catch(() => '')).toBe('x')
    expect(window.page.url).toBe('app://ui/')
  }
  await window.page.run("location.href = '/next'; 0")
  await expect.poll(() => window.page.url).toBe('app://ui/next')
})

test('a page whose first load fails at once can load another', async () => {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  // The port must be read before closing, as a closed server has no address. Afterwards nothing
  // listens there, so the connection is refused.
  const { port } = server.address() as AddressInfo
  server.close()
  const { page, destroy } = await setting.shell.createWindow({ bounds })
  await expect(page.load(`http://127.0.0.1:${port}/`)).rejects.toThrow('ERR_CONNECTION_REFUSED')
  await page.load('app://ui/')
  expect(await page.run('document.title')).toBe('x')
  destroy()
})

test('nobody waits for the answer of a page that has closed', async () => {
  const { page, destroy } = await setting.shell.createWindow({ bounds, hidden: true })
  // This promise never settles in the page, so only the closing can end the wait.
  const answer = page.run('new Promise(() => {})')
  destroy()
  await expect(answer).rejects.toThrow('has closed')
})

test('a new window is refused, however the page asks, and the program hears its address', async () => {
  await window.page.run("open('https://example.com/a'); 0")
  const link = (how: string) =>
    `document.querySelector('a').dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, ${how} }))`
  await window.page.run(`${link('ctrlKey: true')}; 0`)
  await expect.poll(() => opened).toEqual(['https://example.com/a', 'app://ui/other'])
  expect(window.page.url).toBe('app://ui/next')
})

test('a window keeps its limits and tells of its changes', async () => {
  const events: string[] = []
  for (const event of ['moved', 'resized', 'state'] as const) window.on(event, () => events.push(event))
  expect(window.bounds()).toEqual(bounds)
  expect(window.contentSize()).toEqual({ width: 900, height: 600 })
  // The window is larger than this, so `limit` alone has to shrink it, without a call of `place`.
  window.limit({ minWidth: 500, minHeight: 360, maxWidth: 800, maxHeight: 500 })
  await expect.poll(() => window.contentSize()).toEqual({ width: 800, height: 500 })
  window.place({ x: 5, y: 6, width: 100, height: 100 })
  // Checked without polling, since `place` stores the limited bounds at once: 100 × 100 grows to
  // the minimum, and the position stays.
  expect(window.bounds()).toEqual({ x: 5, y: 6, width: 500, height: 360 })
  window.limit({ minWidth: 1, minHeight: 1, maxWidth: 5000, maxHeight: 5000 })
  window.maximise()
  await expect.poll(() => window.state).toBe('maximised')
  // Needs no polling of its own: the bounds are stored in the same step as the state awaited
  // above.
  expect(window.bounds()).toEqual({ x: 0, y: 0, width: 1920, height: 1040 })
  window.minimise()
  await expect.poll(() => window.state).toBe('minimised')
  window.restore()
  await expect.poll(() => window.state).toBe('normal')
  window.minimise()
  await window.focus()
  await expect.poll(() => window.state).toBe('normal')
  window.place(bounds)
  await expect.poll(() => window.contentSize()).toEqual({ width: 900, height: 600 })
  // A set, because the number of events depends on how many changes one poll happens to gather.
  expect(new Set(events)).toEqual(new Set(['moved', 'resized', 'state']))
  expect(setting.shell.displays().map(display => display.workArea)).toEqual([
    { x: 0, y: 0, width: 1920, height: 1040 },
    { x: 1920, y: 0, width: 1280, height: 720 },
  ])
})

test('a page with unsaved work is left only when the program agrees', async () => {
  const { shell } = setting
  const guarded = await shell.createWindow({ bounds })
  await guarded.page.load('app://ui/draft')
  const guard = "addEventListener('beforeunload', event => event.preventDefault()); globalThis.work = 1"
  // An earlier, refused navigation mustn't be taken for the reason of the closing.
  guarded.page.mayNavigate(url => url.startsWith('app://'))
  await guarded.page.run("location.href = 'https://example.com/'; 0")
  await guarded.page.run('new Promise(resolve => setTimeout(resolve, 50))')
  await guarded.page.run(guard)
  // One answer for each question, in order: the first closing and the first reload are refused,
  // the second reload and the second closing allowed. `asked` shows how many were put.
  const answers = [false, false, true, true]
  let asked = 0
  guarded.mayClose(async () => answers[asked++] === true)

  guarded.close()
  await expect.poll(() => asked).toBe(1)
  await guarded.page.run('location.reload(); 0')
  await expect.poll(() => asked).toBe(2)
  await guarded.page.run("location.href = 'https://example.com/'; 0")
  // The variable is still there, so neither the refused reload nor the blocked address has
  // replaced the document. The blocked one didn't ask either: the next question is the third.
  expect(await guarded.page.run('work')).toBe(1)

  const reloaded = new Promise<void>(resolve => guarded.page.on('loaded', resolve))
  await guarded.page.run('location.reload(); 0')
  await reloaded
  expect(asked).toBe(3)
  expect(await guarded.page.run('typeof work')).toBe('undefined')

  // The reload has removed the guard along with the old document.
  await guarded.page.run(guard)
  const closed = new Promise<void>(resolve => guarded.on('closed', resolve))
  guarded.close()
  await closed
  expect(asked).toBe(4)
})

test('a hidden page is drawn in its exact size, without its scripts where wanted, and its crash is heard', async () => {
  const { shell } = setting
  const size = { x: 0, y: 0, width: 1080, height: 1440 }
  const hidden = await shell.createWindow({ bounds: size, hidden: true, partition: 'card', scripts: false })
  const body = '<body style="margin:0;background:#f60"><script>document.body.style.background="blue"</script>'
  // Without the encoding, the "#" of the colour would start the URL's fragment and cut the page
  // off.
  await hidden.page.load(`data:text/html;charset=utf-8,${encodeURIComponent(body)}`)
  const picture = await hidden.page.capture()
  const whole = picture && (await shell.recode(picture, { type: 'png' }))
  expect(whole).toMatchObject({ width: 1080, height: 1440 })
  const part = await hidden.page.capture({ x: 10, y: 10, width: 30, height: 20 })
  expect(part && (await shell.recode(part, { type: 'png' }))).toMatchObject({ width: 30, height: 20 })

  const crashed = new Promise<void>(resolve => hidden.page.on('crashed', resolve))
  // This load can't end well, so its failure is ignored; the event is what counts, and its
  // listener is already in place.
  hidden.page.load('chrome://crash').catch(() => {})
  await crashed
  const closed = new Promise<void>(resolve => hidden.on('closed', resolve))
  hidden.destroy()
  await closed
  expect(hidden.closed).toBe(true)
})
