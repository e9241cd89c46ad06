/*
 * Checks without a browser that the test cloud and the page's own parsers, request builders and
 * state functions fit together. `call` checks a request, sends it over HTTP and turns an error
 * answer into an exception. `finished` builds on it: it orders a job, lets the cloud's time pass
 * and fetches the resulting media. The tests feed the answers to the page's functions, and send
 * what these build back to the cloud. Within a test the order matters, since later steps use the
 * project, state and revisions left by earlier ones.
 */
import { beforeEach, expect, test } from 'vitest'
import { validateRequest } from '#common/cloud/allow-list/index.ts'
import { parseWorksPage } from '#common/cloud/answers/works.ts'
import { isCloudError } from '#common/cloud/exchange.ts'
import { parseDefaultSettings } from '#common/creation/default-settings.ts'
import type { GenerationJob, GenerationKind, GenerationRequest } from '#common/creation/jobs.ts'
import type { MediaLink } from '#common/creation/media.ts'
import type { ModelCatalog } from '#common/creation/models.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { responseJSON } from '#main/cloud/exchange.ts'
import { cloudForEachTest } from '#platform/cloud/fixture.ts'
import { applyCoverDefaults, applyEffectDefaults } from '#ui/creation/model/default-settings.ts'
import { parseDirectorResult, type TextRequestRecord } from '#ui/creation/model/form/director.ts'
import type { DirectorShot } from '#ui/creation/model/form/form.ts'
import { creationJobBody } from '#ui/creation/model/form/intents.ts'
import { modelsForScene } from '#ui/creation/model/form/models.ts'
import { initialCreationForm } from '#ui/creation/model/form/prompts.ts'
import { validateCreation } from '#ui/creation/model/form/validation.ts'
import { parseDeleteReceipt } from '#ui/creation/model/projects/cleanup.ts'
import { canRecoverCoverOutput, canRecoverVideoOutput } from '#ui/creation/model/projects/recovery.ts'
import {
  avatarJobBody,
  coverJobBody,
  effectsJobBody,
  outfitJobBody,
  voiceJobBody,
} from '#ui/creation/model/requests/bodies.ts'
import { settleJob } from '#ui/creation/model/requests/jobs.ts'
import {
  collapsePackagingFamilies,
  isUsablePackagingTemplate,
  parsePackagingTemplateCatalog,
} from '#ui/creation/model/templates/catalog.ts'
import { parseLegacyCoverTemplates, parseStaticCoverCatalog } from '#ui/creation/model/templates/cover-catalog.ts'
import { buildStandardPackagingApply, jobMatchesRequest } from '#ui/creation/model/templates/standard-requests.ts'
import { isSpeechCapabilities, selectableSpeechProfiles } from '#ui/creation/model/voice/profiles.ts'
import {
  artifactFromMedia,
  resultKinds,
  signedInWorkflowState,
  type WorkflowState,
} from '#ui/creation/model/workflow/state.ts'
import { isTitleResult } from '#ui/creation/model/workflow/title.ts'
import { parseThumbnailCandidates } from '#ui/creation/model/works/thumbnails.ts'
import { worksPageUrl } from '#ui/creation/model/works/works.ts'

const local = cloudForEachTest()
/**
 * Renewed before each test; `call` and `upload` read it only when they run.
 */
let token: string
beforeEach(() => {
  token = local.signIn()
})

/** Calls the cloud with the program's own checks of requests and answers. */
async function call<Answer>(method: string, path: string, body?: unknown, idempotencyKey?: string): Promise<Answer> {
  // Comes before the fetch, so a request that it throws on is never sent.
  validateRequest({ method, path, body, idempotencyKey })
  const { origin } = local.cloud
  // Spreading an undefined key adds nothing, so requests without a key carry no such header.
  const headers = { Authorization: `Bearer ${token}`, ...(idempotencyKey && { 'Idempotency-Key': idempotencyKey }) }
  // Without a body `JSON.stringify` returns undefined, which `fetch` needs for GET: it rejects a
  // GET that has a body.
  const response = await fetch(origin + path, { method, headers, body: JSON.stringify(body) })
  const answer = await responseJSON(response, path, origin)
  // The cloud's errors arrive as values. Thrown here with their message, they can be tested by
  // `rejects.toThrow`.
  if (isCloudError(answer)) throw new Error(`${method} ${path}: ${answer.cloudError.message}`)
  // Nothing checks the type here: `Answer` is the caller's claim, and tests that need proof pass
  // the answer through a parser.
  return answer as Answer
}
const read = <Answer>(path: string) => call<Answer>('GET', path)

const upload = (kind: string, sample: string) => local.upload(token, kind, sample)

const projectId = 'd'.repeat(32)
const newProject = (mode: string) => call<CreationProject>('POST', '/v1/creation/projects', { id: projectId, mode })

/**
 * Counts on across the tests and is never reset. Each order thus gets a key of its own, such as
 * `key-1-of-the-test`, and the same body sent twice makes two jobs.
 */
let keys = 0
async function finished(order: GenerationRequest | object, path = '/v1/jobs') {
  const { id } = await call<GenerationJob>('POST', path, order, `key-${++keys}-of-the-test`)
  // Time is moved on instead of waited for, so the loop below needs few rounds.
  local.pass(60_000)
  let job: GenerationJob
  // Any status but `running` ends the loop, so the success of the job is shown by fetching its
  // media below.
  do job = await read(`/v1/jobs/${id}`)
  while (job.status === 'running')
  // The library's id takes precedence: an edited photo, for example, is expected under it.
  const media = await read<MediaLink>(`/v1/assets/${job.library_asset_id ?? job.artifact_id}/media`)
  expect((await fetch(media.url)).status).toBe(200)
  return { job, media }
}

test('the page takes every catalogue, and what they offer can be ordered', async () => {
  const packaging = parsePackagingTemplateCatalog(await read('/v1/packaging-templates'))
  expect(packaging.filter(isUsablePackagingTemplate)).toHaveLength(11)
  // One fewer than the 11 above, since collapsing the families merges usable templates.
  expect(collapsePackagingFamilies(packaging).filter(isUsablePackagingTemplate)).toHaveLength(10)
  expect(packaging.filter(({ standard }) => standard)).toHaveLength(3)
  // Only one clip: each takes a second to generate, all in the same way.
  for (const url of [...packaging.map(({ preview }) => preview?.poster_url), packaging[0]?.preview?.video_url])
    expect((await fetch(String(url))).headers.get('content-type')).toMatch(/^image|^video/)

  const covers = await read('/v1/cover-templates/static?runtime=durazu-v1')
  // Both parsers read the same answer, and each takes its own part of it: 31 static and 13 legacy
  // templates.
  expect(parseStaticCoverCatalog(covers)).toHaveLength(31)
  expect(parseLegacyCoverTemplates(covers)).toHaveLength(13)

  const speech = await read('/v1/speech/capabilities')
  // If the guard fails, the value is `false`, which doesn't match an array, so the test fails as
  // well.
  expect(isSpeechCapabilities(speech) && selectableSpeechProfiles(speech).map(({ id }) => id)).toEqual(
    expect.arrayContaining(['zh-CN', 'yue-CN', 'en']),
  )

  const music = await upload('music', 'music.mp3')
  const { revision } = parseDefaultSettings(await read('/v1/me/default-settings'))
  // Carries the revision just read. The first PUT makes that revision outdated, so the identical
  // second one further down must be refused.
  const change = { expected_revision: revision, category: 'music', value: { id: music, volume: 40 } }
  const settings = parseDefaultSettings(await call('PUT', '/v1/me/default-settings', change))
  expect(applyEffectDefaults(settings)).toMatchObject({ bgmId: music, bgmVolume: 40, bgmTrack: 'music.mp3' })
  expect(applyCoverDefaults(settings).coverRecipe).toBeTruthy()
  await expect(call('PUT', '/v1/me/default-settings', change)).rejects.toThrow('内容已在别处更新，请重新打开后再修改')
  await call('DELETE', `/v1/assets/${music}`)
  // Settings read before the deletion still apply; only those read afterwards know that the music
  // is gone.
  expect(() => applyEffectDefaults(settings)).not.toThrow()
  const without = parseDefaultSettings(await read('/v1/me/default-settings'))
  expect(() => applyEffectDefaults(without)).toThrow('默认背景音乐已删除或过期，请重新选择')
})

test('a digital-human video goes through all its steps with the requests that the page builds', async () => {
  let project = await newProject('digital')
  // Holds just the fields given here; `as never` switches off the type check against the full
  // object.
  const speech = { ownerId: 'u', phase: 'ready', response: await read('/v1/speech/capabilities') } as never
  // One state runs through the whole test. `make` replaces it after each step, as the next request
  // is built from the previous results.
  let state: WorkflowState = {
    ...signedInWorkflowState,
    projectId,
    sourceRevision: 0,
    copy: '今天的面包刚刚出炉，欢迎来店里尝尝。',
    voiceId: await upload('voice', 'voice.wav'),
    avatarId: await upload('avatar', 'talk.mp4'),
  }
  const ref = () => ({ project_id: projectId, source_revision: state.sourceRevision })
  // Functions rather than finished bodies, because `state` is replaced at every step. Called at
  // the moment of the order, they see the current artifacts and source revision.
  const bodies: Partial<Record<GenerationKind, () => GenerationRequest>> = {
    voice: () => ({ ...ref(), ...voiceJobBody(state, speech) }),
    avatar: () => ({ ...ref(), ...avatarJobBody(state) }),
    effects: () => effectsJobBody(state),
    cover: () => coverJobBody(state),
  }
  /** Orders a step and applies its result. Returns the previous state, too. */
  async function make(kind: GenerationKind, order: object = bodies[kind]?.() ?? {}, path?: string) {
    // Kept because the recovery checks need the state from before the result was applied.
    const before = state
    const { job, media } = await finished(order, path)
    const result = artifactFromMedia(resultKinds[kind], media, job.snapshot)
    // `finished` orders past the workflow, so the pending entry is added here for `settleJob` to
    // find the job under its kind.
    state = settleJob({ ...state, pendingJobs: { [kind]: job.id } }, kind, job.id, result)
    // Read again since the job changed the project in the cloud; the checks below rely on its new
    // outputs.
    project = await read(`/v1/creation/projects/${projectId}`)
    return { before, job, media }
  }

  expect((await make('voice')).media.asset.kind).toBe('audio')
  expect((await make('avatar')).media.asset.kind).toBe('video')
  // After voice and avatar the revision has gone from 0 to 1, and the state and the cloud's
  // project must agree on it.
  expect(state.sourceRevision).toBe(1)
  expect(project).toMatchObject({ source: { id: state.artifacts.avatar?.id, available: true }, source_revision: 1 })

  const effects = await make('effects')
  const output = project.outputs[0]
  // The state is from before the result, while the request is rebuilt from the state after it.
  // Both must still describe the job that was ordered.
  const wanted = { state: effects.before, project, job: effects.job, request: bodies.effects?.() as GenerationRequest }
  // A missing output makes the expression undefined, which isn't `true`, so it fails, too.
  expect(output && canRecoverVideoOutput({ ...wanted, output })).toBe(true)

  const settings = parseDefaultSettings(await read('/v1/me/default-settings'))
  // The cover step needs these defaults in the state before its body is built.
  state = { ...state, ...applyCoverDefaults(settings) }
  const cover = await make('cover')
  expect(cover.media.asset.kind).toBe('cover')
  // The cover's texts from the cloud are in the workflow now, and still match the same cover.
  expect(Object.values(state.coverContent).join('')).toContain('今天的面包')
  const coverOutput = project.outputs[0]
  const same = { state: cover.before, project, job: cover.job, request: coverJobBody(state) }
  expect(coverOutput && canRecoverCoverOutput({ ...same, output: coverOutput })).toBe(true)
  // Three more covers follow later.
  local.pass(60_000)
  // Six are the avatar, the video and four covers, one ordered and three that followed. Polled, as
  // the last ones may take a moment to appear.
  await expect
    .poll(async () => (await read<CreationProject>(`/v1/creation/projects/${projectId}`)).outputs.length)
    .toBe(6)

  const template = parsePackagingTemplateCatalog(await read('/v1/packaging-templates')).find(entry => entry.standard)
  if (!template) throw new Error('There is no standard template')
  const packaged = { packagingTemplate: template.id, packagingInputSchema: template.input_schema }
  // The template's hash goes into the state first, so that the order built next refers to exactly
  // this content.
  state = { ...state, ...packaged, packagingContentSha256: template.standard?.content_sha256 }
  const order = effectsJobBody(state)
  const { path, body } = buildStandardPackagingApply(template, order)
  // With a body and path of its own, `make` doesn't call `bodies.effects`. The result is still
  // settled as effects, though the job's kind is another.
  const { job } = await make('effects', body, path)
  expect([job.kind, jobMatchesRequest(job, order, 'effects')]).toEqual(['standard_packaging', true])

  const works = parseWorksPage(await read(worksPageUrl(0, '数字人')))
  expect(works).toMatchObject({ total: 1, items: [{ id: projectId, status: 'completed', mode: 'digital' }] })
  // The six outputs from before, and the packaged video as the seventh.
  expect(works.items[0]?.files.map(({ kind }) => kind)).toEqual(['avatar', 'video', ...Array(4).fill('cover'), 'video'])
  const thumbnail = `/v1/projects/${projectId}/thumbnail?cover_asset_id=${cover.media.asset.id}`
  const candidates = parseThumbnailCandidates(await read(thumbnail), local.cloud.origin)
  for (const { url } of candidates) expect((await fetch(url)).headers.get('content-type')).toMatch(/^image/)
  // The cover named in the query must lead the candidates, ahead of the three other covers.
  expect(candidates[0]?.asset_id).toBe(cover.media.asset.id)

  const receipt = await call('DELETE', `/v1/works/${projectId}`)
  // Eight deleted items, one more than the seven files listed above.
  expect(parseDeleteReceipt(receipt, projectId)).toHaveLength(8)
  // Deleting again is no error: it returns the same receipt, so a client that lost the answer can
  // repeat the request.
  expect(await call('DELETE', `/v1/works/${projectId}`)).toEqual(receipt)
  expect(parseWorksPage(await read(worksPageUrl(0))).total).toBe(0)
})

test('an edited photo joins the library with what it was made of', async () => {
  const photo = await upload('photo', 'photo.jpg')
  const draft = { mode: 'text', text: '蓝色西装' } as const
  const state: WorkflowState = {
    ...signedInWorkflowState,
    avatarMode: 'image',
    avatarId: photo,
    photoEditDrafts: { outfit: draft },
  }
  const order = outfitJobBody(state)
  // The quote gives the catalogue version that the order then has to state as the expected one.
  const { catalog_version } = await call<{ catalog_version: number }>('POST', '/v1/photo-edit/quote', order)
  const { job, media } = await finished({ ...order, expected_catalog_version: catalog_version })
  // The new photo has its own id in the library and keeps a reference to the photo it was made
  // from.
  expect(media.asset).toMatchObject({ id: job.library_asset_id, photo_edit: { reference_id: photo } })
  const result = artifactFromMedia('outfit', media, job.snapshot)
  const settled = settleJob({ ...state, pendingJobs: { outfit: job.id } }, 'outfit', job.id, result)
  expect(settled.artifacts.outfit?.id).toBe(job.library_asset_id)
})

test('a product video is quoted, planned, ordered and stands first among the versions', async () => {
  const project = await newProject('product_showcase')
  const [model] = modelsForScene(await read<ModelCatalog>('/v1/creation/models'), project.mode)
  if (!model) throw new Error('There is no model')
  const product = { id: await upload('photo', 'photo.jpg'), role: 'product', name: '面包', width: 720, height: 1280 }
  const form = initialCreationForm(model, project.mode, { refs: [product as never] })
  // An empty list means no objections; only then is the job's body built.
  expect(validateCreation(project.mode, form, model, true, true)).toEqual([])
  const order = creationJobBody(project, form, model)

  // The whole order travels as JSON text inside the JSON body. The key `plan-0001` is also the
  // stem of the two records read below.
  await call('POST', '/v1/text/generate', { kind: 'commerce_director', text: JSON.stringify(order) }, 'plan-0001')
  async function plan() {
    // While a stage has no record yet the read throws; `not_found` stands in for it, so that the
    // plan can be parsed at any moment.
    const stage = (name: string) =>
      read<TextRequestRecord>(`/v1/text/requests/plan-0001-${name}`).catch(() => ({ status: 'not_found' }))
    return parseDirectorResult('plan-0001', await stage('visual'), await stage('script'))
  }
  // Checked before time passes, so the first stage must still be pending.
  expect(await plan()).toMatchObject({ stage: 'visual', status: 'pending' })
  local.pass(10_000)
  const { status, facts, script } = await plan()
  expect([status, facts?.images.map(({ asset_id }) => asset_id)]).toEqual(['succeeded', [product.id]])
  // Three shots, each silent and each showing the one product photo.
  expect(script?.shots.map(({ voice, asset_ids }: DirectorShot) => [voice, ...asset_ids])).toEqual(
    Array(3).fill(['silent', product.id]),
  )

  const { catalog_version } = await call<{ catalog_version: number }>('POST', '/v1/creation/quote', order)
  const quoted = { ...order, expected_catalog_version: catalog_version }
  await finished(quoted, '/v1/creation/jobs')
  // The same body under a new key is a second job, not a repetition. The project then has two
  // outputs, the later first, and no source.
  const { job } = await finished(quoted, '/v1/creation/jobs')
  const { outputs, source } = await read<CreationProject>(`/v1/creation/projects/${projectId}`)
  expect([source, outputs.length, outputs[0]?.role, outputs[0]?.job_id]).toEqual([null, 2, 'source', job.id])
})

test('a title has topics and is found again under its key', async () => {
  const body = { kind: 'title', text: '今天的面包刚刚出炉，欢迎来尝。', context: '', use_my_context: false }
  const title = await call<{ id: string; text: string }>('POST', '/v1/text/generate', body, 'title-0001')
  // The title is the text up to its first comma, followed by a space and the topics.
  expect(isTitleResult(title) && title.text).toMatch(/^今天的面包刚刚出炉 #/)
  // The key alone leads back to the result, even if the answer to the POST never arrived.
  expect(await read('/v1/text/requests/title-0001')).toMatchObject({ id: title.id, status: 'succeeded', result: title })
})
