/*
 * Orders films from a local cloud over its HTTP paths and checks what comes back by decoding it,
 * since encoded bytes say little about what is seen and heard. Sources are mostly synthetic: plain
 * colours and pure tones, so that a changed cell of the picture or a peak at one pitch shows which
 * layer or track is present. An upload gives an id, the id goes into an order, the order is polled
 * to its end, and its artifact is downloaded and measured. The tests share one temporary folder
 * and a token that is renewed before each test.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { unzipSync } from 'fflate'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { COLOR_GRADE_IDS } from '#common/creation/effects.ts'
import type { PackagingTemplate } from '#common/creation/templates.ts'
import { newId, sha256 } from '../core/secrets.ts'
import { cloudForEachTest, formOf, sampleBytes } from '../fixture.ts'
import { ffmpeg } from './cutter.ts'
import { gradeFilter } from './grades.ts'
import { newSheet } from './painter.ts'
import { segmentsOf } from './speech.ts'

// Each test makes several films, which takes its time on a busy machine.

const local = cloudForEachTest()
/**
 * Shared by the tests and removed once at the end, so files that are made repeatedly are named by
 * a new id or by their asset's id.
 */
const folder = mkdtempSync(join(tmpdir(), 'films-'))
afterAll(() => rmSync(folder, { recursive: true }))
let token: string
beforeEach(() => {
  token = local.signIn()
})

const get = async (path: string) => (await local.ask('GET', path, { token })).value
/**
 * Returns the whole response, unlike `get`, because some tests check the status of a refusal. Each
 * call sends a new key, even for an equal body.
 */
const post = (path: string, body: unknown) => local.ask('POST', path, { token, key: newId(), body })
/**
 * Resolves a link against the cloud's origin, so relative paths work too.
 */
const bytesAt = async (url: string) => Buffer.from(await (await fetch(new URL(url, local.cloud.origin))).arrayBuffer())
const upload = async (kind: string, file: Uint8Array) =>
  (await local.ask('POST', '/v1/assets', { token, ...formOf({ kind, name: kind }, { file }) })).value.id

/** A small film of one colour, with a soft tone or without sound. */
async function plainFilm(colour: string, { size = '108x192', seconds = 3, tone = true } = {}) {
  // Both sources are endless; `-t` gives the film its length. At 5 frames a second, 0.4 seconds
  // are just two frames. ffmpeg's sine has an eighth of the full amplitude, which `loudness`
  // measures as about 16.
  const sources = [`color=${colour}:s=${size}:r=5`, ...(tone ? ['sine=440'] : [])]
  const file = join(folder, `${newId()}.mp4`)
  // Goes through a file because ffmpeg can't write an ordinary MP4 to a pipe: it has to seek back
  // in it.
  await ffmpeg([
    ...sources.flatMap(source => ['-f', 'lavfi', '-i', source]),
    '-t',
    seconds,
    '-preset',
    'ultrafast',
    file,
  ])
  return readFileSync(file)
}

/**
 * Returns a job that has failed just like one that has succeeded, so the caller must look at
 * `status` or the result.
 */
async function ended(body: object, path = '/v1/jobs') {
  let { value: job } = await post(path, body)
  // Lets ten seconds of the cloud's time pass before the first poll; the loop itself doesn't wait
  // between requests.
  local.pass(10_000)
  while (job.status === 'queued' || job.status === 'running') job = await get(`/v1/jobs/${job.id}`)
  return job
}

/** Orders a video and returns functions that examine its picture and sound. */
async function made(body: object, path?: string) {
  // Needs a job that succeeds, as the artifact's id names both the media to fetch and the local
  // file.
  const { artifact_id: id } = await ended(body, path)
  const { asset, path: link } = await get(`/v1/assets/${id}/media`)
  const file = join(folder, id)
  writeFileSync(file, await bytesAt(link))
  /** The colours of a frame, scaled down to nine columns and sixteen rows. */
  async function colours(seconds: number) {
    // Area scaling makes each cell the average of its part of the frame. The output is 9 * 16 * 3
    // = 432 bytes, row by row; cell (4, 12) begins at byte (12 * 9 + 4) * 3 = 336.
    const grid = ['-frames:v', 1, '-vf', 'format=rgb24,scale=9:16:flags=area', '-f', 'rawvideo', '-']
    const bytes = await ffmpeg(['-ss', seconds, '-i', file, ...grid])
    return (column: number, row: number) => [0, 1, 2].map(part => bytes.readUInt8((row * 9 + column) * 3 + part))
  }
  /** The volume near a pitch, from 0 to 127. */
  async function loudness(hertz: number) {
    // Three equal filters in a row suppress other pitches far better than one. The second from 0.5
    // to 1.5 avoids the start and, in a film of three seconds, the music's fade, which begins at
    // 2.2. Silence is 128 in unsigned 8-bit samples, hence the subtraction.
    const narrow = Array(3).fill(`bandpass=${hertz}:width_type=q:w=4`).join(',')
    const samples = await ffmpeg(['-i', file, '-af', `${narrow},atrim=0.5:1.5`, '-ac', 1, '-f', 'u8', '-'])
    return samples.reduce((most, sample) => Math.max(most, sample - 128), 0)
  }
  return { id, asset, colours, loudness }
}

/**
 * ffmpeg's `gray` is 128 in each part; the tolerance covers losses from colour conversion and
 * compression.
 */
const isGrey = (colour: number[]) => colour.every(part => Math.abs(part - 128) < 6)

test('a film is its source with the grade, the subtitles and the style that were ordered', async () => {
  const reference_id = await upload('live_video', await plainFilm('gray'))
  const plain = await (await made({ kind: 'effects', reference_id, big_text: false })).colours(1)
  const dressed = await (await made({ kind: 'effects', reference_id, big_text: true, style: 'mg' })).colours(1)
  // A cell where subtitles lie, one near the upper edge, and one at the left of the middle that
  // must stay bare in both films.
  const places = [
    [4, 12],
    [6, 1],
    [1, 8],
  ] as const
  expect(places.map(([column, row]) => isGrey(plain(column, row)))).toEqual([true, true, true])
  expect(places.map(([column, row]) => isGrey(dressed(column, row)))).toEqual([false, false, true])
  // Measured in the centre, away from captions: this grade must turn neutral grey clearly warmer,
  // with more red than blue.
  const [red = 0, , blue = 0] = (await (await made({ kind: 'effects', reference_id, grade: 25 })).colours(1))(4, 8)
  expect(red - blue).toBeGreaterThan(25)
  // A grade without a filter adds nothing and a repeated filter counts once, so the sizes are
  // equal only if every grade has a filter of its own.
  expect(new Set(COLOR_GRADE_IDS.flatMap(id => gradeFilter(id) ?? [])).size).toBe(COLOR_GRADE_IDS.length)
})

test('materials are seen in their segments only, and only while the timeline holds', async () => {
  const reference_id = await upload('live_video', await plainFilm('gray'))
  const timeline = await ended({ kind: 'timeline', reference_id })
  expect(timeline.result.segments).toMatchObject([{ start: 0, text: '大家好' }, {}, { text: '今天的面包刚刚出炉' }])
  // Shorter than the segments it is bound to, so it must be repeated to be still visible at 2.8
  // seconds.
  const clip = await upload('pip_video', await plainFilm('red', { seconds: 0.4, tone: false }))
  const gif = await ffmpeg(['-f', 'lavfi', '-i', 'color=blue:s=30x40', '-frames:v', 1, '-f', 'gif', '-'])
  const order = (...bindings: object[]) => ({
    kind: 'effects',
    reference_id,
    pip: { timeline_id: timeline.id, bindings },
  })
  // Looks at one moment in each of the three segments. A colour that isn't grey is named by its
  // strongest part: [250, 5, 5] has its maximum at index 0 and becomes 'r'.
  async function seen(...bindings: object[]) {
    const { colours } = await made(order(...bindings))
    const middles = await Promise.all([0.3, 1.2, 2.8].map(async seconds => (await colours(seconds))(4, 7)))
    return middles.map(colour => (isGrey(colour) ? 'source' : 'rgb'[colour.indexOf(Math.max(...colour))]))
  }
  // The segments are given out of order on purpose: their order in a binding must not matter.
  expect(await seen({ asset_id: clip, segments: [2, 0] })).toEqual(['r', 'source', 'r'])
  expect(await seen({ asset_id: await upload('pip_image', gif), segments: [1] })).toEqual(['source', 'b', 'source'])

  // Segments count from 0, so 3 is just beyond the last of three.
  expect(await post('/v1/jobs', order({ asset_id: clip, segments: [3] }))).toMatchObject({ status: 422 })
  // After a day the timeline no longer holds. The new sign-in keeps the refusal from being about
  // the session instead.
  local.pass(24 * 3600_000)
  token = local.signIn()
  expect(await post('/v1/jobs', order({ asset_id: clip, segments: [0] }))).toMatchObject({ status: 409 })
  // The two films made by `seen` are the only charges: neither the timeline nor the refused orders
  // count.
  expect(local.cloud.counts.chargesByKind).toEqual({ effects: 2 })
})

test('a photo that was taken upright is stored upright, and every other picture as it came', async () => {
  // Only the left half is painted. Turned upright, a quarter clockwise, left becomes top and 80x40
  // becomes 40x80.
  const pen = await newSheet(80, 40)
  pen.fillStyle = 'red'
  pen.fillRect(0, 0, 40, 40)
  const jpeg = await pen.canvas.encode('jpeg')
  const turned = [...Buffer.from('Exif\0\0II*\0'), 8, 0, 0, 0, 1, 0, 0x12, 1, 3, 0, 1, 0, 0, 0, 6, 0, 0, 0, 0, 0, 0, 0]
  // A JPEG segment's length includes its own two bytes, hence the + 2.
  const exif = [0xff, 0xe1, 0, turned.length + 2, ...turned]
  // Puts the Exif segment right behind the two bytes that start a JPEG, where readers look for it.
  const photo = Buffer.concat([jpeg.subarray(0, 2), Buffer.from(exif), jpeg.subarray(2)])
  // Lacks its end but still has the mark that it is turned, so an attempt to turn it must fall
  // back to the bytes as they came.
  const broken = photo.subarray(0, -200)
  async function stored(file: Uint8Array) {
    const { asset, path } = await get(`/v1/assets/${await upload('pip_image', file)}/media`)
    return { asset, bytes: await bytesAt(path) }
  }

  const { asset, bytes } = await stored(photo)
  expect(asset).toMatchObject({ width: 40, height: 80, size: bytes.length })
  const path = join(folder, 'photo.jpg')
  writeFileSync(path, bytes)
  // The upper pixel is red, the lower one black.
  const [red, , , black] = await ffmpeg(['-i', path, '-vf', 'scale=1:2:flags=area,format=rgb24', '-f', 'rawvideo', '-'])
  expect([Number(red) > 200, Number(black) < 50]).toEqual([true, true])
  // Byte for byte: a picture that needs no turning, or can't be turned, must not be encoded again.
  for (const file of [jpeg, broken]) expect((await stored(file)).bytes).toEqual(file)
})

test('music is as loud as asked, and other music replaces it on the same pictures', async () => {
  const reference_id = await upload('live_video', await plainFilm('gray'))
  // At 0.7 seconds the tune is shorter than the film and must be repeated to fill the measured
  // second. `volume=4` lifts the sine from an eighth to half of the full amplitude, so a
  // `bgm_volume` of 0.8 gives about 0.5 * 0.8 * 127 = 51, and 0.2 about 13.
  const tune = async (hertz: number) =>
    upload('music', await ffmpeg(['-f', 'lavfi', '-i', `sine=${hertz}:d=0.7`, '-af', 'volume=4', '-f', 'mp3', '-']))
  const [low, high] = [await tune(110), await tune(1760)]
  // The pitches of the low tune, the source's own tone and the high tune, two octaves apart so
  // that the filters can separate them.
  const heard = ({ loudness }: Awaited<ReturnType<typeof made>>) => Promise.all([110, 440, 1760].map(loudness))
  // Wider for louder sounds: 48 allows 30 to 66, while 0 allows at most 2.
  const about = (level: number) => expect.toSatisfy((found: number) => Math.abs(found - level) <= 2 + level / 3)

  const first = await made({ kind: 'effects', reference_id, grade: 25, bgm_id: low, bgm_volume: 0.8 })
  expect(await heard(first)).toEqual([about(48), about(16), about(0)])
  // Refers to the finished film, yet the low tune must be gone and the source's tone unchanged, so
  // the new music can't simply be mixed into that film's sound.
  const remix = await made({ kind: 'effects', reference_id: first.id, remix: true, bgm_id: high, bgm_volume: 0.2 })
  expect(await heard(remix)).toEqual([about(0), about(16), about(12)])
  // Exact equality, without a tolerance: the pictures must neither be encoded again nor graded
  // twice.
  expect((await remix.colours(1))(4, 8)).toEqual((await first.colours(1))(4, 8))

  const muted = await made({ kind: 'effects', reference_id, mute_source: true, bgm_id: low, bgm_volume: 0.8 })
  expect(await heard(muted)).toEqual([about(48), about(0), about(0)])
  expect((await made({ kind: 'effects', reference_id: muted.id, remix: true })).asset.has_audio).toBe(false)
})

test('a video says what its dubbing was made of, and a silent one has no timeline', async () => {
  const voice = await local.upload(token, 'voice', 'voice.wav')
  const dubbing = await ended({ kind: 'voice', reference_id: voice, text: '只要9.9元！\n快来' })
  const person = await upload('avatar', sampleBytes('talk.mp4'))
  const video = await ended({ kind: 'avatar', reference_id: person, audio_id: dubbing.artifact_id })
  const { result } = await ended({ kind: 'timeline', reference_id: video.artifact_id })
  // The line break separates the segments while the point in 9.9 doesn't, and the closing mark is
  // left out. `closeTo(10, 0)` accepts less than half a second of difference.
  expect(result.segments).toMatchObject([{ text: '只要9.9元' }, { text: '快来', end: expect.closeTo(10, 0) }])
  // However long the text, two seconds hold just four segments, which end at 0.5, 1, 1.5 and 2;
  // doubling makes these whole numbers.
  expect(segmentsOf('好，'.repeat(999), 2).map(({ end }) => Math.round(end * 2))).toEqual([1, 2, 3, 4])

  const reference_id = await upload('live_video', await plainFilm('gray', { tone: false }))
  expect(await ended({ kind: 'timeline', reference_id })).toMatchObject({ status: 'failed', error: 'NO_TIMED_SPEECH' })
})

test('a large or long upload gets its still and is cut down; one that is broken fails its job', async () => {
  // Two seconds more than the longest film, which is 30.
  const long = await plainFilm('gray', { size: '16x16', seconds: 32, tone: false })
  const large = await upload('live_video', await plainFilm('gray', { size: '1000x600', seconds: 0.4 }))
  const { still } = await get(`/v1/assets/${large}/media`)
  // The two bytes with which a JPEG starts.
  expect((await bytesAt(still)).readUInt16BE()).toBe(0xffd8)
  // The short side shrinks from 600 to 540, a factor of 0.9, which makes the long side 900.
  expect((await made({ kind: 'effects', reference_id: large })).asset).toMatchObject({ width: 900, height: 540 })
  expect((await made({ kind: 'effects', reference_id: await upload('live_video', long) })).asset.duration).toBe(30)

  // Blanks the media data in a copy but keeps the boxes around it: + 4 skips the name `mdat`, and
  // - 4 spares the size that precedes the name `moov`. The container still reads as a film, so the
  // upload passes and the failure comes when the job decodes its frames.
  const broken = Buffer.from(long).fill(0, long.indexOf('mdat') + 4, long.indexOf('moov') - 4)
  const job = await ended({ kind: 'effects', reference_id: await upload('live_video', broken) })
  expect(job).toMatchObject({ status: 'failed', error: 'INVALID_MEDIA' })
})

test('a standard template has previews, is the package that its hash names, and writes its title', async () => {
  const templates: PackagingTemplate[] = (await get('/v1/packaging-templates')).templates
  // Without a standard template the fields are undefined, and the expectations below fail.
  const { id, standard, preview } = templates.find(entry => entry.standard) ?? {}
  expect((await bytesAt(String(preview?.poster_url))).readUInt16BE()).toBe(0xffd8)
  // An MP4 begins with a box whose name, after four bytes of size, is `ftyp`.
  expect((await bytesAt(String(preview?.video_url))).toString('latin1', 4, 8)).toBe('ftyp')
  const archive = await bytesAt(
    (await get(`/v1/templates/${id}/download-info?sha256=${standard?.content_sha256}`)).path,
  )
  // The hash is taken from the downloaded bytes, so the archive must be served exactly as it was
  // hashed. The manifest must also be its first entry.
  expect([sha256(archive), Object.keys(unzipSync(archive))[0]]).toEqual([standard?.content_sha256, 'manifest.json'])

  const reference_id = await upload('live_video', await plainFilm('gray'))
  const { colours } = await made({ reference_id, expected_sha256: sha256(archive) }, `/v1/templates/${id}/apply`)
  const shown = await colours(1)
  // The title changes the top; the centre and the place of subtitles stay grey.
  expect([1, 8, 12].map(row => isGrey(shown(4, row)))).toEqual([false, true, false])
})

test('a video of pictures shows them as the script has them, in the ordered ratio and length, silent where asked', async () => {
  // The project must exist before the orders below, which name it and its revision 0.
  const project_id = newId()
  await post('/v1/creation/projects', { id: project_id, mode: 'store_visit' })
  const picture = async (colour: string) =>
    upload(
      'reference_image',
      await ffmpeg([
        ...['-f', 'lavfi', '-i', `color=${colour}:s=800x600`, '-frames:v', 1],
        ...['-f', 'image2pipe', '-c:v', 'png', '-'],
      ]),
    )
  const [red, blue] = [await picture('red'), await picture('blue')]
  const shot = (start: number, asset_id: string) => ({
    start,
    end: start + 2,
    asset_ids: [asset_id],
    dialogue: '欢迎光临',
    voice: 'voiceover',
  })
  // `more` comes last and so replaces whole fields; an undefined one, such as `commerce` below, is
  // dropped from the JSON. The materials are listed red first but the script shows blue first, so
  // the film's order can come only from the script.
  const order = (more: object) => ({
    project_id,
    source_revision: 0,
    mode: 'store_visit',
    model_id: 'seedance',
    prompt: '商品视频生成',
    commerce: { director: { script: { shots: [shot(0, blue), shot(2, red)] } } },
    params: { resolution: '720P', duration: 4, ratio: '16:9', audio: true },
    materials: [red, blue].map(asset_id => ({ asset_id, role: 'background' })),
    ...more,
  })
  const spoken = await made(order({}), '/v1/creation/jobs')
  // 16:9 on a short side of 540 gives a width of 960.
  expect(spoken.asset).toMatchObject({ width: 960, height: 540, has_audio: true })
  expect(spoken.asset.duration).toBeCloseTo(4, 0)
  // Blue is the third part and fills the first two seconds; red, the first part, follows. Row 3
  // lies above the subtitles.
  expect((await spoken.colours(1))(4, 3)[2]).toBeGreaterThan(200)
  expect((await spoken.colours(3))(4, 3)[0]).toBeGreaterThan(200)
  const { result } = await ended({ kind: 'timeline', reference_id: spoken.id })
  expect(result.segments).toMatchObject([{ text: '欢迎光临' }, { text: '欢迎光临' }])

  // Muting must win over `audio: true`, which these orders still contain.
  const idea = { mode: 'creative', commerce: undefined, voice_mode: 'mute', prompt: '一间安静的面包店' }
  const creative = await made(
    order({ ...idea, materials: [{ asset_id: red, role: 'first_frame' }] }),
    '/v1/creation/jobs',
  )
  expect(creative.asset).toMatchObject({ width: 960, has_audio: false })

  const tone = await upload('music', await ffmpeg(['-f', 'lavfi', '-i', 'sine=440:d=3', '-f', 'wav', '-']))
  // Has no sound, so a tone of 440 Hz in the result can come only from the uploaded audio.
  const reference = await upload('reference_video', await plainFilm('gray', { tone: false }))
  const dubbed = await made(
    order({
      ...idea,
      mode: 'omni',
      voice_mode: 'upload',
      audio_id: tone,
      materials: [{ asset_id: reference, role: 'reference_video' }],
    }),
    '/v1/creation/jobs',
  )
  expect(await dubbed.loudness(440)).toBeGreaterThan(8)
})

test('a heartfelt video has its words where they were put, screen after screen, and its own sound only when kept', async () => {
  // A wide source, though the film must come out upright at 540x960.
  const reference_id = await upload('live_video', await plainFilm('gray', { size: '192x108' }))
  const { music } = await get('/v1/heartfelt/catalog')
  // Two screens in ten seconds, so the checks at 2 and 7 seconds fall into different ones. With
  // `y` at 0.25 the words cover row 4 of 16, and row 12 stays bare.
  const heartfelt_options = {
    text: '第一屏的话\n第二屏的话',
    style: 'soft-panel',
    pages: 2,
    duration: 10,
    clip_start: 0,
    position: 'custom',
    x: 0.5,
    y: 0.25,
    scale: 1.2,
    music_start: 2,
  }
  const order = { kind: 'effects', project_id: undefined, reference_id, heartfelt_options, mute_source: true }
  const { asset, colours } = await made(order)
  expect(asset).toMatchObject({ width: 540, height: 960, has_audio: false })
  expect(asset.duration).toBeCloseTo(10, 0)
  const [first, second] = [await colours(2), await colours(7)]
  expect([isGrey(first(4, 4)), isGrey(first(4, 12)), isGrey(second(4, 4))]).toEqual([false, true, false])
  const kept = await made({ ...order, mute_source: false })
  // The source is still muted here, so the sound comes from the music.
  const played = await made({ ...order, bgm_id: music[0].id, bgm_volume: 0.5 })
  expect(played.asset.has_audio).toBe(true)
  expect(await kept.loudness(440)).toBeGreaterThan(8)
})
