import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { CHANNEL_PATH, LONGEST_MESSAGE } from '#common/phone/frames.ts'
import { base64, idOf, type RelayCloud, relayTo, startMux, startRelayCloud, until } from './fixture.ts'

let cloud: RelayCloud
let desk: ReturnType<typeof relayTo>

beforeEach(async () => {
  cloud = await startRelayCloud()
  desk = relayTo(cloud)
})
afterEach(() => {
  desk.relay.close()
  cloud.close()
  vi.useRealTimers()
})

const stopClock = () =>
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })

/** Expects the next connection after `least` and before `most` milliseconds. */
async function expectAnother(least: number, most: number) {
  const before = cloud.tickets.length
  await vi.advanceTimersByTimeAsync(least - 1)
  expect(cloud.tickets).toHaveLength(before)
  await vi.advanceTimersByTimeAsync(most - least + 2)
  await until(() => cloud.tickets.length > before)
}

describe('the connection follows the account', () => {
  it('connects who is signed in, and nobody else', async () => {
    await desk.online()
    expect(cloud.tickets).toEqual(['Bearer token-of-ann'])
    expect(cloud.line().said).toEqual([{ type: 'authenticate', ticket: 't'.repeat(43), name: '店里的电脑' }])

    const first = cloud.line()
    desk.signIn('bea')
    await until(() => first.closed && cloud.lines.length === 2)
    expect(cloud.tickets).toEqual(['Bearer token-of-ann', 'Bearer token-of-bea'])

    desk.signIn(null)
    await until(() => cloud.line().closed)
    desk.relay.close()
    desk.signIn('ann')
    expect(desk.relay.snapshot()).toEqual({ state: 'offline', transport: 'cloud-relay' })
    expect(cloud.tickets).toHaveLength(2)
  })

  it('gives up the attempt of one account for the next', async () => {
    desk.relay.sync()
    desk.signIn('bea')
    await until(() => cloud.lines.length === 1)
    expect(cloud.tickets.at(-1)).toBe('Bearer token-of-bea')
  })
})

describe('the connection comes back', () => {
  it.each([
    { status: 404, state: 'unavailable', after: 60_000 },
    { status: 500, state: 'offline', after: 10_000 },
    { status: 401, state: 'offline', after: 10_000, checked: 1 },
    { status: 200, body: '{"ticket":"short"}', state: 'offline', after: 10_000 },
  ])('ticket answered $status: $state, again after $after ms', async ({ state, after, checked = 0, ...answer }) => {
    stopClock()
    Object.assign(cloud.answer, answer)
    desk.relay.sync()
    await until(() => desk.states.at(-1) === state && desk.states.includes('connecting'))
    expect(desk.sessions.checked).toBe(checked)
    await expectAnother(after, after)
  })

  it('after a socket that closes, and never when another computer has taken over', async () => {
    stopClock()
    await desk.online()
    cloud.line().socket.close(1012)
    await until(() => desk.relay.snapshot().state === 'offline')
    await expectAnother(3000, 7000)

    await until(() => cloud.lines.length === 2)
    cloud.line().socket.close(4001)
    await until(() => desk.sessions.checked)
    await vi.advanceTimersByTimeAsync(300_000)
    expect(cloud.tickets).toHaveLength(2)
  })

  it('when the cloud never says that it is ready', async () => {
    stopClock()
    desk.relay.sync()
    await until(() => cloud.lines.length && cloud.line().said.length)
    await vi.advanceTimersByTimeAsync(15_000)
    await until(() => cloud.line().closed && desk.relay.snapshot().state === 'offline')
    await expectAnother(3000, 7000)
  })

  it('from a dead line at once, long before its socket notices', async () => {
    stopClock()
    await desk.online()
    await vi.advanceTimersByTimeAsync(20_000)
    await until(() => cloud.line().said.some(({ type }) => type === 'ping'))
    cloud.say({ type: 'pong' })
    // The answer to a later frame shows that the pong has been processed.
    cloud.say({ type: 'ready' })
    await until(() => desk.states.filter(state => state === 'online').length === 2)
    cloud.line().socket.pause()
    await vi.advanceTimersByTimeAsync(60_000)
    expect(desk.relay.snapshot().state).toBe('online')
    await vi.advanceTimersByTimeAsync(20_000)
    expect(desk.relay.snapshot().state).toBe('offline')
    await expectAnother(3000, 7000)
    await until(() => cloud.lines.length === 2)

    cloud.lines[0]?.socket.terminate()
    await until(() => cloud.lines[0]?.closed)
    cloud.say({ type: 'ready' })
    await until(() => desk.relay.snapshot().state === 'online')
  })
})

describe('a frame that breaks a rule', () => {
  const [upload, channel, other] = [idOf('a'), idOf('c'), idOf('d')]
  const request = { type: 'request', id: other, method: 'GET', path: '/helper/', size: 0, contentType: '' }
  const piece = { type: 'ws-frame', id: channel, data: '', text: true, end: true }
  const ready = (length: number) => JSON.stringify({ type: 'ready', fill: '' }).replace('""', `"${'x'.repeat(length)}"`)
  const around = ready(0).length

  it.each<[string, 'line' | 'channel' | 'nothing', ...unknown[]]>([
    ['no JSON', 'line', 'ready'],
    ['the longest text', 'nothing', ready(LONGEST_MESSAGE - around)],
    ['a longer text', 'line', ready(LONGEST_MESSAGE - around + 1)],
    ['no id', 'line', { type: 'cancel' }],
    ['an id in capitals', 'line', { type: 'cancel', id: idOf('A') }],
    [
      'frames for nobody',
      'nothing',
      ...['cancel', 'body', 'ws-frame', 'ws-close', 'x'].map(type => ({ type, id: other })),
    ],
    ['a channel elsewhere', 'line', { type: 'ws-open', id: other, path: '/api/other' }],
    ['a channel with more to it', 'line', { type: 'ws-open', id: other, path: CHANNEL_PATH, name: 'x' }],
    ['a taken id', 'line', { type: 'ws-open', id: upload, path: CHANNEL_PATH }],
    [
      'a fifth channel',
      'line',
      ...['1', '2', '3', '4'].map(n => ({ type: 'ws-open', id: idOf(n), path: CHANNEL_PATH })),
    ],
    ['a ninth request', 'line', ...Array.from('12345678', n => ({ ...request, id: idOf(n) }))],
    [
      'a ninth one after a cancel',
      'nothing',
      ...Array.from('1234567', n => ({ ...request, id: idOf(n) })),
      { type: 'cancel', id: idOf('1') },
      request,
    ],
    ['a path out of the page', 'line', { ...request, path: '/helper/%2e%2e/api' }],
    ['an end without a code', 'line', { type: 'ws-close', id: channel, code: '1000' }],
    ['a channel piece that is no base64', 'channel', { ...piece, data: 'a' }],
    ['a channel piece without its kind', 'channel', { ...piece, text: undefined }],
    ['a message of two kinds', 'channel', { ...piece, end: false }, { ...piece, text: false }],
    ['a body that is no base64', 'line', { type: 'body', id: upload, data: 'YR==' }],
    ['too much body', 'line', { type: 'body', id: upload, data: base64('12345') }],
    ['too little body', 'line', { type: 'body-end', id: upload }],
    ['an unknown frame for a request', 'line', { type: 'x', id: upload }],
  ])('%s ends: %s', async (_, ends, ...frames) => {
    const mux = await startMux(() => {})
    desk.relay.close()
    desk = relayTo(cloud, { openRemoteSocket: async events => mux.open(events) })
    await desk.online()
    cloud.say({ ...request, id: upload, method: 'POST', size: 4 }, { type: 'ws-open', id: channel, path: CHANNEL_PATH })
    await cloud.answered(channel, 'ws-ready')
    cloud.say(...frames)
    if (ends === 'line') await until(() => cloud.line().closed)
    else {
      if (ends === 'channel') expect((await cloud.answered(channel, 'ws-close')).at(-1)).toMatchObject({ code: 1008 })
      // The connection still works, with everything that it carried before.
      cloud.say({ type: 'cancel', id: upload }, { ...request, id: idOf('e'), path: '/rpc/by-key/unknown-key' })
      cloud.say({ type: 'body-end', id: idOf('e') })
      expect((await cloud.answered(idOf('e'), 'end'))[0]).toMatchObject({ status: 404 })
      expect(cloud.line().said.some(({ type }) => type === 'ws-close')).toBe(ends === 'channel')
    }
    await mux.close()
  })
})
