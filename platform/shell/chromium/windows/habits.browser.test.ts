import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Window } from '../../index.ts'
import { bounds, html, startShell } from '../fixture.ts'
import { skipWithReason, startScreen } from './fixture.ts'

/** What people press, drop and click by habit, in a real window whose browser would react to it. */

const place = (left: number, top: number) =>
  `style="position:fixed;left:${left}px;top:${top}px;width:200px;height:150px"`
const text = '<!doctype html><body contenteditable style="height:100px;margin:0"></body>'
const page = `<!doctype html><title>workbench</title><textarea id="main" autocomplete="off" ${place(0, 0)}></textarea>
  <iframe id="framed" src="/frame" ${place(300, 0)}></iframe>
  <iframe id="article" sandbox="allow-same-origin" srcdoc='${text}' ${place(0, 200)}></iframe>
  <iframe id="foreign" sandbox="" srcdoc='${text}' ${place(300, 200)}></iframe>`
/** A point in the field of each frame. */
const fields = { main: [50, 50], framed: [350, 50], article: [50, 250], foreign: [350, 250] } as const

let screen: Exclude<Awaited<ReturnType<typeof startScreen>>, string>
let setting: Awaited<ReturnType<typeof startShell>>
let window: Window
let reason = ''

beforeAll(async () => {
  const started = await startScreen()
  if (typeof started === 'string') {
    reason = started
    return
  }
  screen = started
  vi.stubEnv('DISPLAY', screen.display)
  setting = await startShell({ headless: false })
  setting.shell
    .partition()
    .serve('app', async (_, url) =>
      html(url.endsWith('/frame') ? '<textarea autocomplete="off" style="width:180px;height:100px"></textarea>' : page),
    )
  window = await setting.shell.createWindow({ bounds })
})
beforeEach(async ({ skip }) => {
  if (reason) skipWithReason(skip, reason)
  await window.page.load('app://ui/')
  await expect.poll(() => screen.window('workbench').isShown).toBe(true)
})
afterAll(async () => {
  await setting?.end()
  screen?.stop()
})

function pointAt([x, y]: readonly [number, number]) {
  const { id } = screen.window('workbench')
  screen.xdotool('mousemove', '--window', id, x, y)
}
function clickAt(point: readonly [number, number]) {
  screen.xdotool('windowfocus', '--sync', screen.window('workbench').id)
  pointAt(point)
  screen.xdotool('click', 1)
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
  ]
  const typed = () =>
    window.page.run(
      '[main.value, framed.contentDocument.querySelector("textarea").value, article.contentDocument.body.textContent]',
    )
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
  for (const step of ['#a', '#b', '#c']) await window.page.run(`location.hash = '${step}'; 0`)
  await window.page.run(`${open}; 0`)
  for (const point of [fields.foreign, fields.article, fields.framed, fields.main]) {
    clickAt(point)
    screen.xdotool('key', 'alt+Left', 'XF86Back', 'x')
    screen.xdotool('click', 8)
  }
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
