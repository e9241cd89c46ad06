/*
 * Pins the messages of validateCreation, both wording and order, by comparing whole lists instead
 * of looking for single sentences. Each row of the table lays a few changes over the fixture's
 * form and model, so it shows only what its rule depends on. The runner stamps each form with the
 * fingerprint of its own content before validating; without that step the creative rows would also
 * get the message about changed wishes. The last test leaves the stamp out to reach that message,
 * and covers calls before the prompt is written and without a usable model.
 */
import { expect, test } from 'vitest'
import type { CreationModel, ModelCapabilities } from '#common/creation/models.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import { formWith, modelWith, picture, referenceVideo } from './fixture.ts'
import { type CommerceBrief, type CreationForm, commerceBriefDefaults } from './form.ts'
import { promptFingerprint } from './prompts.ts'
import { validateCreation } from './validation.ts'

/**
 * The expected messages come first, then what is laid over the fixture. An omitted `planning`
 * arrives as undefined, which lets the parameter's default of false apply.
 */
type Case = [
  problems: string[],
  mode: CreationMode,
  form: Partial<CreationForm>,
  capabilities?: Partial<ModelCapabilities>,
  planning?: boolean,
]
/**
 * An id that counts as not uploaded yet. With it the facts in `unknown` raise nothing, while under
 * the fixture's own id the same facts raise five messages.
 */
const local = 'local-0123456789abcdef0123456789abcdef'
const creative = { intent: '拍一杯茶' }
const motion = { refs: [picture('a', 'person')], video: referenceVideo() }
const brief = (more: Partial<CommerceBrief>) => ({ ...commerceBriefDefaults(), ...more })
const product = { refs: [picture('a', 'product')] }
const kling = { adapter: 'kling_omni', family: 'kling' }
/**
 * The prompt doubles as the id, so shots in one row need different prompts to stay distinct.
 */
const shot = (prompt: string, duration: number) => ({ id: prompt, prompt, duration })
/**
 * Limits that a missing size breaks: 0 is below 720 for either side, and 0 × 0 pixels is below
 * 400,000.
 */
const fixed = { videoMinDimension: 720, videoMaxDimension: 2160, videoMinPixels: 400_000 }
/**
 * Only the expiry is wrong here, far in the past, so a row fails only if the rules look at this
 * sound at all.
 */
const expired = { id: 'v', name: '录音.wav', duration: 5, expires_at: 1 }
/**
 * Spread into the form and into its voice-over alike, so that the two agree on voice and text.
 */
const spoken = { voiceId: 'v', speechText: '茶' }
const unknown = { duration: 0, width: undefined, height: undefined }

// The fixture's duration of 10 matters for the storyboard rows: shots of 4 and 6 seconds fit it,
// shots of 4 and 5 don't. In the motion row a video of 10.5 seconds rounds up to 11, which the
// fixture's model doesn't offer.
test.each<Case>([
  [[], 'creative', creative],
  [['请先描述想生成的视频'], 'creative', {}],
  [['所选模型不支持当前时长，请重新选择'], 'creative', { ...creative, duration: 7 }],
  [
    ['当前模型生成原生声音，请开启生成声音，或在后期选择静音'],
    'creative',
    { ...creative, audio: false },
    { audio: 'native' },
  ],
  [['提示词（含素材用途与引用）须为1–3字，请精简生成要求'], 'creative', creative, { promptLimit: 3 }],
  // The first frame gives the proportions, so a ratio that the model lacks doesn't matter.
  [[], 'creative', { ...creative, ratio: '4:3', refs: [picture('a', 'first_frame')] }],
  [['所选模型不支持当前画幅，请重新选择'], 'creative', { ...creative, ratio: '4:3' }],
  [['参考图用途不适用当前模型，请调整素材用途'], 'creative', { ...creative, refs: [picture('a', 'person')] }],
  [
    ['同一素材不能重复引用', 'a 的图片尺寸不适用', 'a 超过参考图片大小限制（10MB）', 'a 请转换为 JPG 或 PNG'],
    'omni',
    { refs: [picture('a', 'person', { width: 200, size: 11e6, format: 'WebP' }), picture('a', 'person')] },
    { adapter: 'other' },
  ],
  [['参考素材已过期，请重新上传'], 'omni', { refs: [picture('a', 'prop', { expires_at: 1 })] }, { adapter: 'other' }],
  [['提示词引用了已移除的素材，请重新指定参考素材'], 'creative', { ...creative, prompt: '图片1里的茶' }],
  [[], 'creative', { ...creative, prompt: '图片1里的人', platformPortraitId: 'platform_1' }],
  [['提示词引用了不存在的参考视频，请重新指定素材'], 'creative', { ...creative, prompt: '像@视频1那样' }],

  [[], 'motion', motion],
  [['请上传动作视频与人物参考图'], 'motion', {}],
  [[], 'motion', { ...motion, video: referenceVideo({ id: local, ...unknown }) }, fixed],
  [
    [
      '参考视频时长须为3–15秒，请先裁剪后上传',
      '参考视频宽高均须为720–2160 px',
      '参考视频总像素数超出模型支持范围',
      '参考视频宽高比须为2:5至5:2',
      '动作视频时长无法对应模型支持的生成时长，请先裁剪',
    ],
    'motion',
    { ...motion, video: referenceVideo(unknown) },
    fixed,
  ],
  [
    ['动作视频时长无法对应模型支持的生成时长，请先裁剪'],
    'motion',
    { ...motion, video: referenceVideo({ duration: 10.5 }) },
  ],
  [
    ['参考视频音轨须为 AAC / MP3（MOV 也支持 PCM），请转换或重新上传'],
    'motion',
    { ...motion, video: referenceVideo({ has_audio: true, audio_codec: 'pcm_s16le' }) },
    { audioCodecs: ['aac', 'pcm'] },
  ],
  [
    [],
    'motion',
    { ...motion, video: referenceVideo({ has_audio: true, audio_codec: 'pcm_s16le', name: 'A.MOV' }) },
    { audioCodecs: ['aac', 'pcm'] },
  ],

  [['Seedance 全能复刻需要图片与视频参考，目前支持单镜头'], 'omni', {}],
  [['原视频修改需单镜头、无首尾帧，声音选择原声或关闭'], 'omni', { video: referenceVideo() }, kling],
  [['保留原声需要参考视频'], 'omni', { providerAudio: 'original' }, kling],
  [
    ['请填写每个镜头，镜头总时长须等于生成时长'],
    'omni',
    { storyboard: 'custom', shots: [shot('一', 4), shot('二', 5)] },
    kling,
  ],
  [[], 'omni', { storyboard: 'custom', shots: [shot('一', 4), shot('二', 6)] }, kling],
  // Only "自定义分镜" shows and sends the shots.
  ...(['single', 'smart', 'custom'] as const).map<Case>(storyboard => [
    storyboard === 'custom' ? ['提示词引用了已移除的素材，请重新指定参考素材'] : [],
    'omni',
    { storyboard, shots: [shot('[已移除素材]微笑', 10)] },
    kling,
  ]),
  // The result is as long as the reference video: 12.5 seconds become 12.
  [
    ['当前生成时长为12秒，配音为12.6秒；请缩短配音或增加生成时长，不会自动裁剪'],
    'omni',
    {
      video: referenceVideo({ duration: 12.5 }),
      providerAudio: 'off',
      duration: 99,
      voiceMode: 'upload',
      audioAsset: { id: 'v', name: '录音.wav', duration: 12.6 },
    },
    kling,
  ],
  [['随机种子须为 0–2147483647 的整数'], 'creative', { ...creative, seed: '2147483648' }, { family: 'happyhorse' }],
  // An expired voice-over is made again, and a sound that isn't used doesn't matter.
  [[], 'creative', { ...creative, ...spoken, voiceMode: 'template', voiceOver: { ...expired, ...spoken } }],
  [[], 'creative', { ...creative, voiceMode: 'mute', audioAsset: expired }],
  [['参考素材已过期，请重新上传'], 'creative', { ...creative, voiceMode: 'upload', audioAsset: expired }],
  [['请选择配音音色并填写配音文案'], 'creative', { ...creative, ...spoken, voiceMode: 'template', speechText: ' ' }],

  [[], 'product_oral', product],
  [['请上传商品图片'], 'product_oral', {}],
  [['请选择此场景支持的画质、画幅与时长'], 'product_oral', { ...product, duration: 5 }],
  [['请先完成并确认AI导演脚本'], 'product_oral', { ...product, commerce: brief({ directorEnabled: true }) }],
  [[], 'product_oral', { ...product, commerce: brief({ directorEnabled: true }) }, {}, true],
  [
    ['请先完成人物形象授权和素材入库', '请选择一个人物形象'],
    'product_oral',
    { refs: [...product.refs, picture('b', 'person'), picture('c', 'person')], commerce: brief({ presetId: 'p' }) },
  ],
  // A person described in words needs no picture, so a remaining one isn't checked.
  [
    [],
    'product_oral',
    { refs: [...product.refs, picture('b', 'person', { width: 1 })], commerce: brief({ avatarMode: 'custom' }) },
  ],
])('%j in %s %#', (problems, mode, more, capabilities, planning) => {
  const form = formWith(more)
  // The fingerprint has to be taken after the row's changes are in the form, or it would describe
  // another form.
  const ready = { ...form, promptFrom: promptFingerprint(form) }
  // `checkPrompt` is spelled out only because `planning` comes after it.
  expect(validateCreation(mode, ready, modelWith(capabilities), true, planning)).toEqual(problems)
})

test('a changed wish asks for another prompt, unless the prompt is what is being written', () => {
  // No stamp is set here, and the empty prompt breaks the length rule as well, so both prompt
  // rules answer.
  const form = formWith({ ...creative, prompt: '' })
  expect(validateCreation('creative', form, modelWith())).toEqual([
    '提示词（含素材用途与引用）须为1–500字，请精简生成要求',
    '需求或设置已变化，请重新优化或确认使用当前提示词',
  ])
  // Without the prompt check both messages go away, and the filled intent leaves nothing else to
  // report.
  expect(validateCreation('creative', form, modelWith(), false)).toEqual([])
  // A model without capabilities is treated like no model: one message, and no rule runs.
  for (const model of [undefined, { id: 'bare' } as CreationModel])
    expect(validateCreation('creative', form, model)).toEqual(['此场景暂无可用模型，请联系管理员完成接入'])
})
