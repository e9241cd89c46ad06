/*
 * Runs the voice creation against a fake cloud and an in-memory storage, with timers that the
 * tests move by hand. Opening the dialog a second time on the same storage and cloud stands for a
 * restart, so the tests can check what survives a lost answer or a kill. Their recurring rule is
 * that an order is stored with its key before it is sent, and that repeating it under that key
 * makes one voice only. Hooks in the fake cloud make a request fail before its work is done or
 * after it, which are the two cases the client has to tell apart.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type { VoiceOperation } from '#common/creation/voice.ts'
import { memoryStorage } from '#ui/kit/storage/fixture.ts'
import {
  canCreate,
  canSaveRecording,
  canUseRange,
  createLabel,
  isRecordingLocked,
  isUnsaved,
  parseDescription,
  parseRecording,
} from './state.ts'
import { createVoiceCreation } from './voice-creation.ts'

/**
 * Ids are one character repeated 32 times. In the fake cloud `b` is the preparation job, `c` the
 * clip, `d` a candidate, `e` the saved voice and `f` the candidate's job.
 */
const id = (letter: string) => letter.repeat(32)
const user = { id: id('a'), phone_masked: '' }

/** A fake cloud that makes one voice for each key. The functions in `before` and `after` run around the next request. */
function fakeCloud() {
  // The cloud's memory: the answer to each key. Its size is the number of orders that were really
  // carried out.
  const done = new Map<string, VoiceOperation>()
  const before: (() => void)[] = []
  const after: (() => Promise<void> | void)[] = []
  // A job that isn't listed here counts as succeeded, so a test sets a status only to hold a job
  // up or let it fail.
  const jobs: Record<string, GenerationJob['status']> = {}
  // `calls` logs the requests that carry a key, look-ups included; `reads` logs the polls of jobs.
  const calls: string[] = []
  const reads: string[] = []
  const reference = { asset_id: id('c'), transcript: '大家好', language: 'zh', start: 1, end: 9, source_duration: 40 }
  // The order of the steps decides what a failing hook means. A throw in `before` leaves `done`
  // untouched, as if the request had never arrived; a throw or an endless wait in `after` comes
  // when the answer is already stored, so the work is done but the client doesn't hear of it.
  async function once(name: string, key: string, make: () => VoiceOperation) {
    calls.push(`${name} ${key}`)
    before.shift()?.()
    // A repeated key gets the first answer again, and `make` doesn't run.
    const answer = done.get(key) ?? make()
    done.set(key, answer)
    await after.shift()?.()
    return answer
  }
  const voice = () => ({ id: id('e'), kind: 'voice', name: '店主', created_at: 0 })
  return {
    done,
    before,
    after,
    jobs,
    calls,
    reads,
    api: {
      capabilities: async () => ({ voice_creation: true }),
      selectLocal: async () => ({ id: `local-${id('1')}` }),
      prepare: async () => ({ id: id('b'), status: 'queued' as const }),
      preparation: async (jobId: string) => {
        reads.push(jobId)
        const status = jobs[jobId] ?? 'succeeded'
        // The reference comes only with a succeeded job; spreading `false` adds nothing.
        return { job: { id: jobId, status }, ...(status === 'succeeded' && { reference }) }
      },
      saveReference: async (_: string, __: object, key: string) => {
        const { asset } = await once('save', key, () => ({ status: 'succeeded', asset: voice() }))
        return asset ?? voice()
      },
      // The body is copied into the answer, so a test can read from `done` which prompt and name
      // were sent.
      create: (body: object, key: string) =>
        once('create', key, () => ({ status: 'succeeded', id: id('d'), job_id: id('f'), ...body })),
      async job(jobId: string) {
        reads.push(jobId)
        return { id: jobId, kind: 'voice_candidate', status: jobs[jobId] ?? 'succeeded', snapshot: {} } as GenerationJob
      },
      saveCandidate: async (_: string, __: object, key: string) => {
        const { asset } = await once('keep', key, () => ({ status: 'succeeded', asset: voice() }))
        return asset ?? voice()
      },
      // A look-up makes nothing and uses up no hook. A key whose request failed in `before` is
      // `unknown`.
      async operation(key: string) {
        calls.push(`ask ${key}`)
        return done.get(key) ?? { status: 'unknown' }
      },
    },
  }
}

/**
 * Returns a function that throws, to be put into `before` or `after`. The error carries the HTTP
 * status, because the client reacts differently to 401, 409, 410, 422 and 5xx.
 */
const failure = (status: number, message: string) => () => {
  throw Object.assign(new Error(message), { status })
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** The storage and the cloud, which survive a restart; `open` opens the dialog. */
function machine() {
  const cloud = fakeCloud()
  const storage = { recordings: memoryStorage(), descriptions: memoryStorage() }
  const saved: string[] = []
  async function open() {
    // Each opening builds a new object that shares only the storage and the cloud with earlier
    // ones, so what it knows of them must come from there.
    const creation = createVoiceCreation({
      ...cloud.api,
      user,
      generation: 1,
      storage,
      saved: asset => void saved.push(asset.id),
    })
    creation.open()
    // Moves no time, but lets the promises started by opening settle.
    await vi.advanceTimersByTimeAsync(0)
    return { ...creation, read: creation.store.read }
  }
  // Reads what is stored through the real parser, so the tests see what the next opening would
  // see.
  const record = () => parseRecording(storage.recordings.get(`morvia-reference:v1:${user.id}`))
  const described = () => parseDescription(storage.descriptions.get(`morvia-voice-creation:v1:${user.id}`))
  return { cloud, storage, saved, open, record, described }
}

/**
 * The size is overridden, so a file of 64 MB needs no such memory. The name has two dots, to show
 * that only the last extension is cut off.
 */
const sound = (size = 1) => Object.defineProperty(new File([''], '店主.原声.mp3'), 'size', { value: size })

/**
 * Opens the form with a recording whose clip is ready, as long as job `b` is left at its default
 * status.
 */
async function prepared(open: ReturnType<typeof machine>['open']) {
  const creation = await open()
  await creation.recording.choose(sound())
  await creation.recording.prepare()
  await vi.advanceTimersByTimeAsync(0)
  return creation
}

test('a voice of a recording: the clip is suggested, changed, named and saved', async () => {
  const { cloud, open, saved, storage } = machine()
  const creation = await open()
  // One byte above the limit is refused and no source is set; exactly 67108864 bytes are accepted
  // below.
  await creation.recording.choose(sound(64 * 1024 * 1024 + 1))
  expect(creation.read()).toMatchObject({ message: '音频不得超过64MB', source: '' })
  await creation.recording.choose(sound(64 * 1024 * 1024))
  expect(creation.read()).toMatchObject({ name: '店主.原声', source: `local-${id('1')}`, message: '' })

  // Keeps the preparation going, so the first poll finds no clip and saving stays impossible.
  cloud.jobs[id('b')] = 'running'
  await creation.recording.prepare()
  await vi.advanceTimersByTimeAsync(0)
  expect([creation.read().preparing, canSaveRecording(creation.read())]).toEqual([true, false])
  cloud.jobs[id('b')] = 'succeeded'
  // Long enough for the next poll, which brings the clip's transcript and range.
  await vi.advanceTimersByTimeAsync(2500)
  expect(creation.read()).toMatchObject({ preparing: false, transcript: '大家好', start: 1, end: 9 })

  // From 1 to 40 lasts 39 seconds, which is too long although the source has 40. From 1 to 31
  // lasts 30 seconds and is allowed.
  creation.set({ end: 40 })
  expect(canUseRange(creation.read())).toBe(false)
  creation.set({ end: 31 })
  expect(canUseRange(creation.read())).toBe(true)
  // A transcript of spaces counts as missing.
  creation.set({ transcript: '  ' })
  expect(canSaveRecording(creation.read())).toBe(false)

  creation.set({ transcript: '大家早上好', language: 'auto' })
  await creation.recording.save()
  // One request was enough, and the stored record is gone once the voice is saved.
  expect([saved, cloud.calls.length, storage.recordings.keys()]).toEqual([[id('e')], 1, []])
})

test('a recording is named by its file, whatever was looked at, unless the user types a name', async () => {
  const { open } = machine()
  const creation = await open()
  // Visits the description form, does `looks` there and returns the recording's name before and
  // after a file is chosen.
  const nameAfter = async (looks: () => void) => {
    creation.show('description')
    looks()
    creation.show('recording')
    const { name } = creation.read()
    await creation.recording.choose(sound())
    return [name, creation.read().name]
  }
  expect(await nameAfter(() => {})).toEqual(['新声音', '店主.原声'])
  creation.show('description')
  expect(creation.read().name).toBe('新声音')
  // The name that comes with a ready-made description stays in that form and doesn't reach the
  // recording.
  expect(await nameAfter(() => creation.description.choose('steady-male'))).toEqual(['店主.原声', '店主.原声'])
  // A typed name is carried over to the recording, and choosing a file doesn't replace it.
  expect(await nameAfter(() => creation.set({ name: '老板娘' }))).toEqual(['老板娘', '老板娘'])
})

test('a recording has its own name at the next opening, too, though a voice was described', async () => {
  const { open } = machine()
  const first = await prepared(open)
  first.show('description')
  first.description.choose('steady-male')
  await first.description.create()
  first.close()
  // The first pass finds the file's name and types another; the second finds the typed one. In
  // both, the description keeps its own name.
  for (const name of ['店主.原声', '老板娘']) {
    const creation = await open()
    expect(creation.read()).toMatchObject({ mode: 'description', name: '沉稳中年男声' })
    creation.show('recording')
    expect(creation.read().name).toBe(name)
    creation.set({ name: '老板娘' })
    await vi.advanceTimersByTimeAsync(0)
    creation.close()
  }
})

test('a recording that is never prepared holds up only its own saving, also at the next opening', async () => {
  const { cloud, open } = machine()
  // The preparation stays unfinished until the end of the test, while voices are described beside
  // it.
  cloud.jobs[id('b')] = 'running'
  const first = await prepared(open)
  first.close()
  const creation = await open()
  creation.show('description')
  creation.set({ prompt: '温暖自然的声音。' })
  cloud.before.push(failure(422, '描述不合适，请修改'))
  await creation.description.create()
  // Lets the preparation be polled again: that must not wipe the message about the refused
  // description.
  await vi.advanceTimersByTimeAsync(2500)
  expect(creation.read()).toMatchObject({ preparing: true, message: '描述不合适，请修改' })
  await creation.description.create()
  expect(creation.read().candidates).toHaveLength(1)

  creation.show('recording')
  expect([isRecordingLocked(creation.read()), canSaveRecording(creation.read())]).toEqual([false, false])
  // Another file replaces the recording whose preparation hangs, so the failure of the old job is
  // no longer reported.
  await creation.recording.choose(sound())
  cloud.jobs[id('b')] = 'failed'
  await vi.advanceTimersByTimeAsync(2500)
  expect(creation.read()).toMatchObject({ preparing: false, preparation: null, clipTrouble: '' })
})

test('a kill while a voice is saved: the next opening finds out what became of it, and one voice is made', async () => {
  const { cloud, open, saved, record } = machine()
  const first = await prepared(open)
  // The request is on its way when the power goes: nothing of this page happens any more.
  cloud.before.push(() => {
    // Runs before the cloud does its work, when the order must already be stored. If this check
    // threw, nothing would reach `done` and the size below would be 0.
    expect(record()?.saveIntent).toMatchObject({ jobId: id('b'), body: { name: '店主.原声', language: 'zh' } })
  })
  // The voice is made, but the answer never comes. That is why the save below isn't awaited.
  cloud.after.push(() => new Promise(() => {}))
  void first.recording.save()
  await vi.advanceTimersByTimeAsync(0)
  expect(cloud.done.size).toBe(1)

  const second = await open()
  expect(second.read().saveIntent?.key).toBe(record()?.saveIntent?.key)
  // Locked means that the fields can't be changed; the button must still work, to ask for the
  // result.
  expect([isRecordingLocked(second.read()), canSaveRecording(second.read())]).toEqual([true, true])
  // Uses the stored key, so the voice that was already made is found and `done` stays at one
  // entry.
  await second.recording.save()
  expect([saved, cloud.done.size, record()]).toEqual([[id('e')], 1, undefined])
})

// `expect.anything()` matches everything but null and undefined, so here it means that the order
// is kept.
test.each([
  ['a refusal unlocks the form', 422, '名称已被使用', null, '名称已被使用'],
  ['a failure of the account says nothing about the voice', 401, '登录已过期', expect.anything(), '登录已过期'],
  ['a conflict keeps the order', 409, '请稍候', expect.anything(), '请稍候'],
])('%s', async (_, status, message, saveIntent, shown) => {
  const { cloud, open, record } = machine()
  const creation = await prepared(open)
  cloud.before.push(failure(status, message))
  await creation.recording.save()
  expect(creation.read()).toMatchObject({ message: shown, saveIntent, doing: null })
  // Memory and storage must agree, or the next opening would bring back a refused order or lose an
  // open one.
  expect(record()?.saveIntent).toEqual(saveIntent)
})

test('a voice whose clip has expired is unlocked, and the recording can be prepared again', async () => {
  const { cloud, open, saved } = machine()
  const locked = await prepared(open)
  // A 503 leaves the outcome open, so the order survives into the next opening.
  cloud.before.push(failure(503, '云端繁忙'))
  await locked.recording.save()

  const creation = await open()
  expect(isRecordingLocked(creation.read())).toBe(true)
  // This hook fires only on a request with an order, so the second save sends the order again. The
  // 410 then drops both the order and the clip, and a message of the form's own replaces the
  // cloud's.
  cloud.before.push(failure(410, '素材已过期'))
  await creation.recording.save()
  const message = '参考片段已过期，请重新整理参考音频'
  expect(creation.read()).toMatchObject({ saveIntent: null, preparation: null, message })
  await creation.recording.prepare()
  await vi.advanceTimersByTimeAsync(0)
  await creation.recording.save()
  expect(saved).toEqual([id('e')])
})

test('an order that cannot be stored is not sent', async () => {
  const { cloud, open, storage } = machine()
  const creation = await prepared(open)
  // Makes the storage refuse writes. The log stays empty, because an order without a stored key
  // could not be looked up after a restart.
  storage.recordings.full = true
  await creation.recording.save()
  expect([cloud.calls, creation.read().saveIntent]).toEqual([[], null])
  expect(creation.read().message).toBe('本次请求未能存入本机，尚未提交，请重试')
})

test('the cloud still works on it, or has failed: only then another voice may be ordered', async () => {
  const { cloud, open } = machine()
  const creation = await prepared(open)
  cloud.before.push(failure(503, '云端繁忙'))
  await creation.recording.save()
  const key = String(creation.read().saveIntent?.key)
  // Now the cloud knows the key, so saving again only asks for the result and keeps the order.
  cloud.done.set(key, { status: 'running' })
  await creation.recording.save()
  expect(creation.read()).toMatchObject({ message: '保存结果待确认，请查询本次结果', saveIntent: { key } })
  // A definite failure removes the order, and the user may save anew.
  cloud.done.set(key, { status: 'failed' })
  await creation.recording.save()
  expect(creation.read()).toMatchObject({ message: '声音未能保存，请重新保存', saveIntent: null })
  // Both later saves were look-ups; only the first one sent the order.
  expect(cloud.calls.filter(call => call.startsWith('save'))).toHaveLength(1)
})

test('a voice of a description is ordered once, heard and kept', async () => {
  const { cloud, open, saved, described } = machine()
  const creation = await open()
  creation.show('description')
  // Merely looking at the description form leaves nothing to lose.
  expect(isUnsaved(creation.read())).toBe(false)
  // Seven characters are too few to order a voice; the prompt of eight below, full stop included,
  // is enough.
  creation.set({ prompt: '七个字的描述呢' })
  expect(isUnsaved(creation.read())).toBe(true)
  expect([creation.read().name, canCreate(creation.read())]).toEqual(['新声音', false])
  // A blank name falls back to the default one, and each tuning is added to the prompt as a short
  // sentence, as the check of `done` below shows.
  creation.set({ prompt: '温暖自然的声音。', name: ' '.repeat(3), tuning: { type: '女性', age: '青年' } })
  cloud.jobs[id('f')] = 'running'
  cloud.after.push(failure(503, '云端连接中断，请核对原请求结果'))
  await creation.description.create()
  // The answer was lost, and the look-up has found the voice.
  expect(creation.read()).toMatchObject({ intent: null, message: '', candidates: [{ id: id('d') }] })
  expect(cloud.done.values().next().value).toMatchObject({ prompt: '温暖自然的声音。 女性。 青年。', name: '新声音' })
  expect(described()).toMatchObject({ intent: null, candidates: [{ id: id('d'), job_id: id('f') }] })

  // The next openings have it again, while it is being made and once it is ready.
  expect(isUnsaved(creation.read())).toBe(false)
  const making = await open()
  expect(making.read()).toMatchObject({ mode: 'description', candidates: [{ id: id('d') }] })
  expect(createLabel(making.read())).toBe('再试一种')
  cloud.jobs[id('f')] = 'succeeded'
  await vi.advanceTimersByTimeAsync(3000)
  making.close()
  const again = await open()
  const [candidate] = again.read().candidates
  expect(candidate?.job?.status).toBe('succeeded')
  expect(isUnsaved(again.read())).toBe(false)
  // A failed save keeps the candidate in storage, so it can be tried again; only success removes
  // it.
  cloud.before.push(failure(500, '服务暂不可用'))
  if (candidate) await again.description.save(candidate)
  expect(described().candidates).toHaveLength(1)
  if (candidate) await again.description.save(candidate)
  expect(described().candidates).toEqual([])
  expect(saved).toEqual([id('e')])
  // The key is derived from the candidate's id, so both attempts share it and the set has one
  // entry.
  expect(new Set(cloud.calls.filter(call => call.startsWith('keep')))).toEqual(
    new Set([`keep save-candidate-${id('d')}`]),
  )
})

test('of several voices each is saved under its own name, unless the user types another', async () => {
  const { cloud, open, storage, described } = machine()
  // Must come before `open`, which copies the functions of `cloud.api` into the new object.
  const saving = vi.spyOn(cloud.api, 'saveCandidate')
  const job = { id: id('f'), status: 'succeeded' }
  const candidates = ['清晨', '夜晚'].map((name, at) => ({ id: id(`${at}`), job_id: id('f'), name, prompt: name, job }))
  const store = () => storage.descriptions.set(`morvia-voice-creation:v1:${user.id}`, JSON.stringify({ candidates }))
  await store()
  const creation = await open()
  const [first, second] = creation.read().candidates
  // The form takes its name and prompt from the last candidate.
  expect(creation.read()).toMatchObject({ name: '夜晚', prompt: '夜晚' })
  // Saved as 清晨, its own name, although the form shows 夜晚. Only a typed name, as for the second
  // voice, takes precedence.
  if (first) await creation.description.save(first)
  creation.set({ name: '老板娘' })
  if (second) await creation.description.save(second)
  expect(saving.mock.calls.map(([, body]) => body)).toMatchObject([{ name: '清晨' }, { name: '老板娘' }])

  await store()
  const later = await open()
  // Removing the voice whose name fills the form must not leave that name to the remaining one.
  if (second) later.description.remove(second)
  if (first) await later.description.save(first)
  expect([saving.mock.lastCall?.[1], described().candidates]).toMatchObject([{ name: '清晨' }, []])
})

test('an order that never arrived is sent again under its key, and only when the user says so', async () => {
  const { cloud, open } = machine()
  const before = await open()
  // The prompt alone has 500 characters, so the added tuning takes it over the limit. It is
  // refused before anything is sent.
  before.set({ prompt: '字'.repeat(500), tuning: { type: '女性' } })
  await before.description.create()
  expect([before.read().message, cloud.calls]).toEqual(['声音描述最多500字', []])
  before.set({ tuning: {} })
  // Fails before the work is done: the order is stored here but unknown to the cloud.
  cloud.before.push(failure(502, '云端繁忙'))
  await before.description.create()

  const after = await open()
  expect([createLabel(after.read()), after.read().prompt.length]).toEqual(['查询创建结果', 500])
  // The first press only asks. As the key is unknown, the label then offers a retry, and the next
  // press sends the order.
  await after.description.create()
  expect([createLabel(after.read()), after.read().message]).toEqual([
    '重试本次创建',
    '本次请求尚未提交，可以重试本次创建',
  ])
  await after.description.create()
  expect(after.read().candidates).toHaveLength(1)
  // The second word of each logged call is its key, so one key served the first request, the
  // look-ups and the retry.
  expect(new Set(cloud.calls.map(call => call.split(' ')[1])).size).toBe(1)
})

test('an order with a name that is too long is still found after a kill', async () => {
  const { cloud, open } = machine()
  const before = await open()
  // Each emoji takes two UTF-16 units, so the name is 163 long. A cut at 160 would split the first
  // emoji, so 159 characters remain.
  before.set({ prompt: '温暖自然的声音。', name: `${'长'.repeat(159)}😀😀` })
  cloud.after.push(() => new Promise(() => {}))
  void before.description.create()
  await vi.advanceTimersByTimeAsync(0)

  const after = await open()
  expect(createLabel(after.read())).toBe('查询创建结果')
  await after.description.create()
  expect([after.read().candidates[0]?.name, cloud.done.size]).toEqual(['长'.repeat(159), 1])
})

test('a closed form asks nothing more, not even about a job that it hears of only then', async () => {
  const { cloud, open } = machine()
  // Both jobs would be polled again and again if the form stayed open.
  cloud.jobs[id('b')] = cloud.jobs[id('f')] = 'running'
  const creation = await open()
  creation.set({ prompt: '温暖自然的声音。' })
  await creation.description.create()
  await creation.recording.choose(sound())
  // Not awaited, so the form closes before the id of the job arrives. That late answer must not
  // start any polling.
  void creation.recording.prepare()
  creation.close()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(cloud.reads).toEqual([])
})

test('what was stored is taken over only as far as it can be used', () => {
  // A complete record in which the order belongs to the same job as the recording. Each check
  // below changes one part of it or more.
  const order = { key: 'key-00001', jobId: id('b'), body: { name: '', transcript: '', language: 'zh' } }
  const record = { source: id('1'), jobId: id('b'), name: '店主', transcript: '', language: 'zh', saveIntent: order }
  const read = (change: object) => parseRecording(JSON.stringify({ ...record, ...change }))
  const reference = { start: 2, end: 5 }
  const job = { id: id('b'), status: 'succeeded' }
  // Without a stored range, the one of the clip is used.
  expect(read({ preparation: { job, reference } })).toMatchObject({ start: 2, end: 5, saveIntent: order })
  // A range that ends before it starts is reset to 0, and a preparation of another job is dropped;
  // the rest of the record stays usable.
  expect(read({ start: 3, end: 1, preparation: { job: { id: id('c') }, reference } })).toMatchObject({
    start: 0,
    end: 0,
    preparation: null,
  })
  expect(read({ saveIntent: { ...order, jobId: id('c') } })?.saveIntent).toBeNull()
  // A name of 161 characters, a malformed source or a job id that isn't text makes the whole
  // record unusable.
  for (const change of [{ name: '长'.repeat(161) }, { source: 'x' }, { jobId: 1 }]) expect(read(change)).toBeUndefined()

  // Here the stored value is the order itself, without an `intent` field around it, and it is
  // still recognized.
  const intent = { key: 'key-00001', body: { name: '新', prompt: '温暖' } }
  expect(parseDescription(JSON.stringify(intent)).intent).toEqual(intent)
  // Broken JSON gives an empty state and doesn't throw.
  expect(parseDescription('{').intent).toBeNull()
  // Of 15 candidates the failed one goes first, and then the last 12 of the other 14 are kept,
  // named 2 to 13. Cutting first would leave only 11.
  const many = Array.from({ length: 14 }, (_, at) => ({ id: id('d'), job_id: id('e'), name: String(at), job }))
  const failed = { ...many[0], job: { ...job, status: 'failed' } }
  const { candidates } = parseDescription(JSON.stringify({ candidates: [...many, failed] }))
  expect([candidates.length, candidates[0]?.name, candidates.at(-1)?.name]).toEqual([12, '2', '13'])
})
