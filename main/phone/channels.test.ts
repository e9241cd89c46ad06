/*
 * Tests the phone's channels from end to end, with a scripted cloud on one side and a real
 * WebSocket server as the agent host on the other. `open` asks for a channel as the phone would
 * and returns the host's socket. What the host receives gathers in `heard`, and what the phone
 * would receive is read from the frames that the cloud was sent. The tests cover order, joining
 * and splitting of messages, and who learns of an end with which code.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { WebSocket } from 'ws'
import { CHANNEL_PATH, MAX_BODY, MAX_FRAME } from '#common/phone/frames.ts'
import {
  base64,
  idOf,
  type RelayCloud,
  relayTo,
  type Said,
  startMux,
  startRelayCloud,
  textOf,
  until,
} from './fixture.ts'

const id = idOf('c')

let cloud: RelayCloud
let desk: ReturnType<typeof relayTo>
let mux: Awaited<ReturnType<typeof startMux>>
let host: WebSocket | undefined
/**
 * Answers with a body of MAX_BODY bytes, to keep the line to the cloud busy while a channel is in
 * use.
 */
const sendFile = vi.fn(async () => new Response(Buffer.alloc(MAX_BODY)))
const heard: { data: Buffer; isBinary: boolean }[] = []

beforeEach(async () => {
  heard.length = 0
  sendFile.mockClear()
  // `open` waits for this to be set, so a socket left from the previous test would be returned too
  // early.
  host = undefined
  mux = await startMux(socket => {
    host = socket
    socket.on('message', (data, isBinary) => heard.push({ data: data as Buffer, isBinary }))
  })
  cloud = await startRelayCloud()
  desk = relayTo(cloud, {
    openRemoteSocket: async events => mux.open(events),
    remoteRequest: sendFile,
  })
  await desk.online()
})
afterEach(async () => {
  desk.relay.close()
  cloud.close()
  await mux.close()
  vi.useRealTimers()
})

/**
 * Goes through the whole handshake. Once 'ws-ready' has arrived, frames from the phone are
 * accepted.
 */
async function open(): Promise<WebSocket> {
  cloud.say({ type: 'ws-open', id, path: CHANNEL_PATH })
  await cloud.answered(id, 'ws-ready')
  return until(() => host)
}
/**
 * One frame from the phone, by default a complete text message; `more` overrides single fields,
 * such as `end: false` for an unfinished one.
 */
const piece = (text: string, more = {}) => ({
  type: 'ws-frame',
  id,
  data: base64(text),
  text: true,
  end: true,
  ...more,
})
const request = { type: 'request', id: idOf('e'), method: 'GET', size: 0, contentType: '' }
/**
 * Must be called before the close is triggered, or the event could be missed.
 */
const endOf = (socket: WebSocket) => new Promise(resolve => socket.once('close', resolve))
const pieces = () => cloud.line().said.filter(({ type }) => type === 'ws-frame')

describe('what a channel carries', () => {
  it('bursts of small messages, both ways, each once and in order', async () => {
    const socket = await open()
    const all = Array.from({ length: 500 }, (_, at) => `第${at}条`)
    for (const text of all) socket.send(text)
    await until(() => pieces().length === all.length)
    // Joining the frames in order of arrival shows a lost, repeated or swapped message as a
    // different text.
    expect(textOf(pieces())).toBe(all.join(''))

    cloud.say(...all.map(text => piece(text)))
    await until(() => heard.length === all.length)
    expect(heard.map(({ data }) => String(data))).toEqual(all)
  })

  it('the largest message, an empty one, text and bytes', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const socket = await open()
    // The repeating digits make swapped or missing pieces visible, which a buffer of zeros would
    // hide.
    const large = Buffer.alloc(MAX_FRAME, '0123456789')
    socket.send(large)
    socket.send('')
    await until(() => {
      // Advances the fake clock by one millisecond per turn, so that the speed of the machine doesn't matter.
      vi.advanceTimersByTime(1)
      return pieces().at(-1)?.text === true
    })
    // However many frames the large message takes, just its last one has `end` set. The empty
    // message still needs a frame of its own, with empty data.
    const ends = pieces().filter(({ end }) => end)
    expect(ends).toMatchObject([{ text: false }, { text: true, data: '' }])
    const sent = pieces().map(({ data = '' }: Said) => Buffer.from(data, 'base64'))
    expect(Buffer.concat(sent).equals(large)).toBe(true)

    // The first two frames join into one text message, 面 and 包 to 面包. The third is complete by
    // itself and arrives as bytes.
    cloud.say(piece('面', { end: false }), piece('包'), piece('酥', { text: false }))
    await until(() => heard.length === 2)
    expect(heard.map(({ data, isBinary }) => [String(data), isBinary])).toEqual([
      ['面包', false],
      ['酥', true],
    ])
  })

  it('a reply while a large file takes all that a slow line can carry', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const socket = await open()
    const line = cloud.line().socket
    // The cloud stops reading, so that what the desk sends piles up on its side.
    line.pause()
    cloud.say({ ...request, path: '/helper/video.mp4' }, { type: 'body-end', id: request.id })
    // Goes on when the file has been asked for and a timer is pending, so the replies below are
    // sent while the line is blocked.
    await until(() => sendFile.mock.calls.length && vi.getTimerCount())
    const words = Array.from({ length: 100 }, (_, at) => `第${at}字`)
    for (const word of words) socket.send(word)
    // The fake clock stands still: a message that waited for a timer would never arrive.
    line.resume()
    await until(() => pieces().length === words.length)
    expect(textOf(pieces())).toBe(words.join(''))
  })
})

describe('how a channel ends', () => {
  it.each([
    [1000, 1000],
    [4000, 1001],
  ])('the phone ends it with %i: the host hears %i, the cloud nothing', async (code, expected) => {
    // The listener is attached before the phone's close is sent. For 4000 the host hears 1001,
    // because private codes are not passed on.
    const ended = endOf(await open())
    cloud.say({ type: 'ws-close', id, code })
    expect(await ended).toBe(expected)
    // The last frame is still 'ws-ready': the side that closed the channel gets no 'ws-ws-close'
    // back.
    expect(cloud.line().said.at(-1)?.type).toBe('ws-ready')
  })

  it('the host ends it', async () => {
    const socket = await open()
    socket.close(1011)
    expect((await cloud.answered(id, 'ws-close')).at(-1)).toEqual({ type: 'ws-close', id, code: 1011 })
  })

  it('a host that can not be reached, or never opens', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    // Replaces the relay from the setup with one whose host rejects the first channel and, for the
    // second, returns a socket that never reports itself open.
    desk.relay.close()
    const openRemoteSocket = vi.fn(async () => ({ send: async () => {}, close: () => {} }))
    openRemoteSocket.mockRejectedValueOnce(new Error('生意帮手实时连接暂不可用'))
    desk = relayTo(cloud, { openRemoteSocket })
    await desk.online()
    cloud.say({ type: 'ws-open', id, path: CHANNEL_PATH })
    expect((await cloud.answered(id, 'ws-close')).at(-1)).toMatchObject({ code: 1011 })

    const silent = idOf('d')
    cloud.say({ type: 'ws-open', id: silent, path: CHANNEL_PATH })
    await until(() => openRemoteSocket.mock.calls.length === 2)
    // Lets the full minute pass that a channel has for opening.
    await vi.advanceTimersByTimeAsync(60_000)
    expect((await cloud.answered(silent, 'ws-close')).at(-1)).toMatchObject({ code: 1011 })
  })

  it('a message that is never finished', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const ended = endOf(await open())
    // 'a' is complete and 'b' lacks its end, so the time limit that then runs out is the one
    // started by 'b'.
    cloud.say(piece('a'), piece('b', { end: false }))
    await until(() => heard.length)
    // The answer to a later frame shows that both messages have been processed.
    cloud.say({ ...request, path: '/rpc/by-key/unknown-key' }, { type: 'body-end', id: request.id })
    await cloud.answered(request.id, 'end')
    await vi.advanceTimersByTimeAsync(15_000)
    expect((await cloud.answered(id, 'ws-close')).at(-1)).toMatchObject({ code: 1008 })
    expect(await ended).toBe(1008)
  })
})
