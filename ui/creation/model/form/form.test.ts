/*
 * Checks the creation form from its first defaults to the order that is sent, and the director
 * scripts planned for it. Many cases are about numbering: prompts name pictures by position, so
 * adding or removing one has to renumber the references in the form's prompt and in those of its
 * shots. Other cases follow the prompt into each model's notation, or a script from the raw
 * answers through retiming to its check against the form. Forms and models come from the shared
 * fixture, and the pictures `a`, `b` and `c` are used throughout.
 */
import { expect, test } from 'vitest'
import { validateRequest } from '#common/cloud/allow-list/index.ts'
import { directorScriptIssues, parseDirectorResult, resizeShot, retimeShots } from './director.ts'
import { catalog, formWith, modelWith, picture, referenceVideo } from './fixture.ts'
import { commerceBriefDefaults, type DirectorScript } from './form.ts'
import { creationJobBody, hasPendingVideoIntent, referenceVideoIdOf } from './intents.ts'
import { modelsForScene, usedAudio } from './models.ts'
import {
  basePrompt,
  composeProviderPrompt,
  filmedIdea,
  initialCreationForm,
  materialRoleText,
  pictureReferences,
  promptFingerprint,
  rebaseOmniPrompt,
  removeMaterial,
  withMaterials,
} from './prompts.ts'

/**
 * The order matters: `a`, `b` and `c` are pictures 1, 2 and 3 in the prompts, with the person
 * between two products. Removing `b` therefore moves `c` to number 2.
 */
const [a, b, c] = [picture('a', 'product'), picture('b', 'person'), picture('c', 'product')]
const video = referenceVideo()

test('a new form has the settings and the prompt of its mode, and fills the prompt in only once', () => {
  expect(initialCreationForm(modelWith(), 'product_oral', undefined)).toMatchObject({ duration: 15, prompt: '' })
  const omni = initialCreationForm(modelWith(), 'omni', { refs: [a] })
  expect(omni.prompt).toBe(basePrompt(formWith({ refs: [a] })))
  // An empty prompt in a stored form is the user's own doing and must not be filled in again.
  expect(initialCreationForm(modelWith(), 'omni', { ...omni, prompt: '' }).prompt).toBe('')
  // The scene narrows what the model itself offers: 1080P and 5 seconds are gone, and `happyhorse`
  // drops out although the catalog allows it here.
  expect(modelsForScene(catalog, 'product_oral')).toMatchObject([
    { id: 'seedance', capabilities: { resolutions: ['480P', '720P'], durations: [10, 15] } },
  ])
  expect(modelsForScene(catalog, 'creative')).toHaveLength(2)
  expect(modelsForScene(catalog, 'live')).toEqual([])
})

test("an earlier draft's only sound is its paid voice-over, unless it has a name", () => {
  // Loads a stored draft and returns the id of the sound it would use. The same two sounds are
  // tried in both voice modes: the unnamed one counts in `template` mode and the named one in
  // `upload` mode.
  const ordered = (voiceMode: string, audioAsset: object) => {
    const stored = { voiceId: 'v', speechText: '茶', voiceMode, audioAsset }
    return usedAudio(initialCreationForm(modelWith(), 'motion', stored))?.id
  }
  const sounds = [{ id: 'made' }, { id: 'own', name: '录音.wav' }]
  expect(sounds.map(sound => ordered('template', sound))).toEqual(['made', undefined])
  expect(sounds.map(sound => ordered('upload', sound))).toEqual([undefined, 'own'])
})

test('a video is about the idea that it was ordered with, not about the next one', () => {
  const made = formWith({ intent: '拍可颂', prompt: '热气升起的可颂' })
  // The fingerprint is taken while intent and prompt still belong together. Once the intent
  // changes to coffee it no longer matches, and the prompt itself has to describe the existing
  // video.
  const form = { ...made, promptFrom: promptFingerprint(made) }
  expect(filmedIdea(form, form.prompt)).toBe('拍可颂')
  expect(filmedIdea({ ...form, intent: '拍咖啡' }, form.prompt)).toBe(form.prompt)
  expect(filmedIdea(form, '更早的提示词')).toBe('更早的提示词')
  // Without a known prompt the current intent is the answer.
  expect(filmedIdea(form, undefined)).toBe('拍可颂')
})

test('what pictures are for is said once for each use', () => {
  expect(materialRoleText([a, b, c]).split('\n')).toEqual([
    '将产品替换为@图片1、@图片3中的产品，保持产品外观与细节一致。',
    '将出镜人物替换为@图片2中的人物，保持人物外观一致。',
  ])
})

test("an untouched prompt follows the pictures; one that was added to keeps the user's text", () => {
  const prompt = basePrompt(formWith({ refs: [a, b, c] }))
  const form = formWith({ refs: [a, b, c], prompt })
  // The prompt equals the generated one exactly, so it is generated anew for the remaining
  // pictures instead of being edited.
  expect(rebaseOmniPrompt(form, [a, c])).toBe(basePrompt(formWith({ refs: [a, c] })))

  // The user's own text mixes references with and without `@`. After `b` is removed, 3 becomes 2,
  // 2 becomes the removal mark and 1 stays.
  const own = '\n图片3放在桌上，@图片2微笑，图片1在旁边'
  const added = { ...form, prompt: form.prompt + own }
  const kept = '\n图片2放在桌上，[已移除素材]微笑，图片1在旁边\n'
  // The generated lines about the pictures move behind the user's text, and the text itself is
  // kept with its line breaks.
  expect(rebaseOmniPrompt(added, [a, c])).toBe(`${basePrompt(formWith())}\n${kept}${materialRoleText([a, c])}`)
})

test('references follow the pictures even where the user has rewritten the lines about them', () => {
  const form = formWith({ refs: [a, b, c], prompt: '把@图片1换成茶杯，<<<image_3>>>放在后面' })
  // No generated line is left to replace, so nothing is added and just the numbers change.
  expect(rebaseOmniPrompt(form, [b, c])).toBe('把[已移除素材]换成茶杯，<<<image_2>>>放在后面')
})

test('a person of the platform keeps the number after the last picture, whatever is added or removed', () => {
  const shots = [{ id: '1', prompt: '<<<image_3>>>笑', duration: 5 }]
  // With two pictures, number 3 is the platform's person. The prompt and the shot name it in
  // different notations, and both have to follow.
  const form = formWith({ refs: [a, b], shots, prompt: '@图片3拿着图片2' })
  const changed = (refs: (typeof a)[], hasPerson: boolean) => {
    const { prompt, shots } = withMaterials(form, refs, hasPerson)
    return [prompt, rebaseOmniPrompt(form, refs, hasPerson).split('\n')[0], shots[0]?.prompt]
  }
  // A third picture takes number 3, which pushes the person to 4; `图片2` still means `b`.
  expect(changed([a, b, c], true)).toEqual(['@图片4拿着图片2', '@图片4拿着图片2', '<<<image_4>>>笑'])
  // With `b` alone, `b` becomes number 1 and the person number 2.
  expect(changed([b], true)).toEqual(['@图片2拿着图片1', '@图片2拿着图片1', '<<<image_2>>>笑'])
  // Without one, the user has named the third picture in advance.
  expect(changed([a, b, c], false)).toEqual(['@图片3拿着图片2', '@图片3拿着图片2', '<<<image_3>>>笑'])
})

test('without a picture the prompts name the others by their new places', () => {
  const shots = [{ id: '1', prompt: '@image_3', duration: 5 }]
  // The references use different spellings, and each keeps its own after renumbering. The first
  // picture comes before the removed one, so its number stays.
  const form = formWith({ refs: [a, b, c], shots, prompt: '图 1、图片2和<<<image_3>>>' })
  expect(removeMaterial(form, 'b')).toEqual({
    refs: [a, c],
    prompt: '图 1、[已移除素材]和<<<image_2>>>',
    shots: [{ ...shots[0], prompt: '@image_2' }],
  })
  // An unknown id gives undefined rather than an unchanged form.
  expect(removeMaterial(form, 'x')).toBeUndefined()
})

test('the limits count the prompt as the model reads it', () => {
  const form = formWith({ refs: [b], prompt: '图片1像@视频1', video })
  const guided = { roleGuidance: { person: '人物外观' }, motionPrompt: '动作自然' }
  // The same form is composed for two adapters, which differ just in how they write references.
  // The guidance about the person goes in front and the motion prompt at the end.
  const compose = (adapter: string) =>
    composeProviderPrompt('motion', form, modelWith({ ...guided, adapter }).capabilities)
  expect(compose('kling_omni')).toBe('<<<image_1>>>用于人物外观。\n<<<image_1>>>像<<<video_1>>>\n动作自然')
  expect(compose('seedance')).toBe('@图像1用于人物外观。\n@图像1像@视频1\n动作自然')
})

test('how long pictures are shown names none of them', () => {
  // A number followed by seconds may be a duration or a reference. The ranges and per-picture
  // times in `durations` have to stay as written, while `图片3秒变卡通` names picture 3 although `秒`
  // follows the number.
  const durations = '每张图片3秒，图 12.5 秒、图片2-3秒或图片3到5秒；'
  const form = formWith({ prompt: `${durations}图片1张开嘴，图2元素，图片3秒变卡通，@图片4秒杀价` })
  const compose = (adapter: string) => composeProviderPrompt('omni', form, modelWith({ adapter }).capabilities)
  expect(compose('seedance')).toBe(`${durations}@图像1张开嘴，@图像2元素，@图像3秒变卡通，@图像4秒杀价`)
  expect(compose('kling_omni')).toBe(
    `${durations}<<<image_1>>>张开嘴，<<<image_2>>>元素，<<<image_3>>>秒变卡通，<<<image_4>>>秒杀价`,
  )
  expect(pictureReferences(form.prompt)).toEqual([1, 2, 3, 4])
})

test('an order names what the mode needs and may be sent', () => {
  const project = { id: 'd'.repeat(32), source_revision: 1, mode: 'omni' } as const
  const kling = modelWith({ adapter: 'kling_omni' })
  // The seed is typed as text but sent as a number, and the video joins the materials under its
  // own role. This order has the ratio `auto` and no duration at all.
  const order = creationJobBody(project, formWith({ refs: [a], video, seed: '7' }), kling)
  expect(order).toMatchObject({
    params: { ratio: 'auto', seed: 7 },
    materials: [
      { asset_id: 'a', role: 'product' },
      { asset_id: 'video', role: 'reference_video' },
    ],
    shots: [],
  })
  expect(order.params).not.toHaveProperty('duration')
  validateRequest({ method: 'POST', path: '/v1/creation/jobs', body: order, idempotencyKey: 'Key-0001' })

  // The form still holds a preset and a platform portrait that play no part with a custom avatar.
  // The order has to empty the preset, omit the portrait and send the product picture alone.
  const commerce = { ...commerceBriefDefaults(), avatarMode: 'custom', presetId: 'p' } as const
  const form = formWith({ refs: [a, b], commerce, platformPortraitId: 'platform_1' })
  const shop = creationJobBody({ ...project, mode: 'product_oral' }, form, modelWith())
  expect(shop).toMatchObject({ prompt: '商品视频生成', commerce: { presetId: '' }, materials: [{ asset_id: 'a' }] })
  expect(shop).not.toHaveProperty('platform_portrait_id')
})

/**
 * Silent and without dialogue, so a shot raises no speech issue unless a test changes it.
 */
const shot = (start: number, end: number) =>
  ({ start, end, visual: '', dialogue: '', voice: 'silent', asset_ids: ['a'] }) as const
const scriptOf = (...shots: DirectorScript['shots']): DirectorScript => ({
  theme: '茶',
  perspective: '店主',
  music: '轻快',
  questions: [],
  shots,
})
/**
 * Wraps a value the way `replyOf` unpacks it: JSON text with a `raw` string, which holds the
 * actual answer inside a Markdown code fence.
 */
const reply = (value: unknown) => ({
  status: 'succeeded',
  result: { text: JSON.stringify({ raw: `\`\`\`json\n${JSON.stringify(value)}\n\`\`\`` }) },
})

test("a plan is read out of the two answers, and what can't be read is told", () => {
  const missing = { status: 'not_found' }
  // A bare list is accepted as well as an object with `images`. The number 7 is dropped from the
  // observations, and the second entry is dropped whole because it has no `asset_id`.
  const facts = reply([{ asset_id: 'a', scene: '桌面', observations: ['茶', 7] }, { scene: '?' }])
  const images = [{ asset_id: 'a', scene: '桌面', observations: ['茶'], readable_text: [], unknowns: [] }]
  // The pictures were analysed but the script request is unknown, so the state is `interrupted`
  // and not a success.
  expect(parseDirectorResult('k', facts, missing)).toEqual({
    requestKey: 'k',
    stage: 'visual',
    status: 'interrupted',
    facts: { images },
  })
  const script = scriptOf(shot(0, 5))
  expect(parseDirectorResult('k', facts, reply(script))).toMatchObject({ stage: 'script', status: 'succeeded', script })
  // One missing field makes the whole script unreadable, but the facts from the first stage are
  // still returned.
  const { questions: _, ...incomplete } = script
  expect(parseDirectorResult('k', facts, reply(incomplete))).toMatchObject({
    status: 'failed',
    facts: { images },
    message: '导演策划回执格式不完整，原始结果已保留，请主动重新策划',
  })
  expect(parseDirectorResult('k', { status: 'pending' }, missing)).toMatchObject({ stage: 'visual', status: 'pending' })
})

test('shots are stretched to the length of the video and keep their shares', () => {
  const lengths = (script: DirectorScript) => script.shots.map(({ start, end }) => [start, end])
  // The lengths 1, 1 and 2 share 997 hundredths after each shot has got one. Rounding down gives
  // 250, 250 and 499, and the hundredth left over goes to the largest fraction, the third shot.
  expect(lengths(retimeShots(scriptOf(shot(0, 1), shot(1, 2), shot(2, 4)), 10))).toEqual([
    [0, 2.5],
    [2.5, 5],
    [5, 10],
  ])
  // Without any length the time is split evenly: 333 hundredths each leaves one over, and with
  // equal fractions the first shot gets it.
  const thirds = retimeShots(scriptOf(shot(0, 0), shot(0, 0), shot(0, 0)), 10)
  expect(lengths(thirds)).toEqual([
    [0, 3.34],
    [3.34, 6.67],
    [6.67, 10],
  ])
  // The gap of 0.005 seconds is within the tolerance, so the script already fits 10 seconds.
  // Totals of 0 and NaN can't be filled, and in all three cases the very same object comes back.
  const fitting = scriptOf(shot(0, 4.995), shot(5, 10))
  for (const total of [10, 0, Number.NaN]) expect(retimeShots(fitting, total)).toBe(fitting)
  // The second shot grows from 2 to 3 seconds, so the third moves by 1 and keeps its length.
  expect(lengths(resizeShot(scriptOf(shot(0, 2), shot(2, 4), shot(4, 6)), 1, 3))).toEqual([
    [0, 2],
    [2, 5],
    [5, 7],
  ])
})

test('a script may only show what is there, and a showcase says nothing', () => {
  // A voice that isn't silent is enough for the first issue, even with empty dialogue. Picture `b`
  // is in the form, but as a person, and the showcase counts products alone.
  const script = scriptOf({ ...shot(0, 5), voice: 'voiceover' }, { ...shot(5, 9), asset_ids: ['b'] })
  expect(directorScriptIssues(script, 'product_showcase', formWith({ refs: [a, b] }))).toEqual([
    '商品展示不安排口播，请切换商品口播类型',
    '镜头 2 引用的图片已不在当前素材中',
  ])
  expect(directorScriptIssues(scriptOf(), 'store_visit', formWith())).toEqual(['导演稿暂无镜头内容'])
})

test('a project waits for its video until the video is there', () => {
  const asset = { id: 'x', kind: 'video', name: '', created_at: 1 }
  const outputs = [{ role: 'source', source_revision: 1, job_id: 'j', asset }]
  const waits = (videoIntent: unknown) => hasPendingVideoIntent({ draft: { videoIntent }, outputs })
  // The wait ends when an output carries the intended job or the intent is marked terminal. An
  // empty intent still waits, while null means that none was made.
  expect([{}, { jobId: 'other' }, { jobId: 'j' }, { terminal: true }, null].map(waits)).toEqual([
    ...[true, true, false, false, false],
  ])
  const materials = [{ role: 'person', asset_id: 'p' }]
  // A list of materials decides by itself: without a reference video in it, the fallback id is
  // ignored. The fallback counts when there is no list at all.
  expect(referenceVideoIdOf({ materials }, 'other')).toBeUndefined()
  expect(referenceVideoIdOf({}, 'other')).toBe('other')
})
