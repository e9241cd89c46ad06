/*
 * Runs the bridge end to end in a real page: scripts run in the page call the exposed desk object,
 * and the handlers registered on the shell reply. The tests share one shell and, but for the last,
 * one page, so what a test leaves in that page is still there for the next. The echo handler
 * records its calls in a shared array, which a test empties before it checks the entries.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { Call, Page } from '../../index.ts'
import { bounds, html, startShell } from '../fixture.ts'

let setting: Awaited<ReturnType<typeof startShell>>
let page: Page
const calls: Call[] = []

beforeAll(async () => {
  setting = await startShell()
  const { shell, bridge } = setting
  // Each address but the frame's gets a document with a frame in it, which a later test needs to
  // see that frames lack desk.
  shell.partition().serve('app', async (_, url) => html(url.endsWith('/frame') ? 'frame' : '<iframe src="/frame">'))
  shell.answer('echo', (call, value) => {
    calls.push(call)
    return value
  })
  // Searches the text on the program's side, as an echoed text shows only what the page gets back.
  shell.answer('holds', (_, text: string, part: string) => text.includes(part))
  shell.answer('fail', () => {
    throw new Error('登录账号已变化')
  })
  shell.answerNow('locale', ({ mainFrame }) => ({ locale: 'zh_CN', mainFrame }))
  const window = await shell.createWindow({
    bounds,
    args: { flavour: 'test' },
    bridge: bridge(host => {
      const kept: (() => unknown)[] = []
      host.expose('desk', {
        echo: (value: unknown) => host.invoke('echo', value),
        holds: (text: string, part: string) => host.invoke('holds', text, part),
        fail: () => host.invoke('fail'),
        ask: () => host.ask('locale'),
        path: (file: unknown) => host.pathForFile(file),
        args: host.args,
        onNews(listener: (news: unknown) => unknown) {
          if (typeof listener !== 'function') throw new TypeError('订阅无效')
          // Sends the listener's result back through echo, so that a test can find it in calls.
          return host.on('news', async (news: never) => host.invoke('echo', await listener(news)))
        },
        subscribe(listeners: (() => unknown)[]) {
          // The listeners outlive this call, so callAll can try them before and after the returned
          // function has run.
          kept.push(...listeners)
          return () => listeners.map(listener => listener())
        },
        keep: (listener: () => unknown) => kept.push(listener),
        callAll: () => kept.map(listener => listener()),
      })
    }),
  })
  page = window.page
  await page.load('app://ui/')
})
afterAll(() => setting.end())

test('values, byte buffers and failures cross in both directions', async () => {
  const value = { text: '中文', list: [1, null, { deep: true }], own: 'app://ui/a.png' }
  // The program's form of an own address goes in, and the form that the page itself uses comes
  // back.
  expect(await page.run(`desk.echo(${JSON.stringify(value)})`)).toEqual({
    ...value,
    own: await page.run("new URL('/a.png', location.href).href"),
  })
  const kinds = `desk.echo([new Uint8Array(2), new ArrayBuffer(3)])
    .then(([part, whole]) => [part.constructor.name, part.buffer.byteLength, whole.byteLength])`
  // The buffer behind the returned array has just its 2 bytes: it is no window into a larger
  // message.
  expect(await page.run(kinds)).toEqual(['Uint8Array', 2, 3])
  // Sizes around the limits at which WebSocket frames change their format.
  const wrong = `Promise.all([0, 60, 125, 126, 65000, 65536, 3e6].map(async size => {
    const sent = { text: '中'.repeat(size), bytes: new Uint8Array(size).map((_, index) => index) }
    const { text, bytes } = await desk.echo(sent)
    const isWhole = (await desk.echo(sent.text)) === text && text === sent.text && bytes.length === size
    return isWhole && bytes.every((byte, index) => byte === sent.bytes[index]) ? [] : size
  })).then(sizes => sizes.flat())`
  // A size that fails is returned, so an empty list means that all passed. The largest makes a
  // text of 9 million bytes in UTF-8, as '中' takes three.
  expect(await page.run(wrong)).toEqual([])
  // Long texts are sent apart from the rest of their message.
  const long = `[\`\ufeff\${'中'.repeat(2e5)}(\${new URL('/a.png', location.href)})\`, '中'.repeat(2e5) + '\\ud83d', '😀'.repeat(1e6) + '中' + '😀'.repeat(1e6)]`
  // The first text starts with a byte order mark, which a decoder may drop. The second ends in
  // half a surrogate pair, which UTF-8 can't express. In the third, pairs start at even offsets
  // before the '中' and at odd ones after it, which tries splitting at both.
  const unchanged = `desk.echo({ long: ${long} }).then(({ long }) => ${long}.map((text, index) => text === long[index]))`
  expect(await page.run(unchanged)).toEqual([true, true, true])
  // The page put its own form of the address into the text; the handler must find the program's
  // form.
  expect(await page.run(`desk.holds(${long}[0], 'app://ui/a.png')`)).toBe(true)
  const failure = await page.run('desk.fail().catch(error => error.message)')
  expect(failure).toBe("Error invoking remote method 'fail': Error: 登录账号已变化")
})

test('listeners hear events, and what they return comes back', async () => {
  // The closing 0 is the script's result, which would otherwise be the function assigned to stop.
  await page.run('globalThis.heard = []; globalThis.stop = desk.onNews(async news => (heard.push(news), news + 1)); 0')
  calls.length = 0
  page.send('news', 1)
  await expect.poll(() => calls.length).toBe(1)
  await page.run('stop()')
  page.send('news', 2)
  // The answer to this echo is sent after the second event, so a listener that still heard the
  // event would have added 2 by now.
  expect(await page.run('desk.echo(0).then(() => heard)')).toEqual([1])
  expect(await page.run('try { desk.onNews(1) } catch (error) { [error.name, error.message].join(" ") }')).toBe(
    'TypeError 订阅无效',
  )
})

test('a listener is forgotten once it is unsubscribed; functions that are still in use are kept', async () => {
  const steps = `
    const stop = desk.subscribe([() => 'first', () => 'second'])
    desk.subscribe([() => 'third'])
    desk.keep(() => 'fourth')
    return [desk.callAll(), stop(), desk.callAll()]`
  const all = ['first', 'second', 'third', 'fourth']
  // The returned function gets both results one last time, and then its two listeners are
  // forgotten: calling them gives null. 'third' belongs to another subscription, and keep returned
  // no function to end its own.
  expect(await page.run(`(() => {${steps}})()`)).toEqual([all, ['first', 'second'], [null, null, 'third', 'fourth']])
})

test('the page can change nothing of the object, and only its main frame has it', async () => {
  // An assignment may throw or be ignored, so only the values afterwards count.
  expect(
    await page.run(`{ try { desk.echo = 1; desk.args.flavour = 1 } catch {}; try { desk = 1 } catch {}
      [typeof desk.echo, desk.args.flavour, Object.isFrozen(desk), typeof shellSend, typeof frames[0].desk] }`),
  ).toEqual(['function', 'test', true, 'undefined', 'undefined'])
})

test('the caller is who the browser says', async () => {
  calls.length = 0
  await page.run("history.pushState(0, '', '#/works')")
  // The address changes without a load, and the program may learn of it a little later.
  await expect.poll(() => page.url).toBe('app://ui/#/works')
  await page.run('desk.echo(1)')
  expect(calls).toEqual([{ page, mainFrame: true, url: 'app://ui/#/works' }])
  // The comparison above would accept an equal copy; this one needs the same object.
  expect(calls[0]?.page).toBe(page)
  expect(await page.run('desk.ask()')).toEqual({ locale: 'zh_CN', mainFrame: true })
})

test('a page whose socket breaks is answered all the same', async () => {
  const sent = vi.spyOn(WebSocket.prototype, 'send')
  // Gives the spy a message to record, by which the next line finds the sockets in use.
  await page.run('desk.echo(0)')
  for (const socket of new Set(sent.mock.contexts)) (socket as WebSocket).terminate()
  // Depending on whether the page knows already, the first long text arrives or fails; the next one arrives.
  const long = "desk.echo('中'.repeat(2e5)).then(text => text.length, error => error.message)"
  expect([2e5, "Error invoking remote method 'echo': Error: 连接中断，请重试"]).toContain(await page.run(long))
  await expect.poll(() => page.run(long)).toBe(2e5)
  expect(await page.run('desk.echo(1)')).toBe(1)
  sent.mockRestore()
})

test('a foreign page has the bridge, too, without a socket of its own', async () => {
  // This policy covers connections, too, so the page can't open a socket to another origin.
  const server = createServer((_, response) =>
    response.writeHead(200, { 'content-type': 'text/html', 'content-security-policy': "default-src 'self'" }).end('x'),
  )
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const { shell, bridge } = setting
  const view = await shell.createView({
    partition: 'persist:helper',
    bridge: bridge(host => {
      host.expose('desk', { echo: (value: unknown) => host.invoke('echo', value), ask: () => host.ask('locale') })
    }),
  })
  await view.page.load(`${origin}/start`)
  calls.length = 0
  // The bytes are spread into a plain array to compare them. ask gives its answer at once, without
  // a promise, even here.
  expect(await view.page.run('desk.echo(new Uint8Array([1, 2])).then(bytes => [...bytes, desk.ask().locale])')).toEqual(
    [1, 2, 'zh_CN'],
  )
  expect(calls[0]).toMatchObject({ mainFrame: true, url: `${origin}/start` })
  view.destroy()
  server.close()
})
