/*
 * Checks the requests of all five job kinds from both ends. Bodies are built from a complete
 * fixture state with a small patch, passed through JSON as for storage and sending, and then held
 * against the guard for stored requests and the allow-list for outgoing ones. A second table runs
 * the same builders on states that must fail with a given sentence, and a third feeds edited
 * bodies straight to the guard. The last test follows a packaging template with its own package up
 * to the recognition of a pending order.
 */
import { expect, test } from 'vitest'
import { validateRequest } from '#common/cloud/allow-list/index.ts'
import { type GenerationKind, generationKinds } from '#common/creation/jobs.ts'
import type { SpeechCapabilities, SpeechItem } from '#common/creation/speech.ts'
import type { PackagingTemplate } from '#common/creation/templates.ts'
import type { CoverSchema } from '../templates/cover-catalog.ts'
import { buildStandardPackagingApply } from '../templates/standard-requests.ts'
import { artifact, artifactId, fullState, idOf, photoId } from '../workflow/fixture.ts'
import type { WorkflowState } from '../workflow/state.ts'
import {
  avatarJobBody,
  coverJobBody,
  effectsJobBody,
  matchesPendingPackaging,
  outfitJobBody,
  voiceJobBody,
  voicePreviewBody,
} from './bodies.ts'
import { isGenerationRequest } from './checks.ts'

const hash = '5'.repeat(64)
const recipe = 'purchased-cover-67-s02-v1'
const schema: CoverSchema = {
  id: recipe,
  name: '金字侧排',
  kind: 'static',
  source_mode: 'original-pixels',
  definition_sha256: hash,
  text_slots: [{ key: 'headline', label: '主标题', max_length: 10, multiline: false }],
  requires_foreground: false,
}
/**
 * The empty coverContent is deliberate: in automatic mode the request carries a brief instead of
 * slot texts.
 */
const automatic = { coverRecipe: recipe, coverInputSchema: schema, coverContent: {}, coverAutomatic: true } as const
const packaged = {
  packagingTemplate: 'morvia-news-1',
  packagingInputSchema: { schema_version: 1, fields: [] },
} as const
/**
 * The state holds the volume in percent while requests carry a fraction, so 35 is expected as
 * 0.35.
 */
const music = { bgm: true, bgmId: idOf('9'), bgmVolume: 35 }
/**
 * Style and manual picture-in-picture exclude each other, so a row that wants pip has to switch
 * the style off too.
 */
const plain = { styleEnabled: false, pip: false }
const item = (id: string): SpeechItem => ({
  id,
  label: id,
  language: id,
  locale: null,
  dialect: null,
  provider: null,
  status: 'enabled',
  available: true,
})
/**
 * Only these two profiles are on offer, which is why 'yue-CN' is accepted below while 'ja' and
 * 'en' are refused as unavailable.
 */
const response: SpeechCapabilities = { default_profile: 'zh-CN', items: ['zh-CN', 'yue-CN'].map(item) }
const speech = { ownerId: 'u', phase: 'ready', response } as const

/**
 * Gives the builders one common signature, so that a table row needs only a kind and a patch. The
 * 4 passed for the avatar comes back as expected_catalog_version.
 */
const builders: Record<GenerationKind, (state: WorkflowState) => object> = {
  voice: state => voiceJobBody(state, speech),
  avatar: state => avatarJobBody(state, 4),
  outfit: outfitJobBody,
  effects: state => effectsJobBody(state),
  cover: coverJobBody,
}
/**
 * Replaces only the effects builder, which then orders a remix of the finished video instead of a
 * new film from the source.
 */
const remix = { ...builders, effects: (state: WorkflowState) => effectsJobBody(state, true) }

/** As a request is stored and sent. */
const sent = (body: object) => JSON.parse(JSON.stringify(body))

// The expected objects list only the fields that matter to a row. The first outfit row sits on the
// limit: 120 characters between two spaces pass because the text is trimmed before it is counted.
// The two rows with customStyleId show that the custom style is sent whether or not effectStyle
// names a built-in one.
test.each<[kind: GenerationKind, patch: Partial<WorkflowState>, expected: object]>([
  ['voice', {}, { reference_id: idOf('c0'), voice_design: { purpose: 'final', delivery: { pace: 'normal' } } }],
  ['voice', { speechProfile: 'yue-CN', voiceDesign: undefined }, { speech_profile: 'yue-CN' }],
  ['avatar', {}, { reference_id: artifactId('outfit'), audio_id: artifactId('audio'), expected_catalog_version: 4 }],
  ['avatar', { avatarMode: 'video' }, { reference_id: photoId, trim_pauses: true }],
  [
    'outfit',
    { photoEditDrafts: { outfit: { mode: 'text', text: ` ${'衣'.repeat(120)} ` } } },
    { reference_id: artifactId('outfit'), text: '衣'.repeat(120), edit_target: 'outfit' },
  ],
  [
    'outfit',
    { photoEditTarget: 'background', photoEditDrafts: { background: { mode: 'upload', text: '', materialId: 'm' } } },
    { edit_target: 'background', material_id: 'm' },
  ],
  [
    'effects',
    { effectStyle: '积木风格', pip: false, ...music },
    {
      style: 'blocks',
      grade: 11,
      bgm_volume: 0.35,
      emphasis_planning_policy: 'morvia-caption-candidates-20261004-r15',
    },
  ],
  ['effects', { effectStyle: '我的', customStyleId: idOf('8') }, { custom_style_id: idOf('8') }],
  ['effects', { effectStyle: '积木风格', customStyleId: idOf('8') }, { custom_style_id: idOf('8') }],
  [
    'effects',
    {
      ...plain,
      pip: true,
      sourceMuted: true,
      pipConfig: {
        sourceId: artifactId('avatar'),
        timelineId: 't',
        expiresAt: 9e9,
        segments: [],
        bindings: [{ asset_id: 'local-1', name: '新品', segments: [0, 2] }],
      },
    },
    { mute_source: true, pip: { timeline_id: 't', bindings: [{ asset_id: 'local-1', segments: [0, 2] }] } },
  ],
  ['effects', { ...packaged, packagingContentSha256: hash }, { big_text: false, expected_sha256: hash }],
  [
    'cover',
    automatic,
    { text: '厨房', cover_automatic: true, cover_candidate_count: 4, cover_source: { crop_zoom: 1 } },
  ],
  ['cover', { ...automatic, coverAutomatic: false, coverContent: { headline: '厨房' } }, { cover_recipe: recipe }],
  ['cover', {}, { text: '厨房', template: 10, reference_id: artifactId('avatar') }],
  ['cover', { creationMode: 'heartfelt' }, { reference_id: artifactId('video') }],
])('a %s request is complete and may be sent %#', (kind, patch, expected) => {
  // The JSON round trip drops properties that are undefined, so the guard sees the body as it
  // would be read back from storage.
  const body = sent(builders[kind](fullState(patch)))
  expect(body).toMatchObject({ kind, ...expected })
  expect(isGenerationRequest(body, kind)).toBe(true)
  // Exactly one kind may recognise a body; a guard loose enough to accept another kind's request
  // would lengthen this list.
  expect(generationKinds.filter(other => isGenerationRequest(body, other))).toEqual([kind])
  // One additional key is enough for refusal, for voice orders too. A new request field therefore
  // has to be made known to the guard as well as to the builder.
  expect(isGenerationRequest({ ...body, voice_id: 'x' }, kind)).toBe(false)
  // There is no expect here because the call fails the test by throwing when the request is not
  // allowed.
  validateRequest({ method: 'POST', path: '/v1/jobs', body, idempotencyKey: 'Key-0001' })
})

test('what a request leaves out', () => {
  // The automatic builder fills the slots with a dummy text for its checks, which must not reach
  // the request as cover_content.
  const { cover_candidate_count, cover_content } = sent(
    coverJobBody(fullState({ ...automatic, coverCandidateCount: 1 })),
  )
  expect([cover_candidate_count, cover_content]).toEqual([undefined, undefined])
  expect(sent(effectsJobBody(fullState({ pip: false })))).not.toHaveProperty('emphasis_recipe')
  // An exact comparison, unlike the table above: a remix carries the finished video, the project,
  // the music and its marks, but no grade, style or portrait settings.
  expect(sent(effectsJobBody(fullState({ ...plain, ...music }), true))).toEqual({
    kind: 'effects',
    project_id: idOf('d0'),
    source_revision: 2,
    reference_id: artifactId('video'),
    big_text: false,
    remix: true,
    bgm_id: idOf('9'),
    bgm_volume: 0.35,
  })
  expect(sent(voiceJobBody(fullState(), speech))).not.toHaveProperty('speech_profile')
  // The chosen range of 7 to 9 is widened to 7 to 15 for the preview; the start stays where it
  // was.
  const trial = voicePreviewBody(fullState(), speech, { start: 7, end: 9 })
  expect(trial.voice_design).toMatchObject({ purpose: 'preview', preview_range: { start: 7, end: 15 } })
})

const noVideo = { artifacts: {} }
/**
 * One character more than the longest text that the first table accepts.
 */
const longText = { photoEditDrafts: { outfit: { mode: 'text', text: '衣'.repeat(121) } } } as const
const required = { key: 'name', label: '姓名', required: true, type: 'text', max_length: 9 } as const
/**
 * Differs from the accepted pipConfig in two ways: expiresAt is 1 instead of 9e9, and the binding
 * names neither an asset nor a segment.
 */
const expired = {
  sourceId: artifactId('avatar'),
  timelineId: 't',
  expiresAt: 1,
  segments: [],
  bindings: [{ asset_id: '', name: '', segments: [] }],
}
/**
 * The template in the snapshot marks the film as packaged, so its music cannot be exchanged by a
 * remix.
 */
const packagedVideo = { video: artifact('video', idOf('e'), { packaging_template: 'x' }) }

// Each patch spoils one requirement of an otherwise usable state, often just past the edge, such
// as a volume of 9 where 10 is the least. The optional last element selects the remix builders for
// rows about an existing film.
test.each<[sentence: string, kind: GenerationKind, patch: Partial<WorkflowState>, more?: typeof builders]>([
  ['已保存的方言或语种无法识别，请重新选择。', 'voice', { speechProfile: 'invalid-profile' }],
  ['所选语种不可用，请重新选择。', 'voice', { speechProfile: 'ja' }],
  ['所选语种不可用，请重新选择。', 'voice', { speechProfile: 'en' }],
  ['请先选择人物照片', 'outfit', { avatarMode: 'video' }],
  ['请用1至120字描述替换内容', 'outfit', longText],
  ['请选择或上传一份素材', 'outfit', {}],
  ['请先确认当前项目的视频原片', 'effects', noVideo],
  ['请选择已生成的风格包装', 'effects', { effectStyle: '我的' }],
  ['请选择有效的调色模板', 'effects', { colorGrade: '' }],
  ['风格包装和手动画中画不能同时启用', 'effects', { pip: true }],
  ['请为当前视频分析时间轴并绑定画中画素材', 'effects', { styleEnabled: false, pip: true, pipConfig: expired }],
  ['请先上传或选择背景音乐', 'effects', { bgm: true }],
  ['背景音乐音量须在 10% 至 100% 之间', 'effects', { ...music, bgmVolume: 9 }],
  ['网感包装模板须在自定义模式使用', 'effects', { ...packaged, effectsMode: 'auto' }],
  ['网感包装模板需要原片口播，请先开启原声', 'effects', { ...packaged, sourceMuted: true }],
  [
    '该模板需要补充信息，暂不支持自动包装',
    'effects',
    { ...packaged, packagingInputSchema: { schema_version: 1, fields: [required] } },
  ],
  ['所选网感包装模板暂不可用，请重新选择', 'effects', { ...packaged, packagingInputSchema: undefined }],
  ['请先生成当前模板的成片', 'effects', { videoStale: true }, remix],
  ['套装背景音乐请在原片上重新生成', 'effects', { artifacts: { ...fullState().artifacts, ...packagedVideo } }, remix],
  ['请先生成成片', 'effects', { ...music, artifacts: { avatar: artifact('avatar', idOf('e')) } }, remix],
  ['请先确认当前项目的视频原片', 'cover', noVideo],
  [
    '封面取画面时间应小于原片时长',
    'cover',
    { ...automatic, coverSource: { frame_time_s: 12, crop_focus: { x: 0, y: 0 } } },
  ],
  ['请输入1至5000字的视频文案或主题', 'cover', { ...automatic, coverBrief: '' }],
  ['请重新选择封面模板', 'cover', { ...automatic, coverInputSchema: undefined }],
  ['所选封面尚未接通，请选择已接通的模板', 'cover', { coverStyle: 6 }],
  ['封面标题须为1至120字（不含话题）', 'cover', { title: '#话题' }],
])('%s (%s)', (sentence, kind, patch, from = builders) => {
  // The builder runs inside a function so that expect can catch its error. A string given to
  // toThrow only has to be contained in the message.
  expect(() => from[kind](fullState(patch))).toThrow(sentence)
})

/**
 * A filled-in cover that the guard accepts. The rows below change it slightly, so that a refusal
 * points to the change.
 */
const aCover = sent(
  coverJobBody(fullState({ ...automatic, coverAutomatic: false, coverContent: { headline: '厨房' } })),
)
const effects = { kind: 'effects', reference_id: 'x', big_text: true }
/**
 * Both values lie on their limits: 86,400 seconds still fits, half a second more does not, and a
 * crop focus may be 0 or 1.
 */
const source = { frame_time_s: 86_400, crop_focus: { x: 0, y: 1 } }

// Optional parts are refused when they are present but pointless or misplaced: cover_automatic as
// false, an empty cover_content, a package hash without a template, or portrait settings in a
// remix.
test.each<[fits: boolean, kind: GenerationKind, body: object]>([
  [true, 'cover', { ...aCover, cover_source: source }],
  [false, 'cover', { ...aCover, cover_source: { ...source, frame_time_s: 86_400.5 } }],
  [false, 'cover', { ...aCover, cover_source: { ...source, crop_focus: { x: 0, y: 1, z: 0 } } }],
  [false, 'cover', { ...aCover, cover_automatic: false }],
  [false, 'cover', { ...aCover, cover_content: {} }],
  [false, 'cover', { kind: 'cover', reference_id: 'x', text: 'x', template: 3, cover_automatic: false }],
  [true, 'effects', effects],
  [false, 'effects', { ...effects, style: 'mg', emphasis_recipe: 'wendor-emphasis-20261002-r4' }],
  [false, 'effects', { ...effects, packaging_template: 'morvia-news-1', packaging_inputs: {} }],
  [false, 'effects', { ...effects, remix: true, portrait_config: fullState().portraitConfig }],
  [false, 'effects', { ...effects, expected_sha256: hash }],
  [false, 'effects', { ...effects, pip: { timeline_id: 't', bindings: [{ asset_id: 'x', segments: [-1] }] } }],
])('a stored request that fits: %s %#', (fits, kind, body) => {
  expect(isGenerationRequest(body, kind)).toBe(fits)
})

test('a template with a package of its own takes a request that the main process lets through', () => {
  const template: PackagingTemplate = {
    id: 'morvia-news-1',
    version: 1,
    name: '新闻',
    available: true,
    supported_aspects: ['9:16'],
    summary: '',
    requires_speech: true,
    client_supported: true,
    input_schema: packaged.packagingInputSchema,
    standard: { schema_version: 1, content_sha256: hash, download_path: '' },
  }
  // Carries the same hash as the template's standard package, which the request hands on as
  // expected_sha256.
  const chosen = { ...packaged, packagingContentSha256: hash }
  const body = effectsJobBody(fullState({ ...chosen, ...music }))
  // Turns the ordinary effects body into a method-specific path and body. The allow-list has to
  // accept this form too, since it differs from the one for /v1/jobs.
  const apply = buildStandardPackagingApply(template, body)
  validateRequest({ method: 'POST', ...apply, idempotencyKey: 'Key-0001' })
  expect(apply.body).toMatchObject({ music_enabled: true, bgm_volume: 0.35, expected_sha256: hash })

  // The stored order has inputs that the state lacks and is still recognised. Taking away the
  // music or the template, as the next lines do, breaks the match.
  const stored = sent({ ...body, packaging_inputs: { name: '阿明' } })
  expect(matchesPendingPackaging(fullState({ ...chosen, ...music }), stored)).toBe(true)
  expect(matchesPendingPackaging(fullState(chosen), stored)).toBe(false)
  expect(matchesPendingPackaging(fullState(music), stored)).toBe(false)
})
