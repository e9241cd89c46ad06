/*
 * Runs the remix controller against mocked cloud calls and an in-memory project, and checks what
 * the draft keeps when an answer is lost, refused, late or in an unknown state. `editorWith` opens
 * the editor at once, so the reads of the capability and of a stored job are under way when a test
 * begins; tests that depend on them wait first. Later changes reach `project` through
 * `patchDraft`, and `stored` only through `flush`. Polling stands still until `later` releases it.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { TextRequest } from '#common/cloud/answers/texts.ts'
import type { RemixJob } from '#common/creation/remix.ts'
import { idOf, projectOf } from '#ui/creation/model/workflow/fixture.ts'
import { CloudCallError } from '#ui/kit/cloud/request.ts'
import { type RemixAsset, type RemixDraft, remixDraftDefaults } from '../model/draft.ts'
import type { RemixApi } from '../remix-api.ts'
import { createRemix, isLocked } from './controller.ts'

afterEach(() => void vi.useRealTimers())

const asset = (id: string, more: Partial<RemixAsset> = {}): RemixAsset => ({
  id: idOf(id),
  name: id,
  kind: 'live_video',
  duration: 8,
  created_at: 1,
  ...more,
})
const ready: Partial<RemixDraft> = { oral: asset('a'), materials: [asset('b')] }
const failure = (status: number) => new CloudCallError({ status, message: `失败 ${status}` })
/**
 * The default look-up answer: `lookedUp` takes 404 to mean that the cloud doesn't know the key, so
 * a stored request goes out again.
 */
const missing = async () => Promise.reject(failure(404))

/** The editor with a fake cloud; `stored` is the draft that would survive a crash. */
function editorWith(draft: Partial<RemixDraft> = ready) {
  const intelligentRemix = { ...remixDraftDefaults(), ...draft }
  let project = projectOf({ id: idOf('9'), mode: 'live', draft: { intelligentRemix } })
  let stored = intelligentRemix
  let keys = 0
  const job = (more: Partial<RemixJob> = {}): RemixJob => ({
    id: idOf('c'),
    status: 'succeeded',
    text: '',
    requested_count: 0,
    candidates: [],
    ...more,
  })
  const api = {
    capabilities: vi.fn<RemixApi['capabilities']>(async () => ({ available: true })),
    generate: vi.fn<RemixApi['generate']>(async () => job()),
    byKey: vi.fn<RemixApi['byKey']>(missing),
    job: vi.fn<RemixApi['job']>(async () => job()),
    adjust: vi.fn<RemixApi['adjust']>(async () => job()),
    retry: vi.fn<RemixApi['retry']>(async () => job()),
    analyze: vi.fn<RemixApi['analyze']>(async () => job()),
    transcribe: vi.fn<RemixApi['transcribe']>(async () => job()),
    script: vi.fn<RemixApi['script']>(async () => ({ text: '今天的面包' })),
  }
  const textRequest = vi.fn<(key: string) => Promise<TextRequest>>(missing)
  const following: boolean[] = []
  let look = () => {}
  const remix = createRemix({
    snapshot: () => ({ generation: 1, user: { id: idOf('1') } }),
    project: () => project,
    workspace: {
      patchDraft(patch) {
        project = { ...project, draft: { ...project.draft, ...patch } }
      },
      async flush() {
        // The round trip detaches the copy from later patches and drops undefined fields, as
        // storing it as JSON would.
        stored = JSON.parse(JSON.stringify(project.draft.intelligentRemix))
        return project
      },
      setBusy() {},
      setFollowing: (_, now) => void following.push(now),
    },
    api,
    textRequest,
    upload: async () => Promise.reject(new Error()),
    take: async () => {},
    sayFailed() {},
    wait: (_, signal) =>
      new Promise((resolve, reject) => {
        // Time doesn't end this wait: `look` holds the resolver of the latest one, and an abort
        // rejects it, which ends `followJob`.
        look = resolve
        signal.addEventListener('abort', reject)
      }),
    now: Date.now,
    newKey: () => `key-${++keys}`,
  })
  // Before this the scope is an aborted signal, and `update` and `run` would return without doing
  // anything.
  const close = remix.open()
  /** Lets the time until the next look at the remix pass. */
  async function later() {
    look()
    // An immediate runs after the queued promise callbacks, so a read whose mock has already
    // settled is finished by then.
    await new Promise(setImmediate)
  }
  return { remix, api, textRequest, close, job, following, later, read: remix.state.read, stored: () => stored }
}

test('a remix whose answer is lost is looked up under its key, and paid once', async () => {
  const { remix, api, read, stored, job } = editorWith()
  await vi.waitFor(() => expect(read().capability).not.toBeNull())
  api.generate.mockImplementationOnce(async () => {
    // The key is persisted before anything is sent.
    expect(stored().pending?.key).toBe('key-1')
    throw failure(0)
  })
  // `run` sets `working` before its first await, so the second call returns at once without a
  // second order.
  await Promise.all([remix.start(), remix.start()])
  expect(read()).toMatchObject({ status: '失败 0', draft: { pending: { key: 'key-1' } } })
  // `working` is null again; the stored `pending` alone holds the lock.
  expect(isLocked(read())).toBe(true)

  // The service may be unavailable by now: the earlier order can be looked up all the same.
  api.capabilities.mockResolvedValue({ available: false })
  await remix.readCapability()
  api.byKey.mockImplementation(async () => job({ id: idOf('d'), status: 'running' }))
  await remix.start()
  expect(api.generate).toHaveBeenCalledTimes(1)
  expect(read().draft).toMatchObject({ jobId: idOf('d'), submitted: { source_id: idOf('a') }, pending: undefined })
})

test('a refused remix is forgotten, one that never arrived goes out under its key', async () => {
  const { remix, api, read } = editorWith()
  await vi.waitFor(() => expect(read().capability).not.toBeNull())
  api.generate.mockRejectedValueOnce(failure(409))
  await remix.start()
  // 409 settles the order as refused, so the next start takes a fresh key.
  expect(read().draft.pending).toBeUndefined()
  api.generate.mockRejectedValueOnce(failure(503))
  await remix.start()
  await remix.start()
  // key-1 was refused. key-2 met a 503, stayed pending, and its look-up said 404, so the third
  // call repeats key-2 instead of drawing key-3.
  expect(api.generate.mock.calls.map(([, key]: unknown[]) => key)).toEqual(['key-1', 'key-2', 'key-2'])
})

test('an answer that comes after the screen has closed leaves the key for the next visit', async () => {
  const { remix, api, read, close, job, following } = editorWith()
  await vi.waitFor(() => expect(read().capability).not.toBeNull())
  let answer = (_: RemixJob) => {}
  api.generate.mockReturnValueOnce(
    new Promise(resolve => {
      answer = resolve
    }),
  )
  const starting = remix.start()
  await vi.waitFor(() => expect(api.generate).toHaveBeenCalled())
  close()
  answer(job())
  await starting
  // After `close` the scope is aborted, and `update` ignores the change that would swap the key
  // for a job id.
  expect(read().draft).toMatchObject({ pending: { key: 'key-1' } })
  expect(read().draft.jobId).toBeUndefined()
  // This false comes from closing itself, since `run` doesn't release its lock on an aborted
  // scope.
  expect(following.at(-1)).toBe(false)
})

test('a script is looked up after its answer is lost, and a look at the materials is not paid for again', async () => {
  const { remix, api, textRequest, read, job } = editorWith({ ...ready, brief: '半价' })
  api.job.mockImplementation(async () => job({ status: 'failed', error: 'PROVIDER_SUBMISSION_UNKNOWN' }))
  api.analyze.mockImplementation(async () => job({ status: 'running' }))
  // `analysisId` says that the look at the materials has been ordered, so job c is read instead of
  // calling `analyze`.
  const aiIntent = { key: 'look-1', textKey: 'text-1', ids: [idOf('b')], brief: '半价', analysisId: idOf('c') }
  remix.update({ aiIntent })
  await remix.writeScript()
  expect(read()).toMatchObject({ status: '生成结果尚未确认，请查询原任务', draft: { aiIntent } })

  api.job.mockImplementation(async () => job())
  // Order and look-up both end with status 0, which leaves the outcome open: the intent must stay,
  // now marked as submitted.
  api.script.mockRejectedValueOnce(failure(0))
  textRequest.mockRejectedValueOnce(failure(0))
  await remix.writeScript()
  expect(read().draft.aiIntent).toMatchObject({ scriptSubmitted: true })
  // A paid text can be fetched even if its analysis was deleted.
  api.job.mockRejectedValue(failure(410))
  textRequest.mockResolvedValueOnce({ status: 'succeeded', result: { id: '', kind: '', text: '第二只半价' } })
  await remix.writeScript()
  expect(read().draft).toMatchObject({ aiSuggestion: '第二只半价', aiIntent: undefined })
  expect([api.analyze.mock.calls.length, api.script.mock.calls.length]).toEqual([0, 1])
})

test('a video whose transcript the cloud has deleted can be transcribed again', async () => {
  const transcriptIntent = { key: 'words-1', sourceId: idOf('a'), jobId: idOf('c') }
  const { remix, api, read } = editorWith({ ...ready, transcriptSource: asset('a'), transcriptIntent })
  // No remix is stored here, so the 404 concerns only the transcript's job c. The intent goes with
  // it, which leaves the next attempt free to order.
  api.job.mockRejectedValue(failure(404))
  await remix.transcribe()
  expect(read()).toMatchObject({ transcript: { status: '失败 404' }, draft: { transcriptIntent: undefined } })
})

test('work in a state that this version doesn’t know counts as running, and is not ordered again', async () => {
  const transcriptIntent = { key: 'words-1', sourceId: idOf('a'), jobId: idOf('d') }
  const { remix, api, read, job } = editorWith({ ...ready, jobId: idOf('c'), transcriptIntent })
  api.job.mockImplementation(async () => job({ status: 'paused' as RemixJob['status'] }))
  await remix.readJob()
  expect(isLocked(read())).toBe(true)
  // The dialog is locked meanwhile, but not for ever.
  vi.useFakeTimers()
  const transcribing = remix.transcribe()
  // Still waiting after 50 seconds; the next 10 make it 60, and by then it has given up. That
  // frees the editor but keeps the intent, so job d can be looked up later.
  await vi.advanceTimersByTimeAsync(50_000)
  expect(read()).toMatchObject({ working: 'transcript', transcript: { status: '正在提取视频文案…' } })
  await vi.advanceTimersByTimeAsync(10_000)
  await transcribing
  expect(read()).toMatchObject({
    working: null,
    transcript: { status: '文案还在提取，请稍后查询原提取请求' },
    draft: { transcriptIntent },
  })
})

test('a late answer about the remix doesn’t hide the version that was ordered meanwhile', async () => {
  const { remix, api, read, job } = editorWith({ ...ready, jobId: idOf('c') })
  await vi.waitFor(() => expect(read().job).not.toBeNull())
  let answer = (_: RemixJob) => {}
  const slow = new Promise<RemixJob>(resolve => {
    answer = resolve
  })
  api.job.mockReturnValueOnce(slow)
  // `readJob` calls `api.job` before its first await, so this read takes the slow answer and the
  // one inside `retry` takes the next mock.
  const reading = remix.readJob()
  api.job.mockResolvedValue(job({ candidates: [{ id: 'new', name: '新版', status: 'pending' }] }))
  await remix.retry('old')
  // This answer has no candidates. Its number is older than that of the read in `retry`, so
  // `readJob` drops it.
  answer(job())
  await reading
  expect(read().job?.candidates).toHaveLength(1)
})

test('a paid version appears although the first look at it fails, and a remix that is gone isn’t looked for', async () => {
  const { remix, api, read, later, job } = editorWith({ ...ready, jobId: idOf('c') })
  await vi.waitFor(() => expect(read().job).not.toBeNull())
  api.job.mockRejectedValueOnce(failure(503))
  // The 503 hits the read after the order, not the order. An empty list of shots is still truthy,
  // so it is sent as `adjust`, not as `retry`.
  await remix.adjust('old', [])
  expect(read()).toMatchObject({ status: '失败 503', job: { candidates: [] } })
  api.job.mockResolvedValue(job({ candidates: [{ id: 'new', name: '新版', status: 'ready' }] }))
  // The shown job isn't running; the loop reads again only because the failed look has set
  // `isBehind`.
  await later()
  expect(read()).toMatchObject({ status: '', job: { candidates: [{ id: 'new' }] } })
  expect(api.adjust).toHaveBeenCalledTimes(1)

  // Also one that was still being made: it would keep its editor locked.
  for (const status of ['succeeded', 'running'] as const) {
    api.job.mockResolvedValue(job({ status }))
    await remix.readJob()
    expect(isLocked(read())).toBe(status === 'running')
    api.job.mockRejectedValue(failure(410))
    await remix.readJob()
    // 410 means gone: the count must not grow in another round of polling, and a running job is
    // dropped so that the lock ends.
    const looks = api.job.mock.calls.length
    await later()
    expect([read().status, isLocked(read()), api.job.mock.calls.length]).toEqual(['失败 410', false, looks])
  }
})

// Each row has the sentence shown, the fields in which the job differs, and whether the intent
// stays. It stays for blank words and for an unconfirmed submission; a definite failure drops it,
// so the next attempt is a new order.
test.each([
  ['没有识别到可用文案', { text: ' ' }, true],
  [
    '未检测到可用口播，请选择有人声的音频或口播视频',
    { status: 'failed', error: '未检测到可用口播，请选择有人声的音频或口播视频' },
    false,
  ],
  ['文案提取未完成，请检查视频后重试', { status: 'failed', error: 'ENGINE_UNAVAILABLE' }, false],
  ['结果尚未确认，请查询原提取请求', { status: 'failed', error: 'PROVIDER_SUBMISSION_UNKNOWN' }, true],
] as const)('a video whose words can’t be taken down: %s', async (sentence, more, stays) => {
  const { remix, api, read, job } = editorWith({ ...ready, transcriptSource: asset('a') })
  api.job.mockImplementation(async () => job(more))
  await remix.transcribe()
  expect(read().transcript.status).toBe(sentence)
  expect(read().draft.transcriptIntent !== undefined).toBe(stays)
})
