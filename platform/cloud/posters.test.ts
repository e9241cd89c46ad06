/*
 * Takes posters from a brief to a plan, from a plan to finished pictures, and on to the list of
 * works. `brief` fills in defaults, `plan` returns a plan whose items are panels, `order` starts a
 * job for one panel by its index, and `made` reads that job until it has ended. An interval keeps
 * the test clock running all the while, so states that have to be seen midway are held by an order
 * to the cloud. The charge counts show which steps cost something and which repeat or repair work
 * already paid for.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { PlainRecord } from '#common/checks.ts'
import { cloudForEachTest } from './fixture.ts'
import type { PlannedPanel } from './writers/poster-layout.ts'

const local = cloudForEachTest()
const { ask, pass } = local
let token: string
let time: ReturnType<typeof setInterval>

beforeEach(() => {
  token = local.signIn()
  // The request for a plan waits until it is finished, so the clock has to run meanwhile.
  time = setInterval(() => pass(1000), 5)
})
// Without this, the interval would go on moving the clock during the next test, which starts one
// of its own.
afterEach(() => clearInterval(time))

const get = (path: string) => ask('GET', path, { token })
const post = (path: string, body: PlainRecord, key?: string) => ask('POST', path, { token, body, key })

/**
 * `facts` are merged with the default name and text, while `more` replaces whole fields of the
 * brief. Facts given inside `more` would therefore drop the defaults.
 */
const brief = (more: PlainRecord = {}, facts: PlainRecord = {}) => ({
  brief: {
    scene: 'product',
    mode: 'main',
    ratio: '1:1',
    count: 1,
    materials: [],
    facts: { name: '鲜橙汁', brief: '鲜橙上市', ...facts },
    ...more,
  },
})
const plan = async (...given: Parameters<typeof brief>) =>
  (await post('/v1/posters/plans', brief(...given), crypto.randomUUID())).value
/**
 * A new key makes each call a new job, even for the same panel. Repeating a key returns the
 * earlier job instead.
 */
const order = async (plan_id: string, index = 0) =>
  (await post('/v1/posters/jobs', { plan_id, index }, crypto.randomUUID())).value
/**
 * Returns on any status besides queued and running, failures included, so callers check the status
 * where it matters. Awaiting each request lets the interval tick between rounds.
 */
async function made({ id }: { id: string }) {
  for (;;) {
    const { value } = await get(`/v1/posters/jobs/${id}`)
    if (!['queued', 'running'].includes(value.status)) return value
  }
}
/**
 * The bytes as text, so that two pictures can be compared with `toBe` or counted in a `Set`.
 */
async function picture(id: string) {
  const { path } = (await get(`/v1/assets/${id}/media`)).value
  return Buffer.from(await (await fetch(local.cloud.origin + path)).arrayBuffer()).toString('base64')
}

// In a bundle the module gets 3:4 although the brief asks for 1:1, while the other panels keep
// 1:1. In detail mode the modules follow the brief, here 9:16.
test.each([
  [{ count: 2 }, ['main_1 1:1', 'main_2 1:1']],
  [{ mode: 'angles', angles: ['front', 'side'] }, ['front 1:1', 'side 1:1']],
  [{ mode: 'detail', ratio: '9:16', modules: ['商品首屏', '核心卖点'] }, ['商品首屏 9:16', '核心卖点 9:16']],
  [{ mode: 'bundle', angles: ['front'], modules: ['商品首屏'] }, ['main_1 1:1', 'front 1:1', '商品首屏 3:4']],
  [{ scene: 'remake', ratio: '3:4', count: 3 }, ['remake_1 3:4', 'remake_2 3:4', 'remake_3 3:4']],
])('%j is planned as one panel a picture, each in its format', async (more, panels) => {
  const { items } = (await plan(more)).plan
  expect(items.map(({ label, ratio }: PlannedPanel) => `${label} ${ratio}`)).toEqual(panels)
})

test('a set shows the same thing in other pictures, each in its own format, and a redo in yet another', async () => {
  const { id } = await plan({ mode: 'bundle', angles: ['front'], modules: ['商品首屏'] })
  const jobs = []
  // Index 0 is ordered twice: the second time is a redo, which must give a fourth picture and
  // costs a fourth charge.
  for (const index of [0, 1, 2, 0]) jobs.push(await made(await order(id, index)))
  const shown = await Promise.all(jobs.map(({ artifact_id }) => picture(artifact_id)))
  expect(new Set(shown).size).toBe(4)
  const { asset } = (await get(`/v1/assets/${jobs[2].artifact_id}/media`)).value
  // Width and height are whole pixels, so the ratio may be off by less than 0.005.
  expect(asset.width / asset.height).toBeCloseTo(3 / 4, 2)
  expect(local.cloud.counts.chargesByKind).toEqual({ poster: 4 })
})

test('a lost answer is found by its key, an unknown key is 404, and the same key is never paid twice', async () => {
  const { id } = await plan()
  // The job is created but its answer gets lost, so the post rejects although there is something
  // to find. Only the key, chosen by the caller beforehand, leads back to it.
  local.order({ do: 'lose', when: 'after', path: '/v1/posters/jobs' })
  const key = crypto.randomUUID()
  await expect(post('/v1/posters/jobs', { plan_id: id, index: 0 }, key)).rejects.toThrow()
  const { value } = await get(`/v1/posters/jobs/by-key/${key}`)
  expect((await post('/v1/posters/jobs', { plan_id: id, index: 0 }, key)).value.id).toBe(value.id)
  expect(local.cloud.counts.chargesByKind).toEqual({ poster: 1 })
  for (const path of ['jobs', 'plans'])
    expect((await get(`/v1/posters/${path}/by-key/${crypto.randomUUID()}`)).status).toBe(404)
})

test('an offer comes with its words set apart; a faulty setting is repaired without a new picture', async () => {
  // The job still succeeds under this order, but its receipt reports `hard_fail` for the quality.
  local.order({ do: 'fail-job', kind: 'poster', code: 'compose_fix' })
  const { id } = await plan({ scene: 'activity', ratio: '3:4' }, { price: '第二杯半价', end: '2026-10-08' })
  const faulty = await made(await order(id))
  expect(faulty).toMatchObject({ status: 'succeeded', receipt: { quality: { status: 'hard_fail' } } })
  await post(`/v1/posters/jobs/${faulty.id}/recover`, { recompose: true })
  // The repair runs under the same job id, so the old record serves to wait for it. The background
  // stays and the finished picture is a new one, which is why there is just one charge.
  const { receipt, artifact_id } = await made(faulty)
  expect(receipt).toMatchObject({
    quality: { status: 'pass' },
    background_asset_id: faulty.receipt.background_asset_id,
  })
  // The list holds single lines, so the offer must stand whole on one of them, not broken over
  // two.
  expect(receipt.text_layers.flatMap(({ lines }: { lines: string[] }) => lines)).toContain('第二杯半价')
  expect(receipt.text_layers[0].box[1]).toBeLessThan(faulty.receipt.text_layers[0].box[1])
  expect(artifact_id).not.toBe(faulty.artifact_id)
  expect(local.cloud.counts.chargesByKind).toEqual({ poster: 1 })
})

test('a remake without words of its own, and a wish for none, has no text', async () => {
  const modeOf = async (...given: Parameters<typeof brief>) => (await plan(...given)).plan.items[0].design.text_mode
  // Without words of its own the remake has no text. Giving `full_copy` brings text back, and
  // asking for no words in `style` removes it from an ordinary product poster too.
  expect(await modeOf({ scene: 'remake' })).toBe('none')
  expect(await modeOf({ scene: 'remake' }, { full_copy: '鲜橙上市' })).not.toBe('none')
  expect(await modeOf({}, { style: '纯图片，不要文字' })).toBe('none')
})

test('a poster with much to say shows its things smaller, and its words in a size that can be read', async () => {
  // Five benefits, one a line, and a price crowd the panel, yet the body text must stay above size
  // 34.
  const facts = { benefits: '当天现做\n新鲜到店\n整箱包邮\n坏果包赔\n不加糖', price: '¥19.9' }
  const [{ design, subtitle_box }] = (await plan({}, facts)).plan.items
  expect(design.body.size).toBeGreaterThan(34)
  expect(subtitle_box[1] + subtitle_box[3]).toBeLessThan(0.65)
})

test('pictures that the user has no more are refused before anything is planned', async () => {
  // An id in the right form that belongs to no uploaded picture.
  const gone = { materials: [{ asset_id: 'f'.repeat(32), role: 'product' }] }
  expect(await post('/v1/posters/plans', brief(gone), crypto.randomUUID())).toMatchObject({
    status: 404,
    value: { detail: '素材不存在或已删除' },
  })
})

test('every poster is a work of its own, also while it is made and when it failed; a picture of an article is none', async () => {
  const works = async (status = 'all') =>
    (await get(`/v1/works?limit=20&offset=0&status=${status}&keyword=`)).value.items
  const { id: plan_id } = await plan({ scene: 'activity', ratio: '3:4', count: 2 })
  // A job whose key starts with "wg-image-" is left out of the works. That is why the full list
  // below has two entries, not three.
  await post('/v1/posters/jobs', { plan_id, index: 0 }, `wg-image-${crypto.randomUUID()}`)
  // The running clock would otherwise finish the poster before the list could be read in its
  // "generating" state.
  const held = local.order({ do: 'hold-jobs', kind: 'poster', stage: 'generating' })
  const first = await order(plan_id)
  expect(await works('generating')).toMatchObject([{ id: first.id, title: '鲜橙汁 · 海报1', files: [] }])
  held.end()
  const { artifact_id, receipt } = await made(first)
  local.order({ do: 'fail-job', kind: 'poster', code: 'IMAGE_DOWNLOAD_FAILED' })
  const second = await order(plan_id, 1)
  // The job fails although its receipt says the picture succeeded. This is what lets the recovery
  // at the end finish it without another charge.
  expect(await made(second)).toMatchObject({ status: 'failed', receipt: { status: 'succeeded' } })
  expect(await works('failed')).toMatchObject([{ id: second.id, job_kind: 'poster', retryable: false }])
  expect(await works()).toHaveLength(2)
  expect(await works('completed')).toMatchObject([{ id: first.id, files: [{ id: artifact_id, kind: 'image' }] }])
  // Only videos can be edited further, so posters aren't listed.
  expect((await get('/v1/projects?limit=20&offset=0&status=available')).value.items).toEqual([])

  const { candidates } = (await get(`/v1/projects/${first.id}/thumbnail`)).value
  expect(candidates[0]).toMatchObject({ asset_id: artifact_id, source: 'image' })
  expect((await ask('DELETE', `/v1/works/${first.id}`, { token: local.signIn('13900139000') })).status).toBe(404)
  // The refused deletion above changed nothing, so the owner can still delete. The finished
  // picture and its background go together.
  const deleted = (await ask('DELETE', `/v1/works/${first.id}`, { token })).value
  expect(deleted).toEqual({
    deleted: true,
    project_id: first.id,
    asset_ids: [artifact_id, receipt.background_asset_id],
  })
  expect(await works()).toMatchObject([{ id: second.id }])
  // Taken before the recovery, to compare with the count after it.
  const paid = local.cloud.counts.charges
  await post(`/v1/posters/jobs/${second.id}/recover`, {})
  expect(await made(second)).toMatchObject({ status: 'succeeded' })
  expect(await works('completed')).toMatchObject([{ id: second.id }])
  expect(local.cloud.counts.charges).toBe(paid)
})

test('a poster whose words the page sets over its picture has them in it among the works', async () => {
  const worded = await made(await order((await plan()).id))
  const bare = await made(await order((await plan({ scene: 'remake' })).id))
  const { items } = (await get('/v1/works?limit=20&offset=0&status=all&keyword=')).value
  // The newest work comes first, so the poster without words, ordered last, leads the list.
  const [ofBare, ofWorded] = items.map(({ files }: { files: { id: string }[] }) => files[0]?.id)
  expect(ofBare).toBe(bare.artifact_id)
  // The work shows another asset than the job's own picture, with different bytes, since the words
  // are drawn into it. The poster without words needs no such copy and shows its artifact
  // directly.
  expect(ofWorded).not.toBe(worded.artifact_id)
  expect(await picture(ofWorded)).not.toBe(await picture(worded.artifact_id))
  const { value } = await ask('DELETE', `/v1/works/${worded.id}`, { token })
  // Deleting the work removes both the copy with words and the picture under it.
  expect(value.asset_ids).toEqual([ofWorded, worded.artifact_id])
})
