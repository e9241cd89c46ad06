import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test, vi } from 'vitest'
import { bounds, html, startShell } from '../fixture.ts'
import { skipWithReason, startScreen } from './fixture.ts'

test('with a display, windows show themselves when told and hold their views', async ({ skip }) => {
  const screen = await startScreen()
  if (typeof screen === 'string') return skipWithReason(skip, screen)
  const systemWindow = screen.window
  // A high-resolution screen with two pixels per CSS pixel.
  vi.stubEnv('DISPLAY', screen.display)
  vi.stubEnv('GDK_SCALE', '2')
  const setting = await startShell({ headless: false })
  const foreign = createServer((_, response) =>
    response.setHeader('content-type', 'text/html').end('<title>helper</title>'),
  )
  await new Promise<void>(resolve => foreign.listen(0, '127.0.0.1', resolve))
  const { shell } = setting
  try {
    shell.partition().serve('app', async () => html('<title>workbench</title>'))
    const window = await shell.createWindow({ bounds, show: false })
    await window.page.load('app://ui/')
    await expect.poll(() => systemWindow('workbench')).toMatchObject({ isShown: false, area: [80, 60, 1800, 1200] })
    window.show()
    await expect.poll(() => systemWindow('workbench').isShown).toBe(true)

    const view = await shell.createView({ partition: 'persist:helper' })
    await view.page.load(`http://127.0.0.1:${(foreign.address() as AddressInfo).port}/`)
    expect(systemWindow('helper').isShown).toBe(false)
    view.place({ x: 300, y: 44, width: 500, height: 400 })
    window.add(view)
    await expect.poll(() => systemWindow('helper')).toMatchObject({ isShown: true, area: [680, 148, 1000, 800] })
    view.place({ x: 200, y: 100, width: 300, height: 200 })
    await expect.poll(() => view.page.run('[innerWidth, innerHeight]')).toEqual([300, 200])

    // It takes the keyboard from its own window only.
    const keyboard = () => screen.xdotool('getwindowfocus', '-f')
    screen.xdotool('windowfocus', '--sync', systemWindow('workbench').id)
    view.takeKeyboard()
    await expect.poll(keyboard).toBe(systemWindow('helper').id)
    const other = await shell.createWindow({ bounds })
    await other.page.load('data:text/html,<title>other</title>')
    await expect.poll(() => systemWindow('other').isShown).toBe(true)
    screen.xdotool('windowfocus', '--sync', systemWindow('other').id)
    view.takeKeyboard()
    for (const width of [310, 300]) {
      view.place({ x: 200, y: 100, width, height: 200 })
      await expect.poll(() => view.page.run('innerWidth')).toBe(width)
    }
    expect(keyboard()).toBe(systemWindow('other').id)
    other.destroy()

    window.remove(view)
    await expect.poll(() => systemWindow('helper').isShown).toBe(false)

    const card = await shell.createWindow({
      bounds: { ...bounds, width: 1080, height: 1440 },
      hidden: true,
      partition: 'card',
    })
    await card.page.load('data:text/html,card')
    expect(await card.page.capture()).toBeTruthy()
    const closed = new Promise<void>(resolve => window.on('closed', resolve))
    window.add(view)
    await expect.poll(() => systemWindow('helper').isShown).toBe(true)
    window.close()
    await closed
    await expect.poll(() => view.page.closed).toBe(true)
  } finally {
    await setting.end()
    foreign.close()
    screen.stop()
  }
})

test('on a plain desktop a message is drawn by the page, or has a window of its own where none can', async ({
  skip,
}) => {
  const screen = await startScreen({ managed: true })
  if (typeof screen === 'string') return skipWithReason(skip, screen)
  vi.stubEnv('DISPLAY', screen.display)
  const setting = await startShell({ headless: false, plain: true })
  const { shell } = setting
  /** Presses the key until the question is answered: a window that has just come forward may miss the first time. */
  const answered = (question: Promise<number>, key: string) => {
    let button: number | null = null
    question.then(answer => {
      button = answer
    })
    return expect.poll(() => screen.xdotool('key', key) || button, { interval: 500 })
  }
  const isActive = (title: string) => expect.poll(() => screen.xdotool('getactivewindow', 'getwindowname')).toBe(title)
  try {
    shell.partition().serve('app', async () => html('<title>workbench</title>'))
    const window = await shell.createWindow({ bounds })
    await window.page.load('app://ui/')

    // The browser of another partition starts without a window, which would lie over this one.
    await isActive('workbench')
    const shown = () => screen.xdotool('search', '--onlyvisible', '--name', '.').split('\n').sort()
    const before = shown()
    await shell.partition('persist:helper').cookies('http://127.0.0.1/')

    // The page draws it while it can. Going back waits until it's answered.
    for (const step of ['#a', '#b']) await window.page.run(`location.hash = '${step}'; 0`)
    await window.page.run(`
      const field = document.body.appendChild(document.createElement('input'))
      field.focus()
      field.onblur = () => { field.value = 'left' }
      document.addEventListener('focusout', field.onblur)
      0`)
    const asked = shell.message(window, { message: '离开吗？', buttons: ['离开', '留下'] })
    await expect.poll(() => window.page.run("document.querySelector('[data-message-box]') !== null")).toBe(true)
    // The browser keeps keys from a page that it hasn't painted yet, and follows Alt+Left by itself.
    await expect.poll(() => window.page.run("performance.getEntriesByName('first-contentful-paint').length")).toBe(1)
    screen.xdotool('windowactivate', '--sync', screen.window('workbench').id, 'key', 'alt+Left')
    await answered(asked, 'Escape').toBe(1)
    expect(await window.page.run('location.hash')).toBe('#b')
    // The field has the focus again, and the page hasn't seen it leave.
    const focused = () => window.page.run('[document.activeElement.tagName, document.activeElement.value]')
    await expect.poll(focused).toEqual(['INPUT', ''])

    expect(shown()).toEqual(before)

    // The question before closing is drawn in the window that it is about, although the user works in a view's.
    const view = await shell.createView({ partition: 'persist:helper' })
    await view.page.load('data:text/html,<title>helper</title>')
    view.place({ x: 0, y: 0, width: 400, height: 300 })
    window.add(view)
    await expect.poll(() => screen.window('helper').isShown).toBe(true)
    screen.xdotool('windowactivate', '--sync', screen.window('helper').id)
    await expect.poll(() => view.page.run('document.hasFocus()')).toBe(true)
    await window.page.run("addEventListener('beforeunload', event => event.preventDefault()); 0")
    const closing = new Promise<number>(resolve => {
      window.mayClose(async () => {
        resolve(await shell.message(window, { message: '关闭吗？', buttons: ['关闭', '留下'] }))
        return false
      })
    })
    window.close()
    await isActive('workbench')
    await expect.poll(() => window.page.run("document.querySelector('[data-message-box]') !== null")).toBe(true)
    await answered(closing, 'Escape').toBe(1)
    window.remove(view)

    const crashed = new Promise<void>(resolve => window.page.on('crashed', resolve))
    window.page.load('chrome://crash').catch(() => {})
    await crashed
    for (const [key, button] of Object.entries({ Escape: 2, Return: 0 })) {
      const asked = shell.message(window, { message: key, buttons: ['重新加载', '稍后', '退出'] })
      await isActive(key)
      await answered(asked, key).toBe(button)
    }

    // The view outlives its window, since its page may still have to save what was typed.
    shell.onQuit(() => 'hold')
    window.add(view)
    const other = await shell.createWindow({ bounds, partition: 'persist:helper' })
    const closed = new Promise<void>(resolve => window.on('closed', resolve))
    window.destroy()
    await closed
    await other.page.load('data:text/html,other')
    expect(view.page.closed).toBe(false)
  } finally {
    await setting.end()
    screen.stop()
  }
})
