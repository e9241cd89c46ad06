/*
 * Runs the ledger against a fake cloud and compares what was sent with what is stored. Each
 * `start()` builds a new ledger over the same storage and the same cloud jobs, like a restarted
 * page, so whatever it still knows must have come from one of them. Tests swap `cloud.accept` to
 * lose, refuse or delay answers, and put the first function back to let orders through again.
 * Repeated keys in `sent` mean that one order was sent again, different keys that there were
 * several.
 */
import { expect, test } from 'vitest'
import type { GenerationJob, GenerationKind, GenerationRequest } from '#common/creation/jobs.ts'
import { memoryStorage } from '#ui/kit/storage/fixture.ts'
import { storageKeys } from '../model/projects/storage.ts'
import { avatarJobBody, effectsJobBody } from '../model/requests/bodies.ts'
import { fullState, idOf } from '../model/workflow/fixture.ts'
import { createPendingGenerationLedger, type PendingGenerationEntry } from './ledger.ts'

const state = fullState({ avatarMode: 'video', pendingJobs: {} })
const voice = { kind: 'voice', reference_id: state.voiceId, speed: 1, emotion: state.emotion } as const
/**
 * Carries `status` and `code` as fields, since the ledger has to tell a refusal from an answer
 * that leaves the order's fate open.
 */
const failure = (status: number, code?: string) => Object.assign(new Error(`${status}`), { status, code })

/** A fake cloud that deduplicates orders by key, and a page that can be restarted. */
function setUp() {
  const storage = memoryStorage()
  const sent: [key: string, body: GenerationRequest][] = []
  const jobs = new Map<string, GenerationJob>()
  // Shared by all ledgers of one `setUp`, so a restarted page can't repeat a key by chance: it
  // must have read it from storage.
  let keys = 0
  const cloud = {
    sent,
    jobs,
    // The first new key gets `idOf('e0')`, the second `idOf('e1')`. A known key gets its job back
    // as it stands now, with any change a test has made to it.
    accept(body: GenerationRequest, key: string): Promise<GenerationJob> | GenerationJob {
      const id = idOf(`e${jobs.size}`)
      const job = jobs.get(key) ?? { id, kind: body.kind, status: 'queued', snapshot: body }
      jobs.set(key, job)
      return job
    },
  }
  const start = (owner = 'ann') =>
    createPendingGenerationLedger({
      owner,
      storage,
      snapshot: () => ({ generation: 1, user: { id: owner, phone_masked: '' }, reason: 'login' }),
      newKey: () => `key-${String(++keys).padStart(12, '0')}`,
      // Notes the attempt before the cloud answers, so refused and lost orders count too. Being
      // async, it turns a throw in a swapped `accept` into a rejection.
      async submitJob(body, key) {
        sent.push([key, body])
        return cloud.accept(body, key)
      },
      // A key that never arrived is an ordinary answer here, whereas an unknown job id below is a
      // 404.
      jobByKey: async key => jobs.get(key) ?? { status: 'unknown' },
      async job(id) {
        const job = [...jobs.values()].find(job => job.id === id)
        if (!job) throw failure(404)
        return job
      },
    })
  // Reads the raw storage and not the ledger, so it shows what a restart would find.
  const stored = (kind: GenerationKind = 'avatar') =>
    JSON.parse(storage.get(storageKeys.generation('ann', kind)) ?? '{"entries":[]}').entries
  return { storage, cloud, sent, jobs, start, stored }
}

const order = (ledger: ReturnType<ReturnType<typeof setUp>['start']>, retry = false, from = state) =>
  ledger.submit('avatar', from, false, () => avatarJobBody(from), retry)

test('two clicks are one order, which is stored before it is sent and stays until its job has ended', async () => {
  const { start, sent, cloud, stored } = setUp()
  const ledger = start()
  const accept = cloud.accept
  // Looks at the storage in the middle of sending: an order stored only after the answer would be
  // lost if the page closed in between.
  cloud.accept = (body, key) => {
    expect(stored()).toMatchObject([{ key, body }])
    return accept(body, key)
  }
  // The second click gets undefined at once instead of a share in the first one's job.
  const [first, second] = await Promise.all([order(ledger), order(ledger)])
  expect([first?.jobId, second, sent.length]).toEqual([idOf('e0'), undefined, 1])
  // The new ledger answers with the stored job. Without `isNew` the caller can tell that nothing
  // was ordered this time.
  expect(await order(start())).toEqual({ ...first, isNew: undefined })
  expect(sent).toHaveLength(1)
  expect(ledger.hasPending('avatar', state)).toBe(true)
  expect(ledger.hasPending('avatar', { ...state, copy: '改' })).toBe(false)

  const settling = ledger.settled('avatar', idOf('e0'))
  // Checked before the promise is awaited: the order must stop counting immediately, even while
  // the storage is still being written.
  expect(ledger.hasPending('avatar', state)).toBe(false)
  await settling
  expect(stored()).toEqual([])
})

test('a lost answer is never a second order, whatever is said of it later', async () => {
  const { start, sent, cloud, stored } = setUp()
  const accept = cloud.accept
  // The job is made and then the answer is lost, so the caller sees a 503 for an order that
  // exists.
  cloud.accept = (body, key) => {
    accept(body, key)
    throw failure(503)
  }
  await expect(order(start())).rejects.toThrow('503')
  // A refusal of the second attempt proves nothing about the first, which did get through. The
  // entry has to survive it.
  cloud.accept = () => {
    throw failure(409)
  }
  await expect(order(start())).rejects.toThrow('409')
  cloud.accept = accept
  // Builds a body with another avatar for the same state. The stored body must go out
  // nevertheless, since the key already belongs to it.
  const other = () => avatarJobBody({ ...state, avatarId: idOf('77') })
  expect(await start().submit('avatar', state, false, other)).toMatchObject({ jobId: idOf('e0') })
  expect(sent).toEqual(Array(3).fill(sent[0]))
  expect(stored()).toHaveLength(1)
})

// The number is how many entries are left. An entry may go only if the error shows that no job was
// made; otherwise it is needed to ask again under the same key.
test.each([
  ['refused', failure(422), 0],
  ['timed out by the cloud itself', failure(408), 0],
  ['answered for another account', failure(409, 'AUTH_STATE_CHANGING'), 1],
  ['not answered', new Error('Error invoking remote method'), 1],
])('a first order that is %s', async (_, error, left) => {
  const { start, cloud, stored } = setUp()
  cloud.accept = () => Promise.reject(error)
  await expect(order(start())).rejects.toBe(error)
  expect(stored()).toHaveLength(left)
})

// Null stands for a job that the cloud has forgotten. Where `hasEnded` is false the order must be
// handed back, because a new one could pay for the same thing twice.
test.each<[string, Partial<GenerationJob> | null, hasEnded: boolean]>([
  ['is still running', { status: 'running' }, false],
  ['has a result that nobody has taken over', { status: 'succeeded', artifact_id: idOf('a') }, false],
  ['may have made something', { status: 'failed', error: 'PROVIDER_SUBMISSION_UNKNOWN' }, false],
  ['has failed', { status: 'failed', error: 'NO_TIMED_SPEECH' }, true],
  ['was cancelled', { status: 'cancelled' }, true],
  ['is gone', null, true],
])('asked for again, an order whose job %s is never followed by another one', async (_, change, hasEnded) => {
  const { start, sent, jobs, stored } = setUp()
  await order(start())
  const [key = '', job] = [...jobs][0] ?? []
  if (job && change) jobs.set(key, { ...job, ...change })
  else jobs.clear()
  const again = order(start(), true)
  // The press that discovers the end only reports it. It doesn't order anew by itself, so `sent`
  // stays at one.
  if (hasEnded) await expect(again).rejects.toThrow('生成失败，请重试')
  else expect(await again).toMatchObject({ jobId: job?.id })
  expect([sent.length, stored().length]).toEqual([1, hasEnded ? 0 : 1])

  // The failed order is dropped: the next press orders the settings that are shown.
  await order(start(), true)
  expect(new Set(sent.map(([key]) => key)).size).toBe(hasEnded ? 2 : 1)
})

test('asked for again, an order that never arrived goes out under its own key', async () => {
  const { start, sent, cloud } = setUp()
  const accept = cloud.accept
  // Unlike a lost answer, this never reaches the fake cloud's jobs, so the lookup by key finds
  // nothing and the order has to be sent again.
  cloud.accept = () => Promise.reject(failure(503))
  await expect(order(start(), true)).rejects.toThrow()
  cloud.accept = accept
  await order(start(), true)
  expect(sent).toEqual([sent[0], sent[0]])

  const [key = '', job] = [...cloud.jobs][0] ?? []
  // The key now leads to a job of another kind, which must not be taken for the avatar that was
  // ordered.
  if (job) cloud.jobs.set(key, { ...job, kind: 'voice' })
  await expect(order(start(), true)).rejects.toThrow('上次生成任务回执不匹配，请核对原任务')
})

test('nothing is sent that could not be stored, and a broken list stops its own kind only', async () => {
  const { storage, start, sent, stored } = setUp()
  const sentence = '无法保存或读取待确认生成请求，请检查本地存储后重试'
  storage.full = true
  await expect(order(start())).rejects.toThrow(sentence)
  storage.full = false
  const from = (index: number) => ({ ...state, avatarId: idOf(`9${index}a`) })
  // Twenty orders fill the list. All their jobs are still queued, so none can make room and the
  // next order is refused before it is sent.
  for (let index = 0; index < 20; index++) await order(start(), false, from(index))
  await expect(order(start())).rejects.toThrow(sentence)
  expect(sent).toHaveLength(20)

  const place = storageKeys.generation('ann', 'avatar')
  // Adds one space inside the first entry's stored body. The list still parses, but the text is no
  // longer what was written, and even the untouched order `from(1)` is refused then.
  storage.entries.set(place, storage.get(place)?.replace('"serialized":"{', '"serialized":"{ ') ?? '')
  const ledger = start()
  await expect(order(ledger, false, from(1))).rejects.toThrow(sentence)
  expect(ledger.hasPending('avatar', from(1))).toBe(false)
  await ledger.submit('voice', state, false, () => ({ ...voice, text: state.copy }))
  expect(stored('voice')).toHaveLength(1)
})

// `room` names the jobs that must go, in this order: the failed e7 first, then e3 as the older of
// two finished ones. For a voice only e7 may go.
test.each<[GenerationKind, room: number[]]>([
  ['avatar', [7, 3]],
  // A finished voice is in no other list: it would have to be paid for again.
  ['voice', [7]],
])('a full list of %s orders makes room, and loses no result that is found nowhere else', async (kind, room) => {
  const { start, cloud, sent, stored } = setUp()
  const orderNext = () => {
    const from = { ...state, copy: `第${sent.length}条` }
    const body = () => (kind === 'voice' ? { ...voice, text: from.copy } : avatarJobBody(from))
    // The copy counts up with `sent` and also serves as project id, so every call is an order of
    // its own.
    return start().submit(kind, from, false, () => ({ ...body(), project_id: from.copy }))
  }
  while (sent.length < 20) await orderNext()
  const made = { status: 'succeeded', artifact_id: idOf('ab') } as const
  const ends = new Map<string, Partial<GenerationJob>>([
    [idOf('e3'), made],
    [idOf('e5'), made],
    [idOf('e7'), { status: 'failed' }],
  ])
  for (const [key, job] of cloud.jobs) cloud.jobs.set(key, { ...job, ...ends.get(job.id) })

  for (const _ of room) await orderNext()
  const left = stored(kind).map(({ jobId }: PendingGenerationEntry) => jobId)
  // For avatars 22 jobs were made and e7 and e3 dropped, for voices 21 and only e7 dropped: 20
  // entries are left either way, in the order in which they were made.
  expect(left).toEqual(
    [...cloud.jobs.values()].map(({ id }) => id).filter(id => !room.some(at => id === idOf(`e${at}`))),
  )
  if (kind === 'voice') await expect(orderNext()).rejects.toThrow('无法保存')
})

test('what was ordered for somebody else, or for a page that is gone, is not heard of', async () => {
  const { start, sent, cloud, stored } = setUp()
  const ledger = start()
  const accept = cloud.accept
  cloud.accept = (body, key) => {
    // The page goes away while the cloud is answering. The caller hears nothing, but the entry
    // keeps its key, and the next page gets the same job with it.
    ledger.dispose()
    return accept(body, key)
  }
  expect(await order(ledger)).toBeUndefined()
  expect(stored()).toMatchObject([{ key: sent[0]?.[0] }])
  expect(start('bob').hasPending('avatar', state)).toBe(false)
  cloud.accept = accept
  expect(await order(start())).toMatchObject({ jobId: idOf('e0') })
  expect(sent).toEqual([sent[0], sent[0]])
})

// Only two of the four settle: the job whose artifact is the result f1, and the one that clearly
// failed. A job with the other result f2, or with an unclear end, may still matter and stays.
test('a result that has come settles the order that it answers, and one that failed before it', async () => {
  const ends = [
    { status: 'succeeded', artifact_id: idOf('f1') },
    { status: 'failed', error: 'X' },
    { status: 'succeeded', artifact_id: idOf('f2') },
    { status: 'failed', error: 'PROVIDER_SUBMISSION_UNKNOWN' },
  ] as const
  const settled = ends.map(async end => {
    const { start, jobs } = setUp()
    await order(start())
    for (const [key, job] of jobs) jobs.set(key, { ...job, ...end })
    return start().settledByResult('avatar', state, { id: idOf('f1'), snapshot: {} })
  })
  expect(await Promise.all(settled)).toEqual([true, true, false, false])
})

/**
 * States made here differ only in the template's `name` input and, if given, in the source
 * revision.
 */
const packaged = (name: string, sourceRevision = state.sourceRevision) => ({
  ...fullState({ pendingJobs: {}, effectsMode: 'custom', packagingTemplate: 'warm-shop', pip: false, sourceRevision }),
  packagingInputSchema: { schema_version: 1 as const, fields: [] },
  packagingContentSha256: '1'.repeat(64),
  packagingInputs: { name },
})
const film = (ledger: ReturnType<ReturnType<typeof setUp>['start']>, from: ReturnType<typeof packaged>) =>
  ledger.submit('effects', from, false, () => effectsJobBody(from), true)

test('an order with a template is known again, however the template is filled in by now', async () => {
  const { start, sent, cloud } = setUp()
  cloud.accept = () => Promise.reject(failure(503))
  await expect(film(start(), packaged(''))).rejects.toThrow('503')
  await expect(film(start(), packaged('小满'))).rejects.toThrow('503')
  // The second attempt repeats the first body with its empty name, not the one filled in since.
  expect(sent).toEqual([sent[0], sent[0]])
})

test('an order with an unclear end outlives other looks at the project, an update and its undoing', async () => {
  const { start, sent, jobs, stored } = setUp()
  const ordered = packaged('')
  await film(start(), ordered)
  // Released versions look for the revision here.
  const [{ fingerprint }] = stored('effects')
  expect(JSON.parse(fingerprint).slice(-3)).toEqual([ordered.projectId, ordered.sourceRevision, false])
  for (const [key, job] of jobs) jobs.set(key, { ...job, status: 'failed', error: 'PROVIDER_SUBMISSION_UNKNOWN' })
  // Revision, style and colour grade have changed, but the project and its template are the same.
  // With the first end still unclear, that must not become a second order.
  const later = { ...packaged('', 7), effectStyle: '积木风格', colorGrade: '达芬奇模版3' }
  expect(start().hasPending('effects', later)).toBe(true)
  await film(start(), later)
  expect(sent).toHaveLength(1)
})

test("a silent film is another order than one with its sound, and an older version's is known again", async () => {
  const { start, sent } = setUp()
  const sounding = fullState({ pendingJobs: {}, effectsMode: 'custom', effectStyle: 'Vox风格', pipConfig: undefined })
  const silent = { ...sounding, sourceMuted: true }
  const order = (from: typeof silent, asked = from) =>
    start().submit('effects', asked, false, () => effectsJobBody(from), true)
  await order(silent)
  expect(start().hasPending('effects', silent)).toBe(true)
  expect(start().hasPending('effects', sounding)).toBe(false)
  await order(sounding)
  // Sound is left on by omitting the field, so the two bodies differ by its presence.
  expect(sent.map(([, body]) => body.mute_source)).toEqual([true, undefined])

  const older = setUp()
  // Stored without a word about the sound.
  await older.start().submit('effects', sounding, false, () => effectsJobBody(silent))
  // The order was asked for with the sounding state but its body is muted. It is found for the
  // silent state, at another revision too, so the stored body decides about the sound.
  expect(older.start().hasPending('effects', { ...silent, sourceRevision: 7 })).toBe(true)
})
