/*
 * Follows a portrait from a person's consent to its use in a video, and checks the catalogue of
 * platform portraits. Consent creates a group, a photo then becomes a look in that group, and a
 * video with that person is refused until the look is active. Jobs advance with the test clock, so
 * `pass` has to run between ordering something and reading its result.
 */
import { beforeEach, expect, test } from 'vitest'
import { cloudForEachTest } from './fixture.ts'

const local = cloudForEachTest()
const { ask, order, pass, upload } = local
let token: string
beforeEach(() => {
  token = local.signIn()
})

const get = async (path: string) => (await ask('GET', path, { token })).value
const post = (path: string, body?: unknown, key?: string) => ask('POST', path, { token, key, body })
/**
 * The caller chooses the ids, 32 characters long, which is why posting the same one again finds
 * the existing record.
 */
const id = (digit: string) => digit.repeat(32)
const groups = '/v1/commerce/portrait-groups'
const looks = '/v1/commerce/portraits'

test('a person agrees by a code, a photo follows, and only then appears in a video', async () => {
  const asset_id = await upload(token, 'reference_image', 'photo.jpg')
  const look = { id: id('b'), group_id: id('a'), asset_id, name: '店长' }
  const { value: group } = await post(groups, { id: id('a'), name: '店长' })
  expect(group).toMatchObject({ status: 'awaiting_authorization', name: '店长' })
  // These times are in seconds, 1800 being 30 minutes, while `pass` takes milliseconds.
  expect(group.authorization_expires_at - group.server_time).toBe(1800)
  expect(await post(looks, look)).toMatchObject({ status: 422 })
  pass(6000)
  // A repeated id returns the existing record.
  expect((await post(groups, { id: id('a'), name: '别人' })).value).toEqual({
    id: id('a'),
    name: '店长',
    status: 'active',
  })

  const project_id = id('d')
  await post('/v1/creation/projects', { id: project_id, mode: 'store_visit' })
  // Returns the finished job whether it succeeded or failed; the caller checks which. Each film
  // needs its own key.
  const film = async (key: string) => {
    const materials = [{ asset_id, role: 'person' }]
    const body = { project_id, mode: 'store_visit', model_id: 'seedance', prompt: '探店', materials }
    const { value } = await post('/v1/creation/jobs', body, key)
    pass(60_000)
    const look = () => get(`/v1/jobs/${value.id}`)
    await expect.poll(look).toMatchObject({ status: expect.stringMatching(/succeeded|failed/) })
    return look()
  }
  const refused = { status: 'failed', error: 'PORTRAIT_AUTHORIZATION_REQUIRED' }
  // The person has agreed by now, but the photo has no look yet, so consent alone is not enough.
  expect(await film('film-0001')).toMatchObject(refused)
  expect((await post(looks, look)).value.status).toBe('processing')
  pass(60_000)
  expect(await get(looks)).toMatchObject({ items: [{ ...look, status: 'active' }], groups: [{ id: id('a') }] })
  await post(looks, look)
  // Both the group and the look were posted twice, yet each started one job.
  expect(local.cloud.counts.jobsByKind).toMatchObject({ portrait_authorization: 1, portrait_look: 1 })
  expect(await film('film-0002')).not.toMatchObject(refused)
})

test('a code that ends lets nobody agree, and a photo of somebody else fails', async () => {
  // Keeps the authorization unfinished while its 30 minutes run out. Once released, the job must
  // not turn the expired group active.
  const hold = order({ do: 'hold-jobs', kind: 'portrait_authorization', stage: 'scanning' })
  await post(groups, { id: id('a'), name: '店长' })
  pass(30 * 60_000)
  expect(await get(`${groups}/${id('a')}`)).toMatchObject({ status: 'expired' })
  hold.end()
  pass(6000)
  expect(await get(`${groups}/${id('a')}`)).toMatchObject({ status: 'expired' })
  await post(groups, { id: id('c'), name: '店长' })
  pass(6000)
  // Ordered before the photo is posted, so that it meets that job.
  order({ do: 'fail-job', kind: 'portrait_look' })
  const asset_id = await upload(token, 'reference_image', 'photo.jpg')
  await post(looks, { id: id('b'), group_id: id('c'), asset_id, name: '店长' })
  pass(6000)
  expect(await get(`${looks}/${id('b')}`)).toMatchObject({ status: 'failed' })
  // To another account the look appears not to exist.
  token = local.signIn('13900139000')
  expect(await ask('GET', `${looks}/${id('b')}`, { token })).toMatchObject({ status: 404 })
})

test.each([
  ['', 12],
  ['&country=中国', 10],
  ['&gender=女&country=中国', 5],
  ['&country=中国&age=51-100', 1],
  ['&search=亲切的探店博主', 1],
  ['&search=专业房产经纪人', 1],
  ['&search=飞行员', 0],
])('the platform has people for "%s"', async (filters, total) => {
  // `encodeURI` escapes the Chinese words but leaves "&" and "=", so the filters stay separate
  // parameters.
  const page = await get(`/v1/commerce/platform-portraits?page=1${encodeURI(filters)}`)
  expect(page).toMatchObject({ total, has_more: total > 8 })
  if (total <= 8) return
  // Pages hold 8 people: of 12, the second page has 4 and is the last.
  const { items, has_more } = await get(`/v1/commerce/platform-portraits?page=2${encodeURI(filters)}`)
  expect([items.length, has_more]).toEqual([total - 8, false])
  const [look] = items[0].images
  const { path, name } = await get(`/v1/commerce/platform-portraits/${look.id}`)
  expect(name).toBe(items[0].name)
  // The list gives a full address, the single portrait a path that needs the origin in front.
  for (const address of [look.url, local.cloud.origin + path])
    expect((await fetch(address)).headers.get('content-type')).toBe('image/webp')
})
