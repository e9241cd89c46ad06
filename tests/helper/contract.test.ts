/*
 * Runs a host in a child process with two plugins installed, and drives it with calls, a socket
 * and scripted model replies. One long test uses the same home and reply queue throughout, so its
 * steps can't be reordered: turn numbers, request counts and slices build on earlier steps. The
 * home outlives each restart, which lets a new host read the log its predecessor left.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { LogEvent, StreamFrame } from '#common/agent/events.ts'
import type { SessionPage } from '#common/agent/wire.ts'
import type { Said } from '#platform/agent/testing/model.ts'
import { installPlugin, startChild } from './host-child.ts'

type Child = Awaited<ReturnType<typeof startChild>>

const home = mkdtempSync(join(tmpdir(), 'morvia-contract-'))
/**
 * Set again after each restart, so that the cleanup ends the child now in use even if an
 * expectation fails midway.
 */
let running: Child | undefined
afterAll(async () => {
  await running?.kill()
  rmSync(home, { recursive: true, force: true })
})

const create = ({ call }: Child, sessionId: string, agentPreset: string) =>
  call('session/create', { sessionId, workspaceId: 'default', agentPreset })
/**
 * The request id is also the text of the prompt, and `turns` shows the same id for it.
 */
const ask = ({ call }: Child, sessionId: string, requestId: string) =>
  call('session/prompt', {
    sessionId,
    requestId,
    mode: 'queue',
    content: [{ type: 'text', text: requestId }],
    clientTimeZone: 'Asia/Shanghai',
  })
async function log({ call }: Child, sessionId: string): Promise<LogEvent[]> {
  const { records } = await call<SessionPage>('session/page', {
    address: { kind: 'session', sessionId },
    throughSeq: 10_000,
    maxMessages: 500,
  })
  return records.map(({ event }) => event)
}
/**
 * Condenses a log to turn starts, ids of user prompts and reasons for ending, such as 'turn 1',
 * 'one', 'completed'. Other events give an empty array, which flatMap drops. A turn with one
 * prompt takes three entries, and the slices below count on that.
 */
const turns = (events: readonly LogEvent[]) =>
  events.flatMap(event => {
    if (event.type === 'turn/start') return `turn ${event.data.turn}`
    if (event.type === 'turn/end') return event.data.reason.kind
    return event.type === 'user/message' && event.data.source.kind === 'user' ? event.data.source.rpcId : []
  })

test('the host keeps what its plugins rely on, and no prompt is lost or asked twice', async () => {
  const overlay = await installPlugin(home, join(process.cwd(), 'tests/helper/contract-plugin'), ['index', 'prices'])
  const replies: Said[] = []
  // An empty queue answers 好的, so a prompt without a scripted reply still completes. The queue
  // lives in the test and isn't reset by a restart.
  const start = () => startChild(home, overlay, () => replies.shift() ?? '好的')
  let child = await start()
  running = child

  // The plugin's preset with its tool, context and guard.
  await create(child, 'clerk', 'shop-clerk')
  const page = await child.socket()
  page.send({ watch: 'clerk', afterSeq: 3 })
  const calls = ['蛋糕', '配方'].map(name => ({ name: 'price_of', arguments: { name } }))
  // The first reply asks for both prices and the second closes the turn. The model therefore gets
  // two requests, and the second one carries the tool results.
  replies.push({ text: '我看看', calls }, '蛋糕 12 元')
  await ask(child, 'clerk', 'price')
  await expect.poll(async () => turns(await log(child, 'clerk')).at(-1)).toBe('completed')

  const [first, second] = child.requests
  expect(first?.system).toContain('价格以价目表为准。')
  expect(first?.system).toContain('这次回答 price')
  expect(first?.tools?.map(({ name }) => name)).toContain('price_of')
  expect(first?.tools?.map(({ name }) => name)).not.toContain('bash')
  const results = second?.messages.at(-1)?.content.map(({ content, is_error }) => [is_error, JSON.stringify(content)])
  expect(results).toEqual([
    [false, expect.stringContaining('蛋糕：12 元')],
    [true, expect.stringContaining('配方不外传')],
  ])
  const events = await log(child, 'clerk')
  expect(events.map(({ type }) => type)).toEqual([
    ...['agent-preset/selected', 'approval/policy', 'permission/preset'],
    ...['agent/inbox/spliced', 'session/title', 'turn/start', 'user/message', 'assistant/message'],
    ...['tool/call', 'tool/result', 'tool/call', 'tool/result', 'assistant/message', 'turn/end'],
  ])

  // The stream: revisions increase by one, pieces are numbered from 0, and together they give the logged call.
  const frames = (): StreamFrame[] =>
    page.lists.flatMap(({ items }) => items.flatMap(item => (item.kind === 'frame' ? item.frame : [])))
  // Frames come over the socket, apart from the log, so a completed turn doesn't prove they have
  // arrived. Two ends do, one for each model request.
  await expect.poll(() => frames().filter(({ type }) => type === 'end')).toHaveLength(2)
  // Only the first request's frames are compared, counted from their own first revision: if that
  // is 4, three frames must read 4, 5, 6.
  const attempt = frames().filter(({ attemptId }) => attemptId === frames()[0]?.attemptId)
  expect(attempt.map(({ revision }) => revision)).toEqual(attempt.map((_, at) => at + (attempt[0]?.revision ?? 0)))
  const pieces = attempt.flatMap(frame => (frame.type === 'chunk' ? frame : []))
  expect(pieces.map(({ index }) => index)).toEqual(pieces.map((_, at) => at))
  // The text 我看看 comes before the calls, so index 1 is the first call, the one for 蛋糕. Its
  // arguments are valid JSON only once the pieces are joined.
  const deltas = pieces.flatMap(({ chunk }) => (chunk.type === 'tool-call-delta' && chunk.index === 1 ? chunk : []))
  expect(deltas[0]?.name).toBe('price_of')
  expect(deltas.map(({ argumentsDelta }) => argumentsDelta).join('')).toBe('{"name":"蛋糕"}')

  // The remote service: an exposed method, its refusal, and a method that isn't exposed.
  expect(await child.call('shopLedger/read', { sessionId: 'clerk' })).toEqual({ preset: 'shop-clerk' })
  await expect(child.call('shopLedger/read', { sessionId: 'x' })).rejects.toMatchObject({ code: 'gateway/bad-request' })
  await expect(child.call('shopLedger/remove', {})).rejects.toMatchObject({ code: 'gateway/not-found' })

  // A prompt queued behind a failing turn gets its own turn.
  await create(child, 'talk', 'standard')
  replies.push({ text: '说到一半', hold: true }, '第二个回答')
  await ask(child, 'talk', 'one')
  // The clerk's turn made two requests, so the third shows that 'one' is held open at the model.
  // Sent earlier, 'two' might not find a running turn to queue behind.
  await expect.poll(() => child.requests).toHaveLength(3)
  await ask(child, 'talk', 'two')
  child.breakOff()
  await expect
    .poll(async () => turns(await log(child, 'talk')))
    .toEqual([...['turn 1', 'one', 'error'], ...['turn 2', 'two', 'completed']])

  // Stopping a turn also interrupts the prompt queued behind it.
  replies.push({ text: '说到一半', hold: true })
  await ask(child, 'talk', 'three')
  await expect.poll(() => child.requests).toHaveLength(5)
  await ask(child, 'talk', 'four')
  await child.call('session/cancel', { sessionId: 'talk' })
  // Turns 1 and 2 fill the first six entries, so the slice begins at turn 3.
  await expect
    .poll(async () => turns(await log(child, 'talk')).slice(6))
    .toEqual([...['turn 3', 'three', 'interrupted'], ...['turn 4', 'four', 'interrupted']])

  // After a kill both turns have failed. The next host doesn't repeat them, and the conversation can continue.
  replies.push({ text: '说到一半', hold: true })
  await ask(child, 'talk', 'five')
  // 'three' was the fifth request and 'five' is the sixth, so the interrupted 'four' never reached
  // the model.
  await expect.poll(() => child.requests).toHaveLength(6)
  await ask(child, 'talk', 'six')
  await child.kill()
  child = await start()
  running = child
  // Read once, without polling: the new host must have closed both turns by the time it answers.
  // Twelve entries belong to turns 1 to 4.
  expect(turns(await log(child, 'talk')).slice(12)).toEqual(['turn 5', 'five', 'error', 'turn 6', 'six', 'error'])
  await ask(child, 'talk', 'six')
  // The id 'six' is already in the log, so sending it again starts nothing. A new child counts its
  // requests from 0.
  expect(child.requests).toHaveLength(0)
  await ask(child, 'talk', 'seven')
  await expect.poll(async () => turns(await log(child, 'talk')).at(-1)).toBe('completed')
  expect(child.requests).toHaveLength(1)

  // An orderly shutdown is logged, too.
  replies.push({ text: '说到一半', hold: true })
  await ask(child, 'talk', 'eight')
  await expect.poll(() => child.requests).toHaveLength(2)
  child.send({ kind: 'shutdown' })
  // The old process has to be gone before the next one opens the same home.
  expect(await child.ended).toBe(0)
  child = await start()
  running = child
  // 'seven' was turn 7, so the number 8 also shows that the repeated 'six' took no turn.
  expect(turns(await log(child, 'talk')).slice(-3)).toEqual(['turn 8', 'eight', 'error'])
})
