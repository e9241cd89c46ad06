/*
 * Plays a client of the local cloud through jobs, projects, voices and custom styles, over the
 * same HTTP routes that the program uses. Time moves by `pass`, and `order` arranges failures,
 * holds and expiries in advance, so a test can look at a state before and after a step. Many tests
 * end with the cloud's counts, which show that a repeated or refused request wasn't charged. The
 * token is renewed before each test, and the helpers read it when they are called.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { cloudForEachTest, sampleBytes } from './fixture.ts'

const local = cloudForEachTest()
const { ask, order, pass, upload } = local
let token: string
beforeEach(() => {
  token = local.signIn()
})

const get = async (path: string) => (await ask('GET', path, { token })).value
/**
 * Unlike `get`, this keeps the status, since many tests expect a refusal. The key comes last and
 * is optional; requests with the same key count as one.
 */
const post = (path: string, body?: unknown, key?: string) => ask('POST', path, { token, key, body })
const job = (id: string) => get(`/v1/jobs/${id}`)
/** Polls a job until its result is painted: on a busy machine that takes longer than one long poll. */
async function made(id: string) {
  // The server settles its jobs on each request, so asking is also what moves a job on. A queued
  // or failed job ends the loop too, so call `pass` first and check the status afterwards.
  for (;;) {
    const found = await job(id)
    if (found.status !== 'running') return found
  }
}

const projectId = 'd'.repeat(32)
const newProject = async (mode = 'digital') => (await post('/v1/creation/projects', { id: projectId, mode })).value

describe('jobs', () => {
  test('a job passes its stages and leaves something to play', async () => {
    const body = { kind: 'avatar', reference_id: await upload(token, 'avatar', 'talk.mp4'), trim_pauses: true }
    const { value: ordered } = await post('/v1/jobs', body, 'order-0001')
    expect(ordered).toMatchObject({ status: 'queued', snapshot: body })
    const percents = []
    // `pass` runs after each look, so two looks are 500 ms apart on the cloud's clock.
    for (let state = ordered; state.status !== 'succeeded'; pass(500)) {
      state = await job(ordered.id)
      percents.push(state.progress.percent)
    }
    // Removing duplicates and sorting must change nothing, so the percentage has to rise with
    // every look; 10, 10, 40 would fail as much as 40, 10.
    expect(percents).toEqual([...new Set(percents)].sort((a, b) => a - b))
    // At most eleven looks, so the job may take no more than ten steps of 500 ms.
    expect(percents.length).toBeLessThan(12)

    const { artifact_id } = await job(ordered.id)
    const ticket = await get(`/v1/assets/${artifact_id}/media`)
    expect(ticket).toMatchObject({ asset: { kind: 'video', height: 960 }, expires_at: null })
    // Fetched without a token: the path in the ticket is enough to play the file.
    const result = await fetch(local.cloud.origin + ticket.path)
    expect(result.headers.get('content-type')).toBe('video/mp4')
    expect(Buffer.from(await result.arrayBuffer())).toEqual(sampleBytes('talk.mp4'))
    await post('/v1/projects/download-ack', { asset_id: artifact_id })
    // Two assets are the upload and the result. `toEqual` also fails on a kind that shouldn't have
    // been counted.
    expect(local.cloud.counts).toEqual({
      jobs: 1,
      assets: 2,
      charges: 1,
      refreshes: 0,
      acknowledgements: 1,
      jobsByKind: { avatar: 1 },
      chargesByKind: { avatar: 1 },
    })
  })

  test('a job waits where it is held, goes on from there, and fails when it is told to', async () => {
    const reference_id = await upload(token, 'avatar', 'talk.mp4')
    const create = async (kind: string) => (await post('/v1/jobs', { kind, reference_id })).value.id
    order({ do: 'fail-job', kind: 'cover', code: 'NO_TIMED_SPEECH' })
    const hold = order({ do: 'hold-jobs', kind: 'avatar', stage: 'generating' })
    // The elements are awaited one after another, so the first cover is the one that meets the
    // ordered failure. That order is used up by it, and the second cover succeeds.
    const [held, doomed, next] = [await create('avatar'), await create('cover'), await create('cover')]
    pass(60_000)
    expect(await job(held)).toMatchObject({ status: 'running', progress: { stage: 'generating' } })
    expect(await job(doomed)).toMatchObject({ status: 'failed', error: 'NO_TIMED_SPEECH' })
    expect(await made(next)).toMatchObject({ status: 'succeeded' })
    // Time that passes during a hold isn't made up for: right after its end the job is still at
    // the same stage and needs another minute.
    pass(60_000)
    hold.end()
    expect(await job(held)).toMatchObject({ status: 'running', progress: { stage: 'generating' } })
    pass(60_000)
    expect(await made(held)).toMatchObject({ status: 'succeeded' })

    const again = await post(`/v1/jobs/${doomed}/retry`, undefined, 'retry-0001')
    // The same key gives the same new job. So covers are charged three times: the failed one, the
    // next one and a single retry.
    expect((await post(`/v1/jobs/${doomed}/retry`, undefined, 'retry-0001')).value).toEqual(again.value)
    expect(await post(`/v1/jobs/${next}/retry`, undefined, 'retry-0002')).toMatchObject({ status: 409 })
    expect(local.cloud.counts.chargesByKind).toEqual({ avatar: 1, cover: 3 })
    // A misspelt kind throws when the order is given; otherwise the fault would never occur and
    // the test would wait for nothing.
    expect(() => order({ do: 'fail-job', kind: 'covers' })).toThrow('Jobs are called voice, avatar')
  })

  test('a picture that was lost on the way is fetched again, not made again', async () => {
    const reference_id = await upload(token, 'photo', 'photo.jpg')
    order({ do: 'fail-job', kind: 'outfit', code: 'IMAGE_DOWNLOAD_FAILED' })
    const { id } = (await post('/v1/jobs', { kind: 'outfit', reference_id, text: '西装' })).value
    pass(60_000)
    expect(await job(id)).toMatchObject({ status: 'failed' })
    // The picture was already made and paid for, so a retry is refused and `recover` finishes the
    // same job. The charge stays at one.
    expect(await post(`/v1/jobs/${id}/retry`, undefined, 'retry-0001')).toMatchObject({ status: 409 })
    await post(`/v1/photo-edit/jobs/${id}/recover`)
    expect(await made(id)).toMatchObject({ status: 'succeeded' })
    expect(local.cloud.counts.charges).toBe(1)
  })

  test('a text that is held or has failed can be looked up, and is paid for once', async () => {
    const write = (key: string) => post('/v1/text/generate', { kind: 'title', text: '今天的面包' }, key)
    const look = (key: string) => ask('GET', `/v1/text/requests/${key}`, { token })
    expect(await look('title-0001')).toMatchObject({
      status: 404,
      value: { detail: { code: 'TEXT_REQUEST_NOT_FOUND' } },
    })
    const hold = order({ do: 'hold-jobs', kind: 'title', stage: 'writing' })
    // The request gives up with 504 while the text stays pending under its key. Writing again with
    // that key after the hold returns the text without a second charge.
    expect(await write('title-0001')).toMatchObject({ status: 504 })
    expect((await look('title-0001')).value.status).toBe('pending')
    hold.end()
    const { value: result } = await write('title-0001')
    expect((await look('title-0001')).value).toMatchObject({ id: result.id, status: 'succeeded', result })

    order({ do: 'fail-job', kind: 'title' })
    // A failed text is charged as well, so the two titles below are one for each key.
    expect(await write('title-0002')).toMatchObject({ status: 502 })
    expect((await look('title-0002')).value.status).toBe('failed')
    expect(local.cloud.counts.chargesByKind).toEqual({ title: 2 })
  })

  test('an order that names what the user does not have is refused', async () => {
    const reference_id = await upload(token, 'avatar', 'talk.mp4')
    const cover = { kind: 'cover', reference_id }
    const gone = `local-${'a'.repeat(32)}`
    // Each body names one missing thing: the reference, the project, the logo or an inserted
    // picture. The project's id is well formed, but this test never creates it.
    for (const body of [
      { kind: 'cover', reference_id: gone },
      { ...cover, project_id: projectId },
      { ...cover, cover_image_assets: { logo: gone } },
      { ...cover, pip: { bindings: [{ asset_id: gone }] } },
    ])
      expect(await post('/v1/jobs', body)).toMatchObject({ status: 404 })
    expect(local.cloud.counts.charges).toBe(0)
  })
})

describe('projects', () => {
  test('only a new source raises the revision, and an old version is refused', async () => {
    const [first, second] = [
      await upload(token, 'live_video', 'talk.mp4'),
      await upload(token, 'live_video', 'shop.mp4'),
    ]
    const { version } = await newProject('live')
    const confirm = (expected_version: number, asset_id: string) =>
      post(`/v1/creation/projects/${projectId}/source`, { expected_version, asset_id })
    const { value: confirmed } = await confirm(version, first)
    expect(confirmed).toMatchObject({ source: { id: first, available: true }, source_revision: 1 })
    // Confirming the same source again returns an equal project, so neither its version nor its
    // revision has moved.
    expect((await confirm(confirmed.version, first)).value).toEqual(confirmed)
    // `version` is from before the first confirmation and therefore out of date.
    expect(await confirm(version, second)).toMatchObject({ status: 409 })
    expect((await confirm(confirmed.version, second)).value).toMatchObject({
      source_revision: 2,
      outputs: [
        { source_revision: 2, asset: { id: second } },
        { source_revision: 1, asset: { id: first } },
      ],
    })
    order({ do: 'expire', id: second })
    // An expired source stays in the project and is only marked as unavailable.
    expect((await get(`/v1/creation/projects/${projectId}`)).source.available).toBe(false)
    // A repeated request with the same id returns the existing project.
    expect((await newProject('live')).source_revision).toBe(2)
  })

  test('works show what is being made and what has failed; deleting one stops its jobs', async () => {
    await newProject()
    const films = await upload(token, 'avatar', 'talk.mp4')
    const create = async (kind: string) =>
      (await post('/v1/jobs', { kind, reference_id: films, project_id: projectId, source_revision: 0 })).value.id
    const works = async (status: string) => (await get(`/v1/works?limit=20&offset=0&status=${status}&keyword=`)).items
    // A project without jobs isn't a work yet.
    expect(await works('all')).toEqual([])

    const avatar = await create('avatar')
    // The filter 'generating' also finds a work whose job is still queued.
    expect(await works('generating')).toMatchObject([{ status: 'queued', job_id: avatar, files: [] }])
    pass(60_000)
    expect(await works('completed')).toMatchObject([{ files: [{ kind: 'avatar', available: true, expires_at: null }] }])
    order({ do: 'fail-job', kind: 'effects', code: 'CAPTION_PLAN_INVALID' })
    await create('effects')
    pass(60_000)
    // The finished avatar doesn't keep the work from being listed as failed when a later job of it
    // fails.
    expect(await works('failed')).toMatchObject([
      { error: 'CAPTION_PLAN_INVALID', retryable: true, job_kind: 'effects' },
    ])

    // Still under way when the work is deleted; the minute that passes afterwards would have
    // finished it.
    const late = await create('cover')
    const { value: receipt } = await ask('DELETE', `/v1/works/${projectId}`, { token })
    // Only the avatar's result goes with the work. The upload it was made from stays in the
    // library, as the list of assets below shows.
    expect(receipt.asset_ids).toEqual([(await job(avatar)).artifact_id])
    pass(60_000)
    expect(await job(late)).toMatchObject({ status: 'cancelled' })
    expect(await get('/v1/assets')).toMatchObject([{ id: films }])
    expect(await ask('GET', `/v1/creation/projects/${projectId}`, { token })).toMatchObject({ status: 404 })
  })
})

describe('voices', () => {
  test('two devices that edit one draft notice each other', async () => {
    const save = (expected_version: number, text: string) =>
      ask('PUT', '/v1/voice/draft', { token, body: { text, speed: 1, expected_version } })
    // A draft that was never saved has version 0, which is what the first save must expect. The
    // second device still expects 0 after that, so it is refused and the first text stays.
    expect(await get('/v1/voice/draft')).toEqual({ version: 0 })
    expect(await save(0, '早')).toEqual({ status: 200, value: { version: 1 } })
    expect(await save(0, '晚')).toMatchObject({ status: 409 })
    expect(await get('/v1/voice/draft')).toMatchObject({ version: 1, text: '早', speed: 1 })
  })

  test('a recording and a description become voices of the library, once each', async () => {
    const source_id = await upload(token, 'voice_source', 'voice.wav')
    const { value: cut } = await post('/v1/voice/references', { source_id, start: 1, end: 6 }, 'cut-00001')
    pass(60_000)
    const { job: ended, reference } = await get(`/v1/voice/references/${cut.id}`)
    expect([ended.status, reference]).toMatchObject(['succeeded', { start: 1, end: 6 }])
    const body = { name: '店主', transcript: reference.transcript, language: 'zh' }
    // An unknown key is answered with a status here, not with a 404 as for texts. The key of the
    // later save is the name under which its operation is found.
    expect(await get('/v1/voice/operations/save-0001')).toEqual({ status: 'unknown' })
    const { value: voice } = await post(`/v1/voice/references/${cut.id}/save`, body, 'save-0001')
    expect(await get('/v1/voice/operations/save-0001')).toMatchObject({ status: 'succeeded', asset: voice })
    expect(await get(`/v1/voice/assets/${voice.id}`)).toMatchObject({ kind: 'voice', ...body })

    const wish = { name: '温柔女声', prompt: '成年女性，温柔知性，吐字清楚。' }
    const { value: candidate } = await post('/v1/voice/candidates', wish, 'wish-0001')
    // The same wish under another key is a new candidate with a job and a voice of its own.
    const { value: other } = await post('/v1/voice/candidates', wish, 'wish-0002')
    expect(await get('/v1/voice/operations/wish-0001')).toEqual(candidate)
    pass(60_000)
    const { artifact_id } = await job(candidate.job_id)
    const sound = (id: string) => get(`/v1/assets/${id}/media`).then(({ asset }) => asset)
    expect(await sound(artifact_id)).toMatchObject({ format: 'wav' })
    // Another voice gives a sound of another length.
    expect((await sound((await job(other.job_id)).artifact_id)).duration).not.toBe((await sound(artifact_id)).duration)
    const save = () => post(`/v1/voice/candidates/${candidate.id}/save`, { ...body, name: wish.name }, 'save-0002')
    // Both saves carry the same key, so the second returns the first one's voice.
    expect((await save()).value).toEqual((await save()).value)
    const library: { kind: string; name: string }[] = await get('/v1/assets')
    // The newest comes first, and each voice is there once although one was saved twice.
    expect(library.filter(({ kind }) => kind === 'voice').map(({ name }) => name)).toEqual([wish.name, body.name])
  })
})

test('a style of the user is listed once its picture is finished', async () => {
  // The id that comes back is that of the job that paints the style's picture.
  const { id } = (await post('/v1/custom-styles', { display_name: '蓝色科技', description: '节奏明快' }, 'style-0001'))
    .value
  expect(await get('/v1/custom-styles')).toEqual({ items: [] })
  pass(60_000)
  const { artifact_id } = await job(id)
  expect((await get('/v1/custom-styles')).items).toMatchObject([
    { display_name: '蓝色科技', cover_asset_id: artifact_id },
  ])
  const { options } = await get('/v1/me/default-settings')
  // This address is complete, so it is fetched without the cloud's origin in front.
  expect((await fetch(options.custom_styles[0].preview_url)).headers.get('content-type')).toBe('image/jpeg')
})
