/*
 * Runs the harness that `startHarness` builds against real child processes, while `page`, `screen`
 * and `seen` let a test steer the view and read what was done with it. A test stores its harness
 * in the shared `setting`, calls it as the app would, and then checks the answers, the files the
 * child left in the account's home, or the records in `seen`. The hook after each test ends
 * whatever `setting` holds, so a test has to assign it before anything that starts a child. Tests
 * that depend on waiting replace only the timeout functions, because the child and its messages
 * still need real time.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { key, startHarness } from './fixture.ts'
import { accountHome, ownerKey } from './runtime.ts'

let setting: ReturnType<typeof startHarness>
afterEach(() => setting.end())

const request = { operation: 'request', key }
/**
 * Deliberately too high up and too wide. With `x` at 300, the show test below expects `y` raised
 * from 10 to 44 and the width cut from 2000 to 700, while the height of 500 stays.
 */
const area = { x: 200, y: 10, width: 2000, height: 500 }

test('one child an account, whoever calls first, and it knows none of the program’s secrets', async () => {
  // Both variables are set before the harness exists, so they are in place whenever it puts
  // together the child's environment. One has to get through and the other must not.
  vi.stubEnv('MORVIA_SECRET', 'token')
  vi.stubEnv('PATHEXT', '.EXE')
  setting = startHarness()
  const { harness, folder } = setting
  // Two different entry points are called in the same tick, while no child is running yet. A start
  // that isn't shared would show up as a second line in `starts`.
  const [first] = await Promise.all([harness.wechatGrowth(request), harness.mentor({ operation: 'list' })])
  const { environment } = first as unknown as { environment: object }
  expect(environment).toMatchObject({ VAV_TELEMETRY_MODE: 'DISABLED', VAV_CLIENT_VERSION: '0.2.1-rc.5' })
  expect(environment).toHaveProperty('PATHEXT', '.EXE')
  expect(environment).not.toHaveProperty('MORVIA_SECRET')
  const home = accountHome(folder, ownerKey('user-1'))
  expect(readFileSync(join(home, 'starts'), 'utf8').trim().split('\n')).toHaveLength(1)
  vi.unstubAllEnvs()
})

test('a change of account ends the work of the old one, and its child', async () => {
  setting = startHarness()
  const { harness, account, folder } = setting
  await harness.wechatGrowth(request)
  // The child never answers this one.
  const waiting = harness.wechatGrowth({ operation: 'cancel', key })
  // The expectation is attached before the reset, so the rejection has a handler by the time it
  // happens.
  const outcome = expect(waiting).rejects.toThrow('账号已切换，请重新进入生意帮手')
  // Gives the waiting call a turn of the event loop to get under way before the account changes.
  await new Promise(setImmediate)
  account.id = 'user-2'
  account.generation = 2
  await harness.reset()
  await outcome
  const pid = Number(readFileSync(join(accountHome(folder, ownerKey('user-1')), 'starts'), 'utf8'))
  // Signal 0 delivers nothing and only tests whether the process exists, so the throw shows that
  // the old child is gone.
  expect(() => process.kill(pid, 0)).toThrow()
  // The new child has received exactly one message, numbered 1, so nothing of the old account's
  // work was carried over to it.
  await expect(harness.wechatGrowth(request)).resolves.toMatchObject({ received: [{ requestId: 1 }] })
})

test('a page that hangs holds up the end only for a moment', async () => {
  setting = startHarness()
  const { harness, page } = setting
  await harness.showHelper(area)
  page.run = () => new Promise(() => {})
  // Only these two are faked. `setImmediate` and the child's input and output go on as usual,
  // otherwise the reset could not proceed.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const ended = harness.reset()
  await vi.advanceTimersByTimeAsync(1000)
  // Real time is back before the last wait, so that whatever is left of the ending can take its
  // normal course. If the reset waited for the page itself, `ended` would never settle.
  vi.useRealTimers()
  await ended
})

test('the last of several shows and hides wins', async () => {
  setting = startHarness()
  const { harness, screen, seen } = setting
  // Not awaited, so that the hide arrives while the show is still under way. The overtaken show
  // resolves as hidden instead of failing, and no view is left on the screen.
  const early = harness.showHelper(area)
  harness.hide()
  expect(await early).toMatchObject({ state: 'hidden' })
  expect(screen.view).toBe(null)

  const [first, second] = await Promise.all([harness.showHelper(area), harness.showHelper({ ...area, x: 300 })])
  expect([first.state, second.state]).toEqual(['hidden', 'ready'])
  // Below the title bar and inside the window.
  expect(screen).toMatchObject({ area: { x: 300, y: 44, width: 700, height: 500 }, visible: true })
  // Showing the helper doesn't take the keyboard by itself; only the show with `opening` below
  // raises the count to 1.
  expect(screen.keyboard).toBe(0)
  await harness.showHelper({ ...area, x: 300, opening: true })
  expect(screen.keyboard).toBe(1)
  // Counts from the start of the test: the overtaken, repeated and reopened shows all made do with
  // a single view.
  expect(seen.views).toBe(1)
  expect(seen.loads.every(url => /^http:\/\/127\.0\.0\.1:\d+\/$/.test(url))).toBe(true)

  // The view begins at 300, so an `x` of 150 lies to its left and is sent as 0 rather than -150.
  // The width sent is the view's own 700.
  harness.navigationTooltip({ label: '工作台', x: 150, y: 60 })
  expect(seen.sent.at(-1)).toEqual(['morvia-harness:navigation-tooltip', { label: '工作台', x: 0, y: 20, width: 700 }])
  expect(() => harness.navigationTooltip({ label: '别的', x: 1, y: 1 })).toThrow('菜单提示无效')
})

test('the mentor’s conversation is opened with her screen, and not again after each menu', async () => {
  setting = startHarness()
  const { harness, seen } = setting
  // Filters the record anew at each call, so the counts below are totals since the start of the
  // test.
  const opened = () => seen.sent.filter(([event]) => event === 'morvia-harness:open-session').length
  await harness.showMentor({ ...area, opening: true })
  expect(opened()).toBe(1)
  harness.hide()
  expect(await harness.showMentor(area)).toMatchObject({ state: 'ready' })
  expect(opened()).toBe(1)
  // Naming a session and a prompt opens a conversation even without `opening`, which raises the
  // total to 2.
  await harness.showMentor({ ...area, sessionId: '0'.repeat(32), prompt: '怎么拍？' })
  expect(opened()).toBe(2)
})

test('answers the child only what it may ask', async () => {
  // The promise below replaces this at once with its own `resolve`. Until the test calls it, each
  // `media` call stays pending and keeps its place taken.
  let release = () => {}
  const held = new Promise<void>(resolve => {
    release = resolve
  })
  const media = vi.fn(async () => {
    await held
    return 'made'
  })
  setting = startHarness({ media })
  // Swaps the last character of `key` for the digit `place`, so the places 0 to 9 give ten
  // different ids of the same length.
  const ask = (place: number, args: object = {}) => ({
    kind: 'media',
    requestId: `${key.slice(0, -1)}${place}`,
    sessionId: 'one',
    operation: 'prepare',
    args,
  })
  // The first eight requests fill the places and the ninth, `ask(8)`, is turned away as busy. The
  // repeated id, the short id, the operation `draw` and the context request numbered 0 get no
  // answer at all.
  const { received } = await setting.exchange([
    ...Array.from({ length: 9 }, (_, place) => ask(place)),
    ask(0),
    { ...ask(1), requestId: 'short' },
    { ...ask(9), operation: 'draw' },
    { kind: 'context', requestId: 0 },
    { kind: 'context', requestId: 4 },
  ])
  await expect.poll(received).toEqual([
    {
      kind: 'media-response',
      requestId: ask(8).requestId,
      result: { error: expect.objectContaining({ code: 'BUSY' }) },
    },
    { kind: 'context-response', requestId: 4, context: { categories: [], brandAssets: null } },
  ])
  release()
  // The two earlier answers and the eight released ones make ten. Eight calls of `media` show that
  // the refused and ignored requests never got as far as it.
  await expect.poll(async () => (await received()).length).toBe(10)
  expect(media).toHaveBeenCalledTimes(8)
})

// A row holds the end of the test's name, the code that the child runs on its first start, and the
// sentence the user should see. The second child also ignores SIGTERM, so asking it to stop is not
// enough.
test.each([
  ['tells of its failure', "process.send({ kind: 'fatal' }); process.disconnect()", '生意帮手启动失败，请重试'],
  [
    'gives no sound address and won’t end',
    "setInterval(() => {}, 1000); process.on('SIGTERM', () => {}); process.send({ kind: 'ready', url: 'http://localhost:1/' })",
    '生意帮手界面加载失败，请重试',
  ],
])('a child that %s: the user hears why, and the next call starts another', async (_, first, sentence) => {
  // The script leaves a mark in the account's home before it misbehaves. The first start therefore
  // fails, and the next one finds the mark and behaves as a working child with a server of its
  // own.
  const failing = `import { existsSync, writeFileSync } from 'node:fs'
    const mark = process.env.VAV_HOME + '/tried'
    if (!existsSync(mark)) { writeFileSync(mark, ''); ${first} }
    else { process.on('message', ({ kind, requestId }) => kind === 'shutdown' ? process.exit() : process.send({ kind: 'article-response', requestId, value: 'again' }))
      const server = (await import('node:http')).createServer((_, response) => response.end()).listen(0, '127.0.0.1', () =>
        process.send({ kind: 'ready', url: 'http://127.0.0.1:' + server.address().port + '/' })) }`
  // Faked before the harness is made, so that timeouts it sets from here on can be run out at once
  // by the jump of six seconds below.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  setting = startHarness({}, failing)
  const { harness, seen } = setting
  await expect(harness.wechatGrowth(request)).rejects.toThrow(sentence)
  vi.advanceTimersByTime(6000)
  vi.useRealTimers()
  await expect.poll(() => seen.failures).toEqual([sentence])
  await expect(harness.wechatGrowth(request)).resolves.toBe('again')
})

test('an engine that can’t be run is said to be just that, every time anew', async () => {
  setting = startHarness({ executable: '/nowhere' })
  const { harness, seen } = setting
  // The list of failures grows by one per round, so the second call really tried again instead of
  // repeating a remembered error.
  for (const count of [1, 2]) {
    await expect(harness.wechatGrowth(request)).rejects.toThrow('生意帮手运行时启动失败')
    expect(seen.failures).toEqual(Array(count).fill('生意帮手运行时启动失败'))
  }
})

test('a page that didn’t load is loaded again by the next show', async () => {
  setting = startHarness()
  const { harness, page, seen } = setting
  // Only the first load fails; later ones go to the page's own `load`. The view survives the
  // failure, which is why one view is enough for both shows.
  vi.spyOn(page, 'load').mockRejectedValueOnce(new Error('net::ERR_CONNECTION_REFUSED'))
  await expect(harness.showHelper(area)).rejects.toThrow('生意帮手界面加载失败，请重试')
  expect(await harness.showHelper(area)).toMatchObject({ state: 'ready' })
  expect(seen.views).toBe(1)
})

test.each([
  ['went with the window’s page is no failure', 'closed', []],
  ['crashed is one', 'crashed', ['生意帮手界面已停止，请重新打开']],
] as const)('a view that %s, and the next show opens another', async (_, end, failures) => {
  setting = startHarness()
  const { harness, page, seen } = setting
  const listeners = new Map<string, () => void>()
  // Keeps the listeners so that the test can fire an event itself. If the harness had not listened
  // for it, nothing would happen below and the count of views would stay at 1.
  vi.spyOn(page, 'on').mockImplementation((event, listener) => {
    listeners.set(event, listener)
    return () => {}
  })
  await harness.showHelper(area)
  listeners.get(end)?.()
  expect(await harness.showHelper(area)).toMatchObject({ state: 'ready' })
  expect([seen.views, seen.loads.length, seen.failures]).toEqual([2, 2, failures])
})

test('the phone reaches the host’s own server and nothing else', async () => {
  setting = startHarness()
  const { harness } = setting
  const response = await harness.remoteRequest({ path: '/api/session/list', method: 'POST', body: '{}' })
  expect(await response.json()).toMatchObject({
    headers: { cookie: 'session=one', origin: expect.stringMatching(/^http:..127/) },
  })
  // All three resolve to another host under the URL rules, even the last, since a backslash counts
  // as a slash in http addresses. A check for a leading slash alone would let two of them pass.
  for (const path of ['//example.com/', 'https://example.com/', '/\\example.com/']) {
    await expect(harness.remoteRequest({ path, method: 'GET' })).rejects.toThrow('生意帮手连接无效')
  }
  // This path stays on the host, so it gets past the check above and is refused with a different
  // sentence.
  await expect(harness.remoteRequest({ path: '/api/moved', method: 'GET' })).rejects.toThrow('生意帮手会话尚未就绪')
})
