/*
 * Drives prepared flows through the request builder and checks the orders that reach the cloud.
 * The tests share `made`, a table of canned cloud answers by path, and spread it to replace or add
 * entries. `setUp` hands back that table as `answers`, so a test can change what the cloud says
 * between two runs of one flow. `sent` holds the requests, project creation included, while
 * `posted()` holds the orders. The expected bodies therefore show which values were taken from the
 * catalogue, the project and the quote.
 */
import { expect, test } from 'vitest'
import type { PlainRecord } from '#common/checks.ts'
import { cloudError } from '#common/cloud/exchange.ts'
import { id, setUp } from './fixture.ts'

/**
 * The order is answered with a job that still runs, so a step that depends on it can't start in
 * the same run.
 */
const job = { id: id('c'), status: 'running' }
/**
 * The two models differ where the rows below need it: `native` has no defaults, lists no durations
 * and is allowed for `creative` but not for `product_oral`.
 */
const models = {
  scenes: [
    { id: 'creative', default_model: 'usual', allowed: ['usual', 'native'] },
    { id: 'product_oral', default_model: 'usual', allowed: ['usual'] },
  ],
  models: [
    {
      id: 'usual',
      defaults: { resolution: '720P', duration: 5, ratio: '9:16' },
      capabilities: { resolutions: ['720P'], durations: [5, 15], ratios: ['9:16'], audio: 'toggle' },
    },
    { id: 'native', capabilities: { resolutions: ['1080P'], durations: [], ratios: ['9:16'], audio: 'native' } },
  ],
}
/**
 * The revision 7 must reappear in an order as `source_revision`, and the version 3 as
 * `expected_version` when the source is replaced.
 */
const project = { id: id('f'), version: 3, source: { id: id('b') }, source_revision: 7 }
const made = {
  '/v1/creation/models': models,
  'POST /v1/creation/projects': project,
  order: job,
  'POST /v1/creation/quote': { catalog_version: 4 },
}
const follows = [{ asset_id: id('d'), role: 'reference_video' }]
const product = [{ asset_id: id('d'), role: 'product' }]

// An expected object describes either the order's body or the error. With nothing but a prompt,
// resolution, ratio and duration come from the defaults of `usual`. The product row replaces the
// given prompt and asks for 15 seconds although the default is 5. A duration of 6 is refused
// because `usual` lists 5 and 15.
test.for<[input: object, expected: object]>([
  [
    { prompt: '一杯拿铁' },
    {
      prompt: '一杯拿铁',
      mode: 'creative',
      model_id: 'usual',
      materials: [],
      storyboard_mode: 'single',
      shots: [],
      project_id: id('f'),
      source_revision: 7,
      expected_catalog_version: 4,
      params: { resolution: '720P', ratio: '9:16', audio: true, duration: 5 },
    },
  ],
  [{ prompt: '跟着跳', materials: follows }, { params: { resolution: '720P', ratio: 'auto', audio: true } }],
  [
    { prompt: '别的', mode: 'product_oral', materials: product },
    { prompt: '商品视频生成', commerce: {}, params: { resolution: '720P', ratio: '9:16', audio: true, duration: 15 } },
  ],
  [{ prompt: '一杯拿铁', mode: 'motion' }, { code: 'MODEL_UNAVAILABLE' }],
  [{ prompt: '一杯拿铁', mode: 'product_oral', model_id: 'native', materials: product }, { code: 'MODEL_UNAVAILABLE' }],
  [{ prompt: '一杯拿铁', params: { duration: 6 } }, { message: '模型不支持所选画质、画幅或时长' }],
  [{ prompt: '一杯拿铁', model_id: 'native', params: { audio: false } }, { message: '此模型生成原生声音' }],
  [{ prompt: '一杯拿铁', materials: [{ asset_id: id('d'), role: 'hero' }] }, { message: '参考素材角色无效' }],
])('a video of %j', async ([input, expected]) => {
  const { posted, prepared, run } = await setUp(made)
  const answer = await run(await prepared(['video', input]))
  // A row that expects an error also fails when an order went out instead, since a body has no
  // matching `code` or `message`.
  expect(answer.error ?? posted()[0]?.body).toMatchObject(expected)
  // A refusal has to come before the order, because an order that was sent can cost something even
  // if its answer is bad.
  expect(posted()).toHaveLength(answer.error ? 0 : 1)
})

test('a project is created once, however often its answer is lost', async () => {
  const { answers, posted, prepared, run, sent } = await setUp({
    ...made,
    'POST /v1/creation/projects': cloudError(503, ''),
  })
  // The flow is prepared once and run twice: the second run has to reuse what the first one
  // stored.
  const flow = await prepared(['video', { prompt: '一杯拿铁' }])
  expect(await run(flow)).toMatchObject({ error: { code: 'HTTP_503' } })
  answers['POST /v1/creation/projects'] = project
  await run(flow)
  const created = sent.filter(({ method, path }) => method === 'POST' && path === '/v1/creation/projects')
  expect(created).toHaveLength(2)
  // The whole requests are compared. The body carries an id chosen on this side, so an equal
  // repetition names the same project even if the first request did reach the cloud.
  expect(created[0]).toEqual(created[1])
  expect(posted()).toHaveLength(1)
})

test('what is made of an avatar video stays in its project, and works on that video', async () => {
  const video = id('e')
  // The creation handler echoes the id it was sent and registers answers for that project.
  // Replacing its source yields revision 8 instead of 7, which tells an order made after the
  // replacement from one made before.
  const { answers, posted, prepared, run, sent } = await setUp({
    ...made,
    [`/v1/assets/${id('b')}/media`]: { asset: { id: id('b'), kind: 'avatar' } },
    [`/v1/jobs/${id('c')}`]: { ...job, status: 'succeeded', artifact_id: video },
    'POST /v1/creation/projects'({ body }: { body: { id: string } }) {
      const created = { ...project, id: body.id }
      answers[`/v1/creation/projects/${body.id}`] = created
      answers[`/v1/creation/projects/${body.id}/source`] = { ...created, source_revision: 8 }
      return created
    },
  })
  const flow = await prepared(
    ['avatar', { reference_id: id('b'), audio_id: id('d') }],
    ['effects', { reference_id: '@avatar.artifact', big_text: true }],
  )
  await run(flow)
  await run(flow)
  const [avatar, effects] = posted().map(({ body }) => body as PlainRecord)
  expect(avatar).not.toHaveProperty('expected_catalog_version')
  expect(effects).toMatchObject({
    kind: 'effects',
    reference_id: video,
    project_id: avatar?.project_id,
    source_revision: 8,
    emphasis_recipe: expect.any(String),
  })
  // The finished avatar video becomes the source of the existing project, guarded by the version 3
  // that the project was created with.
  expect(sent.find(({ path }) => path.endsWith('/source'))?.body).toEqual({ expected_version: 3, asset_id: video })
})

// A video needs a listed project that has it as its source, here `id('b')`. A live video may go
// without: its list is empty, so the expected id can come from nowhere but the creation answer.
test.for<[kind: string, listed: object[], expected: object]>([
  ['video', [project], { project_id: id('f'), source_revision: 7 }],
  ['live_video', [], { project_id: id('f'), source_revision: 7 }],
  ['video', [], { code: 'SOURCE_PROJECT_REQUIRED' }],
])('subtitles on a %s with projects %j', async ([kind, listed, expected]) => {
  const { posted, prepared, run } = await setUp({
    ...made,
    'GET /v1/creation/projects': { items: listed },
    [`/v1/assets/${id('b')}/media`]: { asset: { id: id('b'), kind } },
  })
  const answer = await run(await prepared(['subtitles', { reference_id: id('b') }]))
  expect(answer.error ?? posted()[0]?.body).toMatchObject(expected)
})

test('portraits are beautified on this machine before the effects are ordered', async () => {
  const config = { preset: 'natural' }
  const given = { ...made, 'GET /v1/creation/projects': [project] }
  const effects = { reference_id: id('b'), portrait_config: config }
  // Without a portrait service the step must fail rather than order effects that silently leave
  // out the portrait settings.
  const plain = await setUp(given)
  const missing = await plain.run(await plain.prepared(['effects', effects]))
  expect(missing).toMatchObject({ error: { code: 'PORTRAIT_UNAVAILABLE' } })

  const portraitPrepare = async (wish: unknown) => {
    // A wrong wish throws inside the run, so no order follows and the check on `posted()` fails
    // too.
    expect(wish).toEqual({ assetId: id('b'), config })
    return { assetId: id('e') }
  }
  const { posted, prepared, run } = await setUp(given, { portraitPrepare })
  await run(await prepared(['effects', effects]))
  expect(posted()[0]?.body).toMatchObject({ portrait_asset_id: id('e') })
})

test('results come with a link and a copy, and either of them is enough', async () => {
  const candidates = ['1', '2'].map(digit => ({ id: digit, status: 'ready', asset: { id: id(digit) } }))
  const link = (digit: string, kind: string) => ({ asset: { id: id(digit), kind }, url: `https://media/${digit}` })
  // Each result covers one case: 1 has a link but its copy fails, 2 has a copy but no answer for
  // its link, and 3 has both.
  const { answers, execute, prepared, run } = await setUp(
    {
      ...made,
      [`/v1/remix/jobs/${id('c')}`]: { ...job, status: 'succeeded', artifact_id: id('3'), candidates },
      [`/v1/assets/${id('1')}/media`]: link('1', 'video'),
      [`/v1/assets/${id('3')}/media`]: link('3', 'cover'),
    },
    {
      downloads: {
        async save({ artifactId, kind }) {
          if (artifactId === id('1')) throw new Error('No space')
          return { path: `/saved/${kind}`, alreadySaved: false }
        },
      },
    },
  )
  const flow_id = await prepared(['remix', { source_id: id('b') }])
  await run(flow_id)
  const { outputs } = await execute({ action: 'result', flow_id })
  // Result 2 is saved as a video because without a link the kind comes from the step's type.
  // Result 3 is a cover because its asset says so.
  expect(outputs).toMatchObject([
    { artifact_id: id('1'), ready: true, url: 'https://media/1', local_path: null, download_error: expect.any(String) },
    { artifact_id: id('2'), ready: true, local_path: '/saved/video' },
    { artifact_id: id('3'), ready: true, local_path: '/saved/cover' },
  ])
  answers[`/v1/assets/${id('2')}/media`] = link('2', 'video')
  // With copies switched off, result 2 depends on the link that was just added; without it, it
  // wouldn't be ready.
  const links = await execute({ action: 'result', flow_id, save_local: false })
  expect(links.outputs[1]).toMatchObject({ ready: true, url: 'https://media/2', local_path: null })
})
