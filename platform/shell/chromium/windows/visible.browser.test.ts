import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test, vi } from 'vitest'
import { bounds, html, startShell } from '../fixture.ts'
import { skipWithReason, startScreen } from './fixture.ts'

test('in a real window a message comes before all else, a view lies on its place, hidden pages stay hidden, and a minimised window asks for files', async ({
  skip,
}) => {
  const screen = await startScreen({ managed: true })
  if (typeof screen === 'string') return skipWithReason(skip, screen)
  for (const [name, value] of Object.entries(screen.env)) vi.stubEnv(name, value)
  const setting = await startShell({ headless: false })
  const { shell } = setting
  const foreign = createServer((_, response) =>
    response.setHeader('content-type', 'text/html').end('<title>helper</title><textarea>'),
  )
  await new Promise<void>(resolve => foreign.listen(0, '127.0.0.1', resolve))
  /** Presses the key until the question is answered: a window that has just come forward may miss the first time. */
  const answered = (question: Promise<number>, key: string) => {
    let button: number | null = null
    question.then(answer => {
      button = answer
    })
    return expect.poll(() => screen.xdotool('key', key) || button, { interval: 500 })
  }
  const isActive = (title: string) => expect.poll(() => screen.xdotool('getactivewindow', 'getwindowname')).toBe(title)
  const shown = () => screen.xdotool('search', '--onlyvisible', '--name', '.').split('\n').sort()
  try {
    shell.partition().serve('app', async () => html('<title>workbench</title>'))
    const window = await shell.createWindow({ bounds })
    await window.page.load('app://ui/')
    await isActive('workbench')
    const before = shown()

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

    const view = await shell.createView({ partition: 'persist:helper' })
    const address = `http://127.0.0.1:${(foreign.address() as AddressInfo).port}/`
    await view.page.load(address)
    view.place({ x: 300, y: 44, width: 500, height: 400 })
    window.add(view)
    const typed = () => view.page.run('document.querySelector("textarea").value')
    const { id } = screen.window('workbench')
    // The browser gives no press to a view that it hasn't painted yet.
    const press = () =>
      screen.xdotool('mousemove', '--window', id, 330, 60, 'click', 1) ||
      view.page.run('document.hasFocus() && document.activeElement.localName')
    await expect.poll(press, { interval: 500 }).toBe('textarea')
    screen.xdotool('mousemove', '--window', id, 10, 10, 'key', 'a')
    await expect.poll(typed).toBe('a')
    // The view leaves the keyboard to a question, and has it again afterwards, in the same field.
    const next = shell.message(window, { message: '清空吗？', buttons: ['清空', '取消'] })
    await expect.poll(() => window.page.run("document.querySelector('[data-message-box]') !== null")).toBe(true)
    view.takeKeyboard()
    await answered(next, 'Escape').toBe(1)
    await expect.poll(() => view.page.run('document.hasFocus()')).toBe(true)
    screen.xdotool('key', 'b')
    await expect.poll(typed).toBe('ab')
    // Only the window's page can refuse to be left.
    await view.page.run('onbeforeunload = event => event.preventDefault(); 0')
    await view.page.load(address)

    const card = await shell.createWindow({
      bounds: { ...bounds, width: 1080, height: 1440 },
      hidden: true,
      partition: 'card',
    })
    await card.page.load('data:text/html,card')
    expect(await card.page.capture()).toBeTruthy()
    expect(shown()).toEqual(before)

    window.minimise()
    await expect.poll(() => window.page.run('document.hidden')).toBe(true)
    const picked = shell.openDialog(window, {})
    await expect.poll(() => screen.window('打开文件').isShown).toBe(true)
    screen.xdotool('windowactivate', '--sync', screen.window('打开文件').id, 'key', 'Escape')
    expect(await picked).toEqual([])

    view.destroy()
    const crashed = new Promise<void>(resolve => window.page.on('crashed', resolve))
    window.page.load('chrome://crash').catch(() => {})
    await crashed
    for (const [key, button] of Object.entries({ Escape: 2, Return: 0 })) {
      const asked = shell.message(window, { message: key, buttons: ['重新加载', '稍后', '退出'] })
      await isActive(key)
      await answered(asked, key).toBe(button)
    }
  } finally {
    await setting.end()
    foreign.close()
    screen.stop()
  }
})
