/*
 * Orders covers from a local cloud over HTTP and judges them by their pixels, then checks the
 * functions that write their texts directly. `make` places an order and waits for its end, and
 * `seen` turns an area of the resulting picture into a hash, so two pictures are compared by
 * comparing strings. The token, the reference video and the project are set anew before each test,
 * because `make` puts them into its orders.
 */
import { beforeEach, expect, test } from 'vitest'
import type { PlainRecord } from '#common/checks.ts'
import { covers, lookOf, textSlotsOf } from './catalog/covers.ts'
import { sha256 } from './core/secrets.ts'
import { cloudForEachTest } from './fixture.ts'
import { type Box, loadPicture, newSheet } from './studio/painter.ts'
import { splitTitle, writeCoverTexts } from './writers/texts.ts'

const local = cloudForEachTest()
const { ask, pass, upload } = local
const project_id = 'c'.repeat(32)
let token: string
let reference_id: string

const get = async (path: string) => (await ask('GET', path, { token })).value
const post = async (path: string, body: PlainRecord) =>
  (await ask('POST', path, { token, body, key: crypto.randomUUID() })).value

async function ended(id: string) {
  // Anything but 'running' ends the loop, 'queued' included, so paid orders need the `pass` in
  // `make` before they get here.
  for (;;) {
    const job = await get(`/v1/jobs/${id}`)
    if (job.status !== 'running') return job
  }
}
async function make(order: PlainRecord) {
  const { id } = await post('/v1/jobs', { kind: 'cover', reference_id, project_id, ...order })
  // A preview gets no such step, which is how the tests notice if it ever had to wait for the
  // clock.
  if (!order.cover_preview) pass(60_000)
  return ended(id)
}
/** A hash of one area of a job's picture. */
async function seen({ artifact_id }: { artifact_id: string }, box: Box = [0, 0, 900, 1200]) {
  const response = await fetch(local.cloud.origin + (await get(`/v1/assets/${artifact_id}/media`)).path)
  const pen = await newSheet(900, 1200)
  pen.drawImage(await loadPicture(new Uint8Array(await response.arrayBuffer())), 0, 0)
  // Hashes the decoded pixels and not the file, so equal hashes mean that the area looks exactly
  // the same. The box is x, y, width and height.
  return sha256(Buffer.from(pen.getImageData(...box).data))
}

const plain = { cover_recipe: 'purchased-cover-68-s03-v1', cover_content: { headline: '上新', subtitle: '欢迎品尝' } }
/**
 * A band over the full width from y = 400 to 800, away from the headline: text edits must leave it
 * alone, while changes to the photo must show in it.
 */
const middle: Box = [0, 400, 900, 400]

beforeEach(async () => {
  token = local.signIn()
  reference_id = await upload(token, 'avatar', 'shop.mp4')
  await post('/v1/creation/projects', { id: project_id, mode: 'digital' })
})

test('the catalogue serves the preview that is not shipped under its digest', async () => {
  const { templates } = await get('/v1/cover-templates/static')
  const { preview_url, preview_sha256 } = templates.find(({ id }: { id: string }) => id.startsWith('durazu-cover-'))
  expect(sha256(new Uint8Array(await (await fetch(preview_url)).arrayBuffer()))).toBe(preview_sha256)
  expect(templates.filter(({ featured }: PlainRecord) => featured)).toHaveLength(14)
})

test('four covers are paid once, differ, and share their texts and their customised person', async () => {
  const first = await make({
    cover_recipe: plain.cover_recipe,
    cover_automatic: true,
    cover_candidate_count: 4,
    text: '大家好，面包刚刚出炉，趁热来尝。',
    cover_document: { version: 1, photo: { background: true } },
  })
  // The first job's snapshot names the other candidates; with the first they make the four jobs
  // that are counted below.
  const others = await Promise.all(
    first.snapshot.cover_candidate_jobs.map(({ job_id }: { job_id: string }) => ended(job_id)),
  )
  const all = [first, ...others]
  // The binding of all four, the first included, points to the first job. The greeting 大家好 is left
  // out of the texts, and the next two clauses become headline and subtitle.
  for (const { snapshot } of all)
    expect(snapshot).toMatchObject({
      cover_photo_binding: { job_id: first.id },
      cover_result_request: { cover_content: { headline: '面包刚刚出炉', subtitle: '趁热来尝' } },
    })
  expect(new Set(await Promise.all(all.map(job => seen(job)))).size).toBe(4)
  expect(local.cloud.counts).toMatchObject({ jobsByKind: { cover: 4 }, chargesByKind: { cover: 1 } })
  // The request kept in a snapshot is enough to paint the same cover again, pixel for pixel.
  expect(await seen(await make(others[1].snapshot.cover_result_request))).toBe(await seen(others[1]))
})

test('a preview comes at once, unpaid and outside the work, and shows each thing that was asked for', async () => {
  const preview = (more: PlainRecord) => make({ ...plain, cover_preview: true, ...more })
  const edited = (headline: PlainRecord) => ({ cover_document: { version: 1, edits: { headline } } })
  const usual = await preview({})
  // The headline's own box, taken from the unedited preview, is the area in which each edit has to
  // show.
  const { box } = usual.snapshot.cover_editor.layers[0]
  const [inBox, elsewhere] = [await seen(usual, box), await seen(usual, middle)]

  const edits = [
    { fill: '#00ff00ff' },
    { stroke_width: 3 },
    { font: 'noto-serif-sc' },
    { highlight: '新', highlight_color: '#ff0000ff' },
    { x: 90, rotation: 8, scale: 0.5 },
  ]
  for (const job of await Promise.all(edits.map(edit => preview(edited(edit))))) {
    expect(await seen(job, box)).not.toBe(inBox)
    expect(await seen(job, middle)).toBe(elsewhere)
  }
  // Each entry becomes an order of its own, so a setting without effect can't hide behind another
  // one.
  const framings = [
    ...[{ frame_time_s: 3.2 }, { crop_zoom: 2 }, { crop_focus: { x: 0.5, y: 1 } }].map(cover_source => ({
      cover_source,
    })),
    ...[{ blur: true }, { darken: true }].map(photo => ({ cover_document: { version: 1, photo } })),
  ]
  for (const job of await Promise.all(framings.map(preview))) expect(await seen(job, middle)).not.toBe(elsewhere)

  expect(local.cloud.counts.charges).toBe(0)
  expect((await get('/v1/works?limit=20&offset=0&status=all&keyword=')).items).toEqual([])
})

test('the picture of an image slot is drawn; one that is no picture fails the job', async () => {
  const cover_recipe = covers.find(({ image_slots }) => image_slots)?.id
  const withLogo = (logo: string) => make({ cover_recipe, cover_content: {}, cover_image_assets: { logo } })
  const corner: Box = [60, 40, 170, 160]
  const one = await withLogo(await upload(token, 'photo', 'photo.jpg'))
  const another = await withLogo(await upload(token, 'photo', 'shop.jpg'))
  expect(await seen(one, corner)).not.toBe(await seen(another, corner))
  // The reference is a video: the order is accepted, and the job fails only when the logo is to be
  // drawn.
  expect(await withLogo(reference_id)).toMatchObject({ status: 'failed', error: 'INVALID_MEDIA' })
})

test.each(['好', '#话题', `${'很长的一句话'.repeat(40)}\n😀 3.5折\t起`])('written texts fit every slot (%#)', brief => {
  for (const { id } of covers) {
    const slots = textSlotsOf(lookOf(id))
    const texts = writeCoverTexts(brief, slots)
    // Asks for a first character that isn't blank, no control characters, and 1 to `max_length`
    // characters. With the `u` flag an emoji counts as one. The long brief has 240 characters
    // before its line break, and its break and tab must not reach a slot.
    for (const { key, max_length } of slots)
      expect(texts[key]).toMatch(new RegExp(`^(?=\\S)\\P{Cc}{1,${max_length}}$`, 'u'))
  }
})

// The headline ends with the first sentence and keeps its ！, while the subtitle loses the final 。
// but keeps its comma. A title of one piece leaves the subtitle empty.
test.each([
  ['今日新鲜', '今日新鲜', ''],
  ['面包出炉了！趁热来，带上朋友。', '面包出炉了！', '趁热来，带上朋友'],
])('a numbered style shows all of the title %s', (title, headline, subtitle) => {
  expect(splitTitle(title)).toEqual({ headline, subtitle })
})
