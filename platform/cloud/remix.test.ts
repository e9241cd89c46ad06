/*
 * Drives the remix endpoints from upload to finished film and checks the pixels and lengths of
 * what comes out. Each test gets a fresh sign-in and project from the hook, while the temporary
 * folder is shared by the whole run and removed at the end. Short one-colour films made with
 * ffmpeg serve as materials, so a single pixel tells which material a shot shows. Jobs run on
 * after the request that creates them, so a test has to wait for them to end before it reads their
 * candidates. The last test calls the planner directly, without jobs or films.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { newId } from './core/secrets.ts'
import { cloudForEachTest, formOf, sampleBytes } from './fixture.ts'
import { ffmpeg } from './studio/cutter.ts'
import { planRemixes } from './studio/remix.ts'

const local = cloudForEachTest()
const folder = mkdtempSync(join(tmpdir(), 'remix-'))
afterAll(() => rmSync(folder, { recursive: true }))
const project_id = 'd'.repeat(32)
let token: string
// The project has to exist before each test, because the remix requests refer to it by project_id.
beforeEach(async () => {
  token = local.signIn()
  await post('/v1/creation/projects', { id: project_id, mode: 'live' })
})

const get = async (path: string) => (await local.ask('GET', path, { token })).value
/**
 * A new key per call keeps two posts from counting as one request. Tests that look a request up by
 * its key pass their own.
 */
const post = async (path: string, body: unknown, key = newId()) => local.ask('POST', path, { token, key, body })
const upload = async (kind: string, file: Uint8Array) =>
  (await local.ask('POST', '/v1/assets', { token, ...formOf({ kind, name: kind }, { file }) })).value.id

async function plain(colour: string, seconds: number): Promise<string> {
  const file = join(folder, `${newId()}.mp4`)
  // Makes a 160x90 film of one colour at 25 frames a second, so 12 seconds give 300 frames.
  await ffmpeg(['-f', 'lavfi', '-i', `color=${colour}:s=160x90:r=25:d=${seconds}`, '-pix_fmt', 'yuv420p', file])
  return upload('live_video', readFileSync(file))
}

const order = (more: object) => ({
  project_id,
  source_revision: 0,
  mode: 'oral',
  source_id: null,
  voice_id: null,
  text: '',
  material_ids: [],
  count: 3,
  aspect: '9:16',
  trim_pauses: false,
  ...more,
})

/** Polls a remix until it has ended. */
async function ended(id: string) {
  for (;;) {
    // local.pass runs before every reading. The 20 ms further down are real time, which lets other
    // work go on between two polls.
    local.pass(2000)
    const job = await get(`/v1/remix/jobs/${id}`)
    const isOpen = job.status === 'queued' || job.status === 'running'
    // A job that has ended can get a pending candidate again through an adjustment, so its own
    // status isn't enough to stop at.
    if (!isOpen && job.candidates.every(({ status }: { status: string }) => status !== 'pending')) return job
    await new Promise(resolve => setTimeout(resolve, 20))
  }
}

/** The colour in the middle of a film. */
async function colourAt(id: string, seconds: number) {
  // The file has no extension, so ffmpeg has to recognise the format by its content.
  const file = join(folder, id)
  const { path } = await get(`/v1/assets/${id}/media`)
  writeFileSync(file, Buffer.from(await (await fetch(local.cloud.origin + path)).arrayBuffer()))
  // Crops 8x8 pixels, by default from the centre, and shrinks them to one pixel, written as three
  // raw bytes: red, green and blue.
  const pixel = ['-vf', 'crop=8:8,scale=1:1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']
  // If no frame comes out at that time, the three values fall back to 0 and the colour counts as
  // 'other'.
  const [red = 0, green = 0, blue = 0] = await ffmpeg(['-ss', seconds, '-i', file, '-frames:v', 1, ...pixel])
  // The wide limits allow for the shifts of video compression: 250, 10, 5 is still 'red', and
  // black is 'other'.
  return red > 180 && green < 80 && blue < 80 ? 'red' : blue > 180 && red < 80 ? 'blue' : 'other'
}

test('a remix is cut to its plans, and a changed shot shows what was chosen for it', async () => {
  const talking = await upload('live_video', sampleBytes('talk.mp4'))
  const [red, blue] = [await plain('red', 12), await plain('blue', 12)]
  const body = order({ source_id: talking, material_ids: [red, blue], trim_pauses: true })
  const { value } = await post('/v1/remix/jobs', body)
  const job = await ended(value.id)
  expect(job).toMatchObject({ status: 'succeeded', requested_count: 3, text: expect.stringContaining('禾田烘焙') })
  expect(job.candidates).toHaveLength(3)
  // The pauses are cut out, and the speaker's video stays in sync with the sound.
  expect(job.candidates[0].asset).toMatchObject({ width: 540, height: 960 })
  expect(job.candidates[0].asset.duration).toBeLessThan(9.7)
  expect(job.sound_mapping).toHaveLength(2)
  // The speaker's own film is neither red nor blue, so a shot that shows it has to read as
  // 'other'.
  const shown = { [red]: 'red', [blue]: 'blue', [talking]: 'other' }
  for (const { asset, plan } of job.candidates) {
    // Looks at the second shot halfway through, as far from both cuts as possible.
    const { start, end, asset_id } = plan.shots[1]
    expect(await colourAt(asset.id, (start + end) / 2)).toBe(shown[asset_id])
  }

  const [first] = job.candidates
  // Gives every shot the blue film from its beginning, for as long as the shot lasts: one from 3
  // to 5 takes source seconds 0 to 2.
  const shots = first.plan.shots.map((shot: { start: number; end: number }) => ({
    ...shot,
    asset_id: blue,
    source_start: 0,
    source_end: shot.end - shot.start,
  }))
  const changed = await post(`/v1/remix/jobs/${job.id}/adjust`, { candidate_id: first.id, shots })
  const [version] = changed.value.candidates
  // The adjustment is a job of its own, yet its version also joins the first job as a fourth
  // candidate, at index 3, and carries the id of the job that makes it.
  expect((await get(`/v1/remix/jobs/${job.id}`)).candidates[3]).toMatchObject({
    id: version.id,
    status: 'pending',
    job_id: changed.value.id,
  })
  // Waiting for the first job is enough, as its new candidate stays pending until the version is
  // done.
  const later = await ended(job.id)
  expect(await colourAt(later.candidates[3].asset.id, 1)).toBe('blue')
  // Three videos in one remix are charged once, and the adjustment once more.
  expect(local.cloud.counts.chargesByKind).toEqual({ remix: 1, remix_adjust: 1 })
})

test('one material allows one video; one that fails is tried again alone', async () => {
  const [voice_id, red] = [await upload('voice', sampleBytes('voice.wav')), await plain('red', 1.5)]
  const body = order({ mode: 'text', voice_id, text: '今天的面包刚刚出炉。欢迎来尝。', material_ids: [red], count: 5 })
  // The failure is ordered before the job is created, so that it meets the first attempt.
  local.order({ do: 'fail-job', kind: 'remix_1', code: 'INVALID_MEDIA' })
  const { value } = await post('/v1/remix/jobs', body, 'remix-0001')
  const job = await ended(value.id)
  expect(job).toMatchObject({ status: 'failed', candidates: [{ status: 'failed', error: 'INVALID_MEDIA' }] })
  await post(`/v1/remix/jobs/${job.id}/retry`, { candidate_id: job.candidates[0].id })
  const again = await ended(job.id)
  // The retry fills the same candidate, with its id unchanged, and the job as a whole turns from
  // failed to succeeded.
  expect(again).toMatchObject({ status: 'succeeded', candidates: [{ status: 'ready', id: job.candidates[0].id }] })
  expect((await get('/v1/remix/jobs/by-key/remix-0001')).id).toBe(job.id)
  expect(await local.ask('GET', '/v1/remix/jobs/by-key/remix-0002', { token })).toMatchObject({ status: 404 })
})

test('a video without words says so, and a script is found by its key', async () => {
  const silent = await plain('red', 1)
  const { value } = await post('/v1/remix/transcribe', { project_id, source_id: silent })
  expect(await ended(value.id)).toMatchObject({ error: '未检测到可用口播，请选择有人声的音频或口播视频' })

  const look = await post('/v1/remix/analyze', { project_id, material_ids: [silent] })
  // The script request names this analysis, so the analysis has to end first.
  await ended(look.value.id)
  const body = { project_id, material_ids: [silent], brief: '买一送一', analysis_job_id: look.value.id }
  // Not awaited yet: the polling below looks the request up by its key while the answer may still
  // be open.
  const writing = post('/v1/remix/script', body, 'script-0001')
  const found = async () => {
    local.pass(2000)
    return get('/v1/text/requests/script-0001')
  }
  await expect.poll(found).toMatchObject({ status: 'succeeded', result: { text: expect.stringContaining('买一送一') } })
  expect((await writing).value.text).toContain('买一送一')
})

test('a picture lasts as long as the sentence; a film that is too short gives way', () => {
  // Two sentences, from 0 to 3 and from 3 to 6 seconds.
  const segments = [0, 3].map(start => ({ start, end: start + 3, text: `第 ${start} 秒` }))
  const scene = { segments, spans: [{ start: 0, end: 6, source_start: 0 }] }
  // Duration 0 stands for a picture, which can fill any sentence. The film of 2 seconds can't fill
  // one of 3, so the picture takes both shots, and only one plan comes back although 5 are asked
  // for.
  const materials = [0, 2].map(duration => ({ id: String(duration), name: '素材', duration }))
  const plans = planRemixes({ ...scene, materials }, 5)
  expect(plans.map(({ shots }) => shots.map(({ asset_id, start, end }) => [asset_id, start, end]))).toEqual([
    [
      ['0', 0, 3],
      ['0', 3, 6],
    ],
  ])
})
