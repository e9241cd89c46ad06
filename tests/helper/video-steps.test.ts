/*
 * The tests build flows from steps and run them through `execute`, which `beforeEach` binds to a
 * new account, home folder and service. `finish` carries a flow to its result, checks the outputs
 * against the step table and returns them by step id, so that a later flow can build on them. It
 * also collects the step types in `finished`, which all tests share. The last test compares that
 * set with the table and so needs the others to have run before it.
 */
import { readFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { pause } from '#common/waiting.ts'
import { sections } from '#common/workflow-steps/sections.ts'
import { rowOf, type StepType, stepTypes } from '#common/workflow-steps/table.ts'
import { createVideoWorkflowService } from '#main/helper/workflows/index.ts'
import { libraryCopies, workPage } from '#platform/cloud/catalog/library/copies.ts'
import { cloudForEachTest } from '#platform/cloud/fixture.ts'
import { cloudAccount } from '../support/cloud-account.ts'

/** All steps of the video flows and sections of their catalogue, against the local cloud, through the program's client. */

type Step = { id: string; type: StepType; input: object; state?: string; output?: Record<string, unknown> }
type View = { flow_id: string; state: string; next_action: string; steps: Step[]; questions?: unknown; error?: unknown }

const skill = join(import.meta.dirname, '../../main/helper/host/plugins/multimodal/skills/morvia-video-creation')
const local = cloudForEachTest()
let execute: (args: object) => Promise<View>
let token: string

beforeEach(async () => {
  const account = cloudAccount(() => local.cloud)
  const { client, user, snapshot } = account
  token = account.token()
  // Text requests block until the text is written, so the cloud's clock must run meanwhile.
  const time = setInterval(() => local.pass(300), 20)
  onTestFinished(() => clearInterval(time))
  const home = await mkdtemp(join(tmpdir(), 'flows-'))
  onTestFinished(() => rm(home, { recursive: true, force: true }))
  const saved = { path: '/saved', alreadySaved: false }
  const service = createVideoWorkflowService({
    snapshot,
    request: client.request,
    downloads: { save: async () => saved },
  })
  const context = { owner: user.id, home, workspace: home, sessionId: 'talk', signal: new AbortController().signal }
  execute = args => service.execute(args, context) as Promise<View>
})

/**
 * `token` is read at each call, so an upload belongs to the account of the running test.
 */
const upload = (kind: string, sample: string) => local.upload(token, kind, sample)

/** Runs a flow by the `next_action` of each answer, as the agent does. */
async function finish(...steps: Step[]): Promise<Record<string, Record<string, unknown>>> {
  let view = await execute({ action: 'prepare', steps })
  expect(view).toMatchObject({ state: 'prepared' })
  // A timeout against hanging.
  const latest = Date.now() + 200_000
  // The first turn sends `run` whatever the answer to `prepare` proposes; from then on each answer
  // names the next action, until that is `result`.
  for (let turn = 0; view.next_action !== 'result'; turn++) {
    view = await execute({ action: turn ? view.next_action : 'run', flow_id: view.flow_id })
    expect(view).not.toHaveProperty('error')
    // A step that can't succeed any more ends the test at once instead of at the timeout, and the
    // comparison with an empty list prints the steps concerned.
    expect(view.steps.filter(({ state }) => state === 'failed' || state === 'rejected' || state === 'unknown')).toEqual(
      [],
    )
    // Looked at only between two answers, so a single call that never returns isn't caught here
    // but by the test's own timeout.
    if (Date.now() > latest)
      throw new Error(`No end: ${JSON.stringify(view.steps.map(({ id, state }) => [id, state]))}`)
    await pause(100)
  }
  for (const { type, output = {} } of view.steps) {
    // Reached only after the loop, so a type counts as covered once its whole flow has come to its
    // result.
    finished.add(type)
    const { outputs, resultKind } = rowOf(type)
    // Works in one direction: a step may leave out an output that the table lists, but may not
    // return one that the table doesn't know.
    expect(outputs).toEqual(expect.arrayContaining(Object.keys(output)))
    // Of several videos none is the result until the user has chosen.
    const isChoice = Array.isArray(output.candidates) && output.candidates.length > 1
    // With three candidates the artifact may be missing, with one it may not. Types without a
    // `resultKind` need none.
    if (resultKind && !isChoice) expect(output, type).toHaveProperty('artifact')
  }
  return Object.fromEntries(view.steps.map(({ id, output = {} }) => [id, output]))
}
/**
 * May stand below `finish`, which first runs inside a test, when the whole module has been
 * evaluated.
 */
const finished = new Set<StepType>()
const step = (id: string, type: StepType, input: object): Step => ({ id, type, input })

test('copies are found, extracted, written, kept and varied', async () => {
  // `expect.fail()` throws, so an empty catalogue stops the test here with a clear failure.
  const { summary } = libraryCopies[0] ?? expect.fail()
  const source = { source_id: summary.id, source_version: summary.version }
  const made = await finish(
    step('library', 'library_source', source),
    step('search', 'discovery_search', { keyword: ' 面包 ' }),
    step('more', 'discovery_search', { keyword: '面包', after_id: '@search.search' }),
    step('extract', 'extract', { url: workPage('7312345678901234567') }),
    step('rewrite', 'source_copy', {
      source_kind: 'extraction',
      source_id: '@extract.source',
      source_version: '@extract.version',
      action: 'rewrite',
    }),
    step('persona', 'persona_save', { description: '开了十二年的社区面包店，主顾是附近的上班族。' }),
    step('structured', 'source_copy', {
      source_kind: 'library',
      source_id: '@library.source',
      source_version: '@library.version',
      action: 'structured',
      structure_type: 'recommendation',
      persona_id: '@persona.persona',
    }),
    step('save', 'copy_save', { text: '@structured.text', title: '推荐' }),
    step('variant', 'copy_fission', { record_id: '@save.record', variant: 2 }),
    step('text', 'text', { text: '@variant.text', kind: 'rewrite' }),
  )
  expect(made.search?.items).toHaveLength(12)
  expect(made.text?.text).toEqual(expect.any(String))
})

test('a talking video from the voice to the cover', async () => {
  // Voice and person meet in `avatar`, whose artifact then feeds the timeline, the effects, the
  // subtitles and the cover alike.
  const [voice, person] = [await upload('voice', 'voice.wav'), await upload('avatar', 'talk.mp4')]
  const made = await finish(
    step('voice', 'voice', { reference_id: voice, text: '今天的可颂刚刚出炉。' }),
    step('avatar', 'avatar', { reference_id: person, audio_id: '@voice.artifact' }),
    step('timeline', 'timeline', { reference_id: '@avatar.artifact' }),
    step('effects', 'effects', { reference_id: '@avatar.artifact', big_text: true, style: 'vox', grade: 27 }),
    step('subtitles', 'subtitles', { reference_id: '@avatar.artifact' }),
    step('cover', 'cover', { reference_id: '@avatar.artifact', text: '可颂出炉', template: 17 }),
  )
  expect(made.timeline?.timeline).toMatchObject({ segments: expect.any(Array) })
})

test('orders whose answers are lost are found again, and made once', async () => {
  const lost = ['/v1/jobs', '/v1/text/generate', '/v1/voice/candidates']
  // The answer is lost after the cloud has handled the order, so the job exists although the
  // program has no receipt for it.
  for (const path of lost) local.order({ do: 'lose', when: 'after', method: 'POST', path })
  const voice = { reference_id: await upload('voice', 'voice.wav'), text: '今天的可颂刚刚出炉。' }
  const orders = [
    step('voice', 'voice', voice),
    step('text', 'text', { text: '写一段' }),
    step('new', 'voice_create', { prompt: '温柔清晰的年轻女声', name: '小满' }),
  ]
  for (const order of orders) {
    const { flow_id } = await execute({ action: 'prepare', steps: [order] })
    expect(await execute({ action: 'run', flow_id })).toMatchObject({ state: 'awaiting_receipt' })
    // Sends `run` again at each poll. That has to find the existing order, since a repeat that
    // ordered anew would raise the counts below.
    const end = async () => (await execute({ action: 'run', flow_id })).state
    await expect.poll(end).toBe('succeeded')
  }
  // Compares the whole object, so a second job fails the test and so does a job of another kind.
  expect(local.cloud.counts.jobsByKind).toEqual({ voice: 1, copy: 1, voice_candidate: 1 })
})

test('videos, photos, styles and voices are made', async () => {
  // The same recording is uploaded under two kinds: as `voice_source` for the clip, and as `voice`
  // for the sound of the talking photo.
  const [photo, recording] = [await upload('photo', 'photo.jpg'), await upload('voice_source', 'voice.wav')]
  const audio = await upload('voice', 'voice.wav')
  // Holds several short chains: `talking` needs `photo`, `keep-clip` needs the job of `clip`, and
  // `keep-new` the operation of `new`. The video and the style stand alone.
  await finish(
    step('video', 'video', { mode: 'store_visit', materials: [{ asset_id: photo, role: 'background' }] }),
    step('photo', 'image_edit', { reference_id: photo, text: '换成白色厨师服' }),
    step('talking', 'avatar', { reference_id: '@photo.artifact', audio_id: audio }),
    step('style', 'custom_style', { display_name: '奶油风', description: '浅色背景和圆润的字' }),
    step('clip', 'voice_reference', { source_id: recording, start: 0, end: 5 }),
    step('keep-clip', 'voice_reference_save', { reference_job_id: '@clip.job', name: '店主', transcript: '欢迎光临' }),
    step('new', 'voice_create', { prompt: '温柔清晰的年轻女声', name: '小满' }),
    step('keep-new', 'voice_save', { operation_id: '@new.operation', name: '小满', transcript: '欢迎光临' }),
  )
})

test('own footage is looked at, cut, changed and cut again', async () => {
  const [talk, shop] = [await upload('live_video', 'talk.mp4'), await upload('live_video', 'shop.mp4')]
  // `script` takes the job id of `look`, so the footage must have been analysed before a script is
  // written for it.
  const { remix = {} } = await finish(
    step('look', 'analyze', { material_ids: [shop] }),
    step('words', 'transcribe', { source_id: talk }),
    step('script', 'remix_script', { material_ids: [shop], analysis_job_id: '@look.job', brief: '介绍新品' }),
    step('remix', 'remix', { mode: 'audio', source_id: talk, material_ids: [shop] }),
  )
  const [candidate] = remix.candidates as { id: string; plan: { shots: object[] } }[]
  // The shots go back in their old order with nothing changed but `locked`; the two ids in
  // `parent` name the cut they belong to.
  const shots = candidate?.plan.shots.map(shot => ({ ...shot, locked: true }))
  const parent = { parent_job_id: remix.job, candidate_id: candidate?.id }
  await finish(step('adjust', 'remix_adjust', { ...parent, shots }))

  // One candidate is to fail while the flow as a whole still reaches its result, as `finish`
  // demands. The retry then needs the id of just that candidate.
  local.order({ do: 'fail-job', kind: 'remix_2' })
  const { three = {} } = await finish(step('three', 'remix', { source_id: talk, material_ids: [shop], count: 3 }))
  const failed = (three.candidates as { id: string; status: string }[]).find(({ status }) => status === 'failed')
  await finish(step('again', 'remix_retry', { parent_job_id: three.job, candidate_id: failed?.id }))
})

test('the example flows of the skill run to their end with real materials', async () => {
  const page = readFileSync(join(skill, 'references/workflows.md'), 'utf8')
  const examples = [...page.matchAll(/```json\n([\s\S]*?)```/g)].map(([, json]) => String(json))
  // Without this count, a page whose blocks no longer match the pattern would leave the loop below
  // empty and the test green.
  expect(examples).toHaveLength(3)
  const real: [example: string, real: string][] = [
    ['1', await upload('voice', 'voice.wav')],
    ['2', await upload('avatar', 'talk.mp4')],
    ['3', await upload('live_video', 'shop.mp4')],
    ['4', await upload('live_video', 'talk.mp4')],
  ]
  for (const example of examples) {
    // The examples name materials by one digit repeated 32 times: 32 ones become the id of the
    // voice, 32 twos that of the avatar.
    const filled = real.reduce((text, [digit, id]) => text.replaceAll(digit.repeat(32), id), example)
    // The pattern has no `g` flag, so only the first address of an example is replaced, up to its
    // closing quote.
    const { action, steps } = JSON.parse(filled.replace(/https:[^"]+/, workPage('7312345678901234567')))
    expect(action).toBe('prepare')
    await finish(...steps)
  }
})

test('every section of the catalogue answers', async () => {
  for (const section of sections) {
    // The sections come from the program's own list, so a new one is asked for here without a
    // change to the test.
    const answer = await execute({ action: 'catalog', section })
    expect(answer, section).not.toHaveProperty('error')
  }
})

// Both sides are sorted, so only missing or extra types matter. Run alone, this test fails,
// because `finished` is still empty then.
test('no step was left out', () => expect([...finished].sort()).toEqual([...stepTypes].sort()))
