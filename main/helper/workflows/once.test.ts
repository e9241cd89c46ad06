import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { cloudError } from '#common/cloud/exchange.ts'
import { id, setUp } from './fixture.ts'

const voice = { reference_id: id('b'), text: '今天的可颂刚刚出炉。' }
const job = (status = 'running', more = {}) => ({ id: id('c'), kind: 'voice', status, ...more })
const down = cloudError(503, '云端连接中断')

test('an order whose answer is lost is only ever looked up', async () => {
  const { answers, posted, prepared, run, status } = await setUp({ 'POST /v1/jobs': down })
  const flow = await prepared(['voice', voice], ['text', { text: '写一段' }])
  const lost = {
    state: 'awaiting_receipt',
    next_action: 'status',
    steps: [{ state: 'unknown', error: { code: 'HTTP_503' } }, { state: 'ready' }],
  }
  expect(await run(flow)).toMatchObject(lost)
  expect(await run(flow)).toMatchObject(lost)

  answers['/v1/jobs/by-key/<key>'] = job()
  expect(await status(flow)).toMatchObject({ steps: [{ state: 'submitted' }, { state: 'ready' }], next_action: 'run' })
  answers[`/v1/jobs/${id('c')}`] = job('failed', { error: 'PROVIDER_SUBMISSION_UNKNOWN' })
  expect(await run(flow)).toMatchObject({ steps: [{ state: 'unknown' }, { state: 'ready' }] })
  answers[`/v1/jobs/${id('c')}`] = job('succeeded', { artifact_id: id('d') })
  answers['POST /v1/text/generate'] = { text: '写好了' }
  const done = await run(flow)
  expect(done).toMatchObject({ state: 'succeeded', next_action: 'result' })
  expect(done.steps[0]).toMatchObject({ output: { job: id('c'), artifact: id('d') } })
  expect(done.steps[0]).not.toHaveProperty('error')
  expect(posted().map(({ path }) => path)).toEqual(['/v1/jobs', '/v1/text/generate'])
})

test.for([
  ['text', { text: '写一段' }, 'failed', 'failed'],
  ['copy_fission', { record_id: id('b'), variant: 1 }, 'pending', 'submitted'],
] as const)('%s: nothing is called open once its outcome is known', async ([type, input, status, state]) => {
  const { answers, prepared, run } = await setUp({ order: down })
  const flow = await prepared([type, input])
  expect(await run(flow)).toMatchObject({ steps: [{ state: 'unknown', error: {} }] })
  answers['/v1/text/requests/<key>'] = { status }
  const [step] = (await run(flow)).steps
  expect([step.state, step.error]).toEqual([state, undefined])
})

const url = 'https://example.com/work'
const extraction = { id: id('e'), kind: 'extract', status: 'succeeded', snapshot: { input_url: url, language: 'auto' } }
const text = { status: 'succeeded', result: { text: '原来的文案' } }

test.for<[type: string, input: object, place: string, found: object]>([
  ['voice', voice, '/v1/jobs/by-key/<key>', job('succeeded')],
  ['analyze', { material_ids: [id('b')] }, '/v1/remix/jobs/by-key/<key>', job('succeeded')],
  ['text', { text: '写一段' }, '/v1/text/requests/<key>', text],
  ['copy_fission', { record_id: id('b'), variant: 1 }, '/v1/text/requests/<key>', text],
  ['extract', { url }, '/v1/extractions/by-key/<key>', { ...extraction, result: { transcript: '原来的文案' } }],
  ['voice_create', { prompt: '温柔的声音', name: '小满' }, '/v1/voice/operations/<key>', { status: 'succeeded' }],
  [
    'persona_save',
    { description: '面包店 老板' },
    'GET /v1/personas',
    { items: [{ id: id('b'), description: '面包店\n老板 ' }] },
  ],
])('%s is found again after a kill while it was sent', async ([type, input, place, found]) => {
  const project = { id: id('f'), source_revision: 1 }
  const { answers, posted, prepared, read, run, write } = await setUp({
    'POST /v1/creation/projects': project,
    'GET /v1/personas': { items: [] },
    async order() {
      onDisk = await read(flow)
      return cloudError(422, '')
    },
  })
  const flow = await prepared([type, input])
  let onDisk: unknown
  await run(flow)
  expect(onDisk).toMatchObject({ steps: [{ state: 'submitting', key: posted()[0]?.idempotencyKey }] })
  await write(flow, onDisk)

  expect(await run(flow)).toMatchObject({ steps: [{ state: 'unknown' }] })
  answers[place] = found
  expect(await run(flow)).toMatchObject({ state: 'succeeded' })
  expect(posted()).toHaveLength(1)
})

describe('a call that is broken off while it orders', () => {
  test.for(['CANCELLED', 'AUTH_SESSION_CHANGED'])('%s: what was ordered is on the disk', async code => {
    const { account, answers, execute, posted, prepared, run, status } = await setUp()
    const stop = new AbortController()
    answers['POST /v1/jobs'] = () => {
      if (code === 'CANCELLED') stop.abort()
      else account.generation++
      return job()
    }
    const flow = await prepared(['voice', voice], ['text', { text: '写一段' }])
    expect(await run(flow, { signal: stop.signal })).toMatchObject({ error: { code } })
    answers[`/v1/jobs/${id('c')}`] = job()
    expect(await status(flow)).toMatchObject({ steps: [{ state: 'submitted', job: { job_id: id('c') } }, {}] })
    expect(posted()).toHaveLength(1)

    const foreign = { error: { code: 'FLOW_SCOPE_MISMATCH' } }
    expect(await status(flow, { sessionId: 'another' })).toMatchObject(foreign)
    account.user = { id: id('9') }
    expect(await status(flow)).toMatchObject({ error: { code: 'AUTH_SESSION_CHANGED' } })
    expect(await execute({ action: 'status', flow_id: flow }, { owner: id('9') })).toMatchObject(foreign)
  })

  test('a wait ends with its time, with the work, and with its caller', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
    onTestFinished(() => void vi.useRealTimers())
    const place = `/v1/jobs/${id('c')}`
    const { answers, execute, prepared, run, sent } = await setUp({ 'POST /v1/jobs': job(), [place]: job() })
    const flow_id = await prepared(['voice', voice])
    await run(flow_id)
    const looks = () => sent.filter(({ path }) => path === place).length
    /** Advances the fake time until the call has answered; returns the number of seconds. */
    async function waited(other = {}) {
      const begin = Date.now()
      const answer = execute({ action: 'status', flow_id, wait_seconds: 40 }, other)
      let open = true
      void answer.then(() => (open = false))
      while (open) {
        await new Promise(setImmediate)
        if (vi.getTimerCount() > 0) await vi.advanceTimersToNextTimerAsync()
      }
      return { answer: await answer, seconds: Math.round((Date.now() - begin) / 1000) }
    }
    expect(await waited()).toMatchObject({ seconds: 40, answer: { state: 'running' } })
    expect(looks()).toBe(15)
    const stop = new AbortController()
    answers[place] = () => {
      setTimeout(() => stop.abort(), 1000)
      return job()
    }
    const stopped = { error: { code: 'CANCELLED', message: '流程等待已暂停' } }
    expect(await waited({ signal: stop.signal })).toMatchObject({ seconds: 1, answer: stopped })
    answers[place] = job('succeeded')
    expect(await waited()).toMatchObject({ seconds: 0, answer: { state: 'succeeded' } })
  })

  test('a library read is made anew, unless the text is gone', async () => {
    const { answers, prepared, run } = await setUp()
    const place = `/v1/library/items/${id('b')}`
    const source = { source_id: id('b'), source_version: 2 }
    const stop = new AbortController()
    const flow = await prepared(['library_source', source])
    answers[place] = () => stop.abort()
    expect(await run(flow, { signal: stop.signal })).toMatchObject({ error: { code: 'CANCELLED' } })
    answers[place] = down
    expect(await run(flow)).toMatchObject({ error: { code: 'HTTP_503' } })
    answers[place] = { id: id('b'), version: 2, clean_script: '原文' }
    expect(await run(flow)).toMatchObject({ state: 'succeeded', steps: [{ output: { text: '原文', version: 2 } }] })

    answers[place] = { id: id('b'), version: 3, clean_script: '新的原文' }
    const late = await run(await prepared(['library_source', source]))
    expect(late).toMatchObject({ state: 'blocked', steps: [{ error: { code: 'SOURCE_VERSION_CHANGED' } }] })
  })
})

test('a text is kept once: it is looked for before it is saved, and trouble with that orders nothing', async () => {
  const { answers, posted, prepared, run } = await setUp({ '/v1/copy/history': down })
  const flow = await prepared(['copy_save', { text: '文案' }])
  expect(await run(flow)).toMatchObject({ error: { code: 'HTTP_503' } })
  answers['/v1/copy/history'] = { items: [{ id: id('b'), content: '文案', title: '' }] }
  expect(await run(flow)).toMatchObject({ state: 'succeeded', steps: [{ output: { record: id('b') } }] })
  expect(posted()).toEqual([])
})

test('an order that the program would never send leaves nothing in doubt', async () => {
  const { posted, prepared, run, status } = await setUp()
  const flow = await prepared(['text', { text: '写一段', context: '长'.repeat(20_000) }])
  expect(await run(flow)).toEqual({ error: { code: 'INVALID_INPUT', message: '请求内容过大' } })
  expect(await status(flow)).toMatchObject({ steps: [{ state: 'ready' }] })
  expect(posted()).toEqual([])
})

test('a flow that has grown too large sends nothing more and keeps all its keys', async () => {
  const { answers, posted, prepared, read, run, status } = await setUp({
    'POST /v1/jobs': job(),
    [`/v1/jobs/${id('c')}`]: job('succeeded', { artifact_id: id('d'), text: '长'.repeat(70_000) }),
  })
  const flow = await prepared(['voice', voice], ['text', { text: '短', context: '@voice.artifact' }])
  await run(flow)
  const before = await read(flow)
  // The job's result exceeds the file's size limit; the agent gets it all the same.
  expect(await status(flow)).toMatchObject({ steps: [{ state: 'succeeded', output: { artifact: id('d') } }, {}] })
  answers['POST /v1/text/generate'] = { text: '短' }
  expect(await run(flow)).toMatchObject({ error: { code: 'ENTRY_TOO_LARGE' } })
  expect(await read(flow)).toEqual(before)
  expect(posted()).toHaveLength(1)
})

test('a paid text that no longer fits is answered, not told as something that is still to be ordered', async () => {
  const text = '长'.repeat(70_000)
  const { answers, posted, prepared, run, status } = await setUp({ 'POST /v1/text/generate': { text } })
  const flow = await prepared(['text', { text: '写一段' }])
  expect(await run(flow)).toMatchObject({ state: 'succeeded', steps: [{ output: { text } }] })
  answers['/v1/text/requests/<key>'] = { status: 'succeeded', result: { text } }
  expect(await status(flow)).toMatchObject({ state: 'succeeded', steps: [{ output: { text } }] })
  await run(flow)
  expect(posted()).toHaveLength(1)
})
