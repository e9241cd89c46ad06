/*
 * Plays both ends of the relay between a phone and a desktop: `desktop` connects by WebSocket and
 * answers frames by hand, while `ask`, `statusOf` or a second socket acts as the phone. A typical
 * test brings a desktop online, starts a phone request without awaiting it, takes the `id` from
 * the frame that arrives and answers under that `id`. Awaiting the phone first would hang, because
 * its answer depends on frames that the test has yet to send. The account token is renewed before
 * each test, and the sockets collected in `opened` are closed after it.
 */
import { request as httpRequest } from 'node:http'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { CHUNK, type CloudFrame, type DesktopFrame } from '#common/phone/frames.ts'
import { cloudForEachTest } from '../fixture.ts'
import { offlineSentence } from './client.ts'

const local = cloudForEachTest()
const helper = '/v1/desktop-relay/helper/'
const opened: { close(): void }[] = []
let token: string

beforeEach(() => {
  token = local.signIn()
})
afterEach(() => {
  // `splice(0)` empties the list while handing it over, so the next test doesn't close these
  // sockets again. This runs even when a test fails halfway.
  for (const each of opened.splice(0)) each.close()
})

/**
 * Replaces the first "http" alone, so the scheme becomes ws and the rest of the origin stays as it
 * is.
 */
const addressOf = (path: string) => local.cloud.origin.replace('http', 'ws') + path
const ticketFor = async (user: string) =>
  (await local.ask('POST', '/v1/desktop-relay/connect-ticket', { token: user })).value.ticket as string

/** A fake desktop, for which the test sends all answers. */
async function desktop(ticket: string) {
  const socket = new WebSocket(addressOf('/v1/desktop-relay/connect'))
  opened.push(socket)
  const heard: CloudFrame[] = []
  const say = (frame: DesktopFrame) => socket.send(JSON.stringify(frame))
  // Created at once, not when a test asks for it, so a close that comes early still gives its
  // code.
  const closed = new Promise<number>(resolve => socket.on('close', resolve))
  socket.on('message', data => heard.push(JSON.parse(String(data))))
  socket.on('open', () => say({ type: 'authenticate', ticket, name: '店里的电脑' }))
  return {
    say,
    closed,
    // Drops the connection without a closing handshake, as when the computer loses its network.
    end: () => socket.terminate(),
    heard,
    /** Waits for the next frame of this type and removes it from the list. */
    async next<Type extends CloudFrame['type']>(type: Type) {
      // Frames of other types may come first. They stay in `heard` in their order, and tests count
      // or collect them there later.
      await expect.poll(() => heard.some(frame => frame.type === type)).toBe(true)
      const [frame] = heard.splice(
        heard.findIndex(each => each.type === type),
        1,
      )
      return frame as Extract<CloudFrame, { type: Type }>
    },
  }
}
/**
 * The default is evaluated at each call, so it is the token of the running test. Taking `ready`
 * out of the list also leaves `heard` empty, which later checks for silence rely on.
 */
async function online(user = token) {
  const own = await desktop(await ticketFor(user))
  await own.next('ready')
  return own
}

/**
 * The caller's headers come last and may replace the token. They must be a plain object, since
 * spreading a `Headers` instance yields nothing.
 */
const ask = (path: string, options: RequestInit = {}) =>
  fetch(local.cloud.origin + path, { ...options, headers: { Authorization: `Bearer ${token}`, ...options.headers } })
const base64 = (content: string | Uint8Array) => Buffer.from(content).toString('base64')

test('a request reaches the desktop in pieces, and its answer streams back while it is written', async () => {
  const own = await online()
  // Five bytes more than two full chunks need at least three pieces. The character takes three
  // bytes, so a cut may fall inside it, and only joining bytes instead of strings restores the
  // body.
  const sent = Buffer.alloc(CHUNK * 2 + 5, '好')
  const answer = ask(`${helper}api/x?a=%2F`, { method: 'PATCH', body: sent, headers: { 'Content-Type': 'text/x' } })
  const { id, ...announced } = await own.next('request')
  expect(announced).toEqual({
    type: 'request',
    method: 'PATCH',
    path: '/helper/api/x?a=%2F',
    size: sent.length,
    contentType: 'text/x',
  })
  // The upload sends `body-end` after its last piece, so by now all pieces are in `heard`.
  await own.next('body-end')
  // `flatMap` flattens arrays but not Buffers, so each piece stays one element and its length can
  // be checked.
  const pieces = own.heard.flatMap(frame => (frame.type === 'body' ? Buffer.from(frame.data, 'base64') : []))
  expect(pieces.every(({ length }) => length <= CHUNK)).toBe(true)
  expect(Buffer.concat(pieces).equals(sent)).toBe(true)

  own.say({ type: 'head', id, status: 404, contentType: 'text/y' })
  own.say({ type: 'chunk', id, data: base64('早') })
  const response = await answer
  expect([response.status, response.headers.get('content-type')]).toEqual([404, 'text/y'])
  const reader = response.body?.getReader()
  expect(Buffer.from((await reader?.read())?.value ?? []).toString()).toBe('早')
  // Sent only after the first chunk was read. The two can't merge into one read, and the first
  // read proves that the phone needn't wait for the end.
  own.say({ type: 'chunk', id, data: base64('安') })
  own.say({ type: 'end', id })
  expect(Buffer.from((await reader?.read())?.value ?? []).toString()).toBe('安')
  expect((await reader?.read())?.done).toBe(true)
})

// "half" is 4 bytes. In the short body, `end` arrives with 4 received of 20 declared, so the
// exchange breaks off; without a declared length the same `end` would count as complete.
test.each<[string, number | undefined, (own: Awaited<ReturnType<typeof online>>, id: string) => void]>([
  ['an error', undefined, (own, id) => own.say({ type: 'error', id })],
  ['a short body', 20, (own, id) => own.say({ type: 'end', id })],
  ['a lost desktop', undefined, own => own.end()],
  ['another desktop', 20, () => void online()],
  ['an order', undefined, () => void local.order({ do: 'desktop', code: 1011 })],
])('%s never makes half an answer look whole', async (_, contentLength, trouble) => {
  const own = await online()
  const answer = ask(helper)
  const { id } = await own.next('request')
  own.say({ type: 'head', id, status: 200, contentType: 'text/plain', contentLength })
  own.say({ type: 'chunk', id, data: base64('half') })
  // The phone has its status 200 before the trouble starts, so the failure can no longer show in
  // the status. Reading the body must reject instead of returning "half".
  const response = await answer
  trouble(own, id)
  await expect(response.text()).rejects.toThrow()
})

test('a ninth request waits for its turn, and one whose phone hangs up is cancelled', async () => {
  const own = await online()
  const phones = Array.from({ length: 9 }, () => new AbortController())
  // A hung-up request becomes 0 instead of a rejection, so `Promise.all` can collect all nine
  // results.
  const answers = phones.map(({ signal }) =>
    ask(helper, { signal }).then(
      ({ status }) => status,
      () => 0,
    ),
  )
  // `body-end` is sent for an empty body too, so counting it counts the requests that the desktop
  // has received in full. The ninth is still waiting for a turn.
  await expect.poll(() => own.heard.filter(({ type }) => type === 'body-end').length).toBe(8)
  const first = await own.next('request')
  own.say({ type: 'head', id: first.id, status: 204, contentType: '' })
  // Ending the first exchange frees its turn, which lets the ninth request through and raises the
  // count to 9.
  own.say({ type: 'end', id: first.id })
  await expect.poll(() => own.heard.filter(({ type }) => type === 'body-end').length).toBe(9)
  // The answered request has already dropped its abort listener, so nine aborts lead to eight
  // `cancel` frames. Which phone got the 204 depends on the order of arrival, hence the sorting
  // below.
  for (const phone of phones) phone.abort()
  await expect.poll(() => own.heard.filter(({ type }) => type === 'cancel').length).toBe(8)
  expect((await Promise.all(answers)).sort()).toEqual([0, 0, 0, 0, 0, 0, 0, 0, 204])
})

test('a live connection carries both kinds of messages whole, and both sides can end it', async () => {
  const own = await online()
  const phone = () => {
    const socket = new WebSocket(addressOf(`${helper}api/remote.mux`), {
      headers: { Authorization: `Bearer ${token}` },
    })
    opened.push(socket)
    const heard: [string, boolean][] = []
    socket.on('message', (data, binary) => heard.push([String(data), binary]))
    const closed = new Promise<number>(resolve => socket.on('close', resolve))
    return { socket, heard, closed, open: new Promise(resolve => socket.on('open', resolve)) }
  }
  const one = phone()
  const { id } = await own.next('ws-open')
  own.say({ type: 'ws-ready', id })
  // Two frames with `end` false and then true make one message. The empty binary frame after them
  // must still arrive as a message of its own.
  own.say({ type: 'ws-frame', id, data: base64('早'), text: true, end: false })
  own.say({ type: 'ws-frame', id, data: base64('安'), text: true, end: true })
  own.say({ type: 'ws-frame', id, data: '', text: false, end: true })
  await expect
    .poll(() => one.heard)
    .toEqual([
      ['早安', false],
      ['', true],
    ])
  // One byte over a chunk: the first frame is full and has `end` false, the second carries the
  // single "x" left over. The socket is surely open here, since it has already received messages.
  one.socket.send('x'.repeat(CHUNK + 1))
  expect(await own.next('ws-frame')).toMatchObject({ text: true, end: false })
  expect(await own.next('ws-frame')).toEqual({ type: 'ws-frame', id, data: base64('x'), text: true, end: true })
  one.socket.close(1000)
  expect(await own.next('ws-close')).toEqual({ type: 'ws-close', id, code: 1000 })

  const two = phone()
  const second = await own.next('ws-open')
  own.say({ type: 'ws-ready', id: second.id })
  // A socket closed before it opens would not report the desktop's code, so the test waits for it.
  await two.open
  own.say({ type: 'ws-close', id: second.id, code: 1008 })
  expect(await two.closed).toBe(1008)
})

test('who signs out on the phone’s page hears no more of the computer', async () => {
  const own = await online()
  const phone = '13800138000'
  const { challenge_id } = (await local.ask('POST', '/~phone/code', { body: { phone } })).value
  const signIn = JSON.stringify({ phone, code: local.sms.at(-1)?.[1], challenge_id })
  const signedIn = await fetch(`${local.cloud.origin}/~phone/sign-in`, { method: 'POST', body: signIn })
  // Keeps the name and value alone; attributes such as Path follow the first semicolon and don't
  // belong in a request. No bearer token is sent, because the cookie counts only without one.
  const headers = { Cookie: signedIn.headers.get('set-cookie')?.split(';')[0] ?? '' }
  const socket = new WebSocket(addressOf(`${helper}api/remote.mux`), { headers })
  opened.push(socket)
  const heard: string[] = []
  socket.on('message', data => heard.push(String(data)))
  const closed = new Promise(resolve => socket.on('close', resolve))

  const { id } = await own.next('ws-open')
  own.say({ type: 'ws-ready', id })
  own.say({ type: 'ws-frame', id, data: base64('早'), text: true, end: true })
  // Shows that the connection works before signing out; otherwise the silence afterwards would
  // prove nothing.
  await expect.poll(() => heard).toEqual(['早'])
  await local.ask('POST', '/~phone/sign-out', { headers })
  own.say({ type: 'ws-frame', id, data: base64('安'), text: true, end: true })
  // Nothing can arrive after the close, so the check of `heard` below is final.
  expect(await closed).toBe(1008)
  expect(heard).toEqual(['早'])
})

test('only the newest desktop of an account answers, and a ticket lets one in once', async () => {
  expect(await (await ask(helper)).json()).toEqual({ detail: offlineSentence })
  const first = await online()
  const ticket = await ticketFor(token)
  const second = await desktop(ticket)
  expect(await first.closed).toBe(4001)
  await second.next('ready')
  expect(await (await desktop(ticket)).closed).toBe(1008)
  const late = await ticketFor(token)
  // Moves the clock just past a minute, after which even an unused ticket is refused.
  local.pass(60_001)
  expect(await (await desktop(late)).closed).toBe(1008)
  second.say({ type: 'ping' })
  await second.next('pong')
  // From here on a ping stays unanswered: `ready` and the first `pong` were taken out, so a second
  // `pong` would show up in the empty list at the end.
  local.order({ do: 'desktop' })
  second.say({ type: 'ping' })
  await online()
  expect(await second.closed).toBe(4001)
  expect(second.heard).toEqual([])
})

/** Returns the status of a request, even with headers that `fetch` doesn't allow. */
const statusOf = (path: string, headers: Record<string, string>) =>
  new Promise<number>((resolve, reject) => {
    const sent = httpRequest(local.cloud.origin + path, { headers }, response => {
      response.resume()
      resolve(response.statusCode ?? 0)
    })
    sent.on('error', reject)
    sent.end()
  })

test('nobody else gets through, and what would end the connection is refused before', async () => {
  const own = await online()
  const mine = { Authorization: `Bearer ${token}` }
  const upgrade = {
    Connection: 'Upgrade',
    Upgrade: 'websocket',
    'Sec-WebSocket-Version': '13',
    'Sec-WebSocket-Key': base64('0123456789abcdef'),
  }
  const socket = `${helper}api/remote.mux`
  // The 503 is another account, which is signed in but has no desktop and must not reach this one.
  // The first foreign Origin is the same machine on another port, which still differs from Host.
  // "same-site" is refused although Host is right and Origin is absent.
  const cases: [number, string, Record<string, string>][] = [
    [401, helper, {}],
    [401, socket, upgrade],
    [503, helper, { Authorization: `Bearer ${local.signIn('13800138001')}` }],
    [403, helper, { ...mine, Origin: 'http://127.0.0.1:1' }],
    [403, socket, { ...mine, ...upgrade, Origin: 'http://evil.test' }],
    [403, helper, { ...mine, Host: 'evil.test' }],
    [403, '/~phone/state', { Host: 'evil.test' }],
    [403, helper, { ...mine, 'Sec-Fetch-Site': 'same-site' }],
    [422, `${helper}a%2f..%2f..%2fb`, mine],
    [422, `${helper}${'x'.repeat(4100)}`, mine],
    [422, helper, { ...mine, 'Content-Type': 'x'.repeat(151) }],
  ]
  for (const [status, path, headers] of cases)
    expect([status, path, headers]).toEqual([await statusOf(path, headers), path, headers])
  const large = await ask(helper, { method: 'POST', body: Buffer.alloc(33 * 1024 * 1024) })
  expect(large.status).toBe(413)
  // `ready` was already taken, so a frame from any refused request would be found here.
  expect(own.heard).toEqual([])
})
