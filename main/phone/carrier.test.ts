/*
 * Tests the socket to the agent host against a real local WebSocket server. `carry` opens a
 * connection and returns both ends with the list of close codes that the owner heard. Each test
 * then ends the connection in some way and checks those codes, or checks that it never opens.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { WebSocket } from 'ws'
import { MAX_FRAME } from '#common/phone/frames.ts'
import { createHarnessRemoteSocket } from './carrier.ts'
import { startMux, until } from './fixture.ts'

let host: WebSocket | undefined
let mux: Awaited<ReturnType<typeof startMux>>

beforeEach(async () => {
  host = undefined
  mux = await startMux(socket => {
    host = socket
  })
})
afterEach(async () => {
  await mux.close()
  vi.useRealTimers()
})

async function carry({ onMessage = () => {}, current = () => true }: { onMessage?(): unknown; current?(): boolean }) {
  const closed: number[] = []
  let open = false
  const socket = createHarnessRemoteSocket({
    origin: mux.origin,
    cookie: 'seat=1',
    current,
    onMessage,
    onOpen() {
      open = true
    },
    onClose: code => closed.push(code),
  })
  // Both ends must be up: the server may see the connection before the client has reported it
  // open.
  return { closed, socket, host: await until(() => open && host) }
}

it.each([
  ['http://localhost:4000', true],
  ['http://127.0.0.1', true],
  ['http://127.0.0.1:4000', false],
])('opens nothing to %s while the host is there: %s', (origin, there) => {
  const events = { onOpen: () => {}, onMessage: () => {}, onClose: () => {} }
  expect(() => createHarnessRemoteSocket({ origin, cookie: '', current: () => there, ...events })).toThrow(
    '生意帮手连接已变化',
  )
})

it('ends once, with the code that its owner gave', async () => {
  const { closed, socket, host } = await carry({})
  const heard = new Promise(resolve => host.once('close', resolve))
  socket.close(4000)
  socket.close(1011)
  // The host hears 1001 in place of the private code 4000, while the owner gets 4000 itself. The
  // second close changes neither.
  expect(await heard).toBe(1001)
  expect(closed).toEqual([4000])
  await expect(socket.send(Buffer.from('a'), true)).rejects.toThrow('生意帮手实时连接已变化')
})

it('ends when a message is too large, or the host belongs to nobody any more', async () => {
  const first = await carry({})
  first.host.send(Buffer.alloc(MAX_FRAME + 1))
  await until(() => first.closed.length)
  // Cleared so that the next `carry` waits for its own connection and doesn't return the previous
  // one.
  host = undefined
  let there = true
  const second = await carry({ current: () => there })
  there = false
  second.host.send('a')
  await until(() => second.closed.length)
  expect([first.closed, second.closed]).toEqual([[1008], [1008]])
})

it('takes one message at a time, and gives up a reader that has stopped', async () => {
  // `until` relies on setImmediate and performance.now, which stay real here.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const onMessage = vi.fn(() => new Promise(() => {}))
  const stuck = await carry({ onMessage })
  stuck.host.send('a')
  stuck.host.send('b')
  await until(() => onMessage.mock.calls.length)
  // The first message never settles, so its 15 seconds run out. The single call shows that 'b' was
  // not handed over afterwards.
  await vi.advanceTimersByTimeAsync(15_000)
  await until(() => stuck.closed.length)
  expect(onMessage).toHaveBeenCalledTimes(1)

  host = undefined
  const flooded = await carry({ onMessage })
  // The clock isn't advanced here, so 1011 comes from the queue filling up behind the first
  // message, not from the time limit.
  for (let at = 0; at < 10; at++) flooded.host.send('a')
  await until(() => flooded.closed.length)
  expect([stuck.closed, flooded.closed]).toEqual([[1011], [1011]])
})
