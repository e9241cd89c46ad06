import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { CHUNK, MAX_OUTPUT } from '#common/phone/frames.ts'
import type { PageRequest } from './contract.ts'
import { base64, idOf, type RelayCloud, relayTo, startRelayCloud, textOf, until } from './fixture.ts'

const id = idOf('a')
const request = { type: 'request', id, method: 'GET', path: '/helper/api/x?y=1', size: 0, contentType: '' }
const unclear = '电脑任务暂时无法确认，请查询原任务结果'

let cloud: RelayCloud
let desk: ReturnType<typeof relayTo>
let answer: (call: PageRequest) => Response | Promise<Response>
const calls: PageRequest[] = []

beforeEach(async () => {
  calls.length = 0
  cloud = await startRelayCloud()
  desk = relayTo(cloud, {
    async remoteRequest(call) {
      calls.push(call)
      return answer(call)
    },
  })
  await desk.online()
})
afterEach(() => {
  desk.relay.close()
  cloud.close()
  vi.useRealTimers()
})

const asked = async () => {
  cloud.say(request, { type: 'body-end', id })
  return cloud.answered(id, 'end', 'error')
}

it('hands a whole body to the host, and its answer back in pieces', async () => {
  const text = '面包'.repeat(CHUNK)
  answer = () => new Response(text, { status: 201, headers: { 'Content-Type': 'text/plain' } })
  const body = { type: 'body', id }
  cloud.say({ ...request, method: 'POST', size: 5, contentType: 'text/x' })
  cloud.say({ ...body, data: base64('abc') }, { ...body, data: '' }, { ...body, data: base64('de') })
  cloud.say({ type: 'body-end', id })
  const [head, ...rest] = await cloud.answered(id, 'end')
  expect(head).toEqual({ type: 'head', id, status: 201, contentType: 'text/plain' })
  expect(textOf(rest)).toBe(text)
  expect(Math.max(...rest.map(({ data = '' }) => data.length))).toBeLessThanOrEqual((CHUNK * 4) / 3)
  expect(calls).toMatchObject([{ path: '/api/x?y=1', method: 'POST', contentType: 'text/x' }])
  expect(String(calls[0]?.body)).toBe('abcde')

  answer = () => new Response(null, { status: 404 })
  cloud.line().said.length = 0
  expect(await asked()).toMatchObject([{ status: 404, contentType: 'application/octet-stream' }, { type: 'end' }])
  expect(calls[1]?.body).toBeUndefined()
})

const ofLength = (length: number, more = {}) => ({ headers: { 'Content-Length': String(length), ...more } })

it.each<[string, () => Response, number, number | undefined, 'end' | 'error', string?]>([
  ['whole', () => new Response('abc', ofLength(3)), 200, 3, 'end', 'abc'],
  ['packed', () => new Response('abc', ofLength(9, { 'Content-Encoding': 'gzip' })), 200, undefined, 'end', 'abc'],
  ['too short', () => new Response('abc', ofLength(4)), 200, 4, 'error', 'abc'],
  ['too long', () => new Response('abc', ofLength(2)), 200, 2, 'error', ''],
  ['too large', () => new Response('', ofLength(MAX_OUTPUT + 1)), 413, undefined, 'end', '电脑结果超过手机连接限制'],
  ['none', () => Response.error().clone().json() as never, 502, undefined, 'end', unclear],
])('an answer that is %s', async (_, response, status, contentLength, ending, text = '') => {
  answer = response
  const said = await asked()
  expect(said[0]).toMatchObject({ type: 'head', status })
  expect(said[0]?.contentLength).toBe(contentLength)
  expect(said.at(-1)?.type).toBe(ending)
  const sent = textOf(said)
  expect(status === 200 ? sent : JSON.parse(sent)).toEqual(status === 200 ? text : { detail: text })
})

it('stops at the host what the phone has given up, and says nothing more', async () => {
  answer = ({ signal }) =>
    new Response(
      new ReadableStream({
        start(stream) {
          stream.enqueue(Buffer.from('a'))
          signal?.addEventListener('abort', () => stream.error(signal.reason))
        },
      }),
    )
  cloud.say(request, { type: 'body-end', id })
  await cloud.answered(id, 'chunk')
  cloud.say({ type: 'cancel', id })
  await until(() => calls[0]?.signal?.aborted)

  // A change of account aborts the previous one's requests.
  const next = idOf('b')
  cloud.say({ ...request, id: next }, { type: 'body-end', id: next })
  await cloud.answered(next, 'chunk')
  const line = cloud.line()
  desk.signIn('bea')
  await until(() => line.closed && calls[1]?.signal?.aborted)
  expect(line.said.filter(({ type }) => type === 'end' || type === 'error')).toEqual([])
})

it('starts nothing that comes behind a broken rule', async () => {
  answer = () => new Response()
  cloud.say('no frame', request, { type: 'body-end', id })
  await until(() => cloud.line().closed)
  expect(calls).toEqual([])
})

it('gives up an upload that has paused', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  cloud.say({ ...request, method: 'POST', size: 5 })
  cloud.say({ ...request, id: idOf('b'), path: '/rpc/by-key/unknown-key' })
  cloud.say({ type: 'body-end', id: idOf('b') })
  await cloud.answered(idOf('b'), 'end')
  await vi.advanceTimersByTimeAsync(30_000)
  const said = await cloud.answered(id, 'end')
  expect(said[0]).toMatchObject({ status: 408, contentType: 'application/json' })
  expect(JSON.parse(textOf(said))).toEqual({ detail: '上传中断，请重试' })
})
