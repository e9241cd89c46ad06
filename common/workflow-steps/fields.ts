/*
 * Builds the schema of step inputs: the builders take a Chinese description for the agent and,
 * where needed, limits or a list of allowed values. The larger groups are built first, since
 * `stepFields` takes them in as ready values when the module loads. Lists such as modes, emotions
 * and effect styles come from the agent and creation modules and feed the enums, so these follow a
 * change there. A field doesn't say when it is required: `requiredFields` in needs.ts decides that
 * by the step's type and input.
 */
import { videoModes, videoRoles } from '../agent/media.ts'
import { choice, flag, list, number, type Parameter, record, text, whole } from '../agent/parameter.ts'
import { LEGACY_COVER_STYLE_ORDER } from '../creation/cover-pictures.ts'
import { BUILT_IN_EFFECT_STYLES, COLOR_GRADE_IDS } from '../creation/effects.ts'
import { creationModeLabels } from '../creation/modes.ts'
import { portraitBeautySchema } from '../creation/portrait.ts'
import { deliveryChoices, emotionFiles } from '../creation/voice.ts'

/** The video modes with their Chinese names, for the descriptions that the agent reads. */
export const videoModeWords = videoModes.map(mode => `${mode} ${creationModeLabels[mode]}`).join('，')

/** The settings of a product or store video. */
export const commerceFields = record('商品或门店视频的设置', {
  presetId: text('人像库中已授权的预置人像编号'),
  description: text('商品或门店介绍；与启用的台词合计不超过50字'),
  speechEnabled: flag('是否说台词'),
  speechText: text('启用台词时逐字说出的内容，仅用于商品口播'),
  avatarMode: choice('image 使用人物图片，custom 按描述生成人物', ['image', 'custom']),
  ethnicity: text('人物族裔'),
  gender: choice('人物性别', ['随机', '女', '男']),
  age: text('人物年龄段'),
  avatarDescription: text('对人物的其他描述'),
})

/** All settings of portrait beautification. */
const portraitFields = record(
  '本机人像美化的设置',
  Object.fromEntries(
    portraitBeautySchema.groups.flatMap(group =>
      group.controls.map(({ key, label, options, min = 0, max = 100 }) => {
        // The group's label goes in front because `fromEntries` puts the controls of all groups
        // into one flat object, where a label alone may be unclear. The keys share that object
        // too: if two groups used the same key, the later control would replace the earlier one.
        const name = `${group.label}：${label}`
        // A control without options is a number. Its range stands both in the words for the agent
        // and in the limits, from the same two values: with a `min` of -50 and no `max`, the text
        // ends in "-50至100" and the limits are -50 and 100.
        if (!options) return [key, number(`${name}，${min}至${max}`, { minimum: min, maximum: max })]
        // The enum below holds bare values, so the description is the only place where the agent
        // learns what each of them means.
        const meanings = options.map(([value, title]) => `${value} ${title}`).join('、')
        return [key, text(`${name}，${meanings}`, { enum: options.map(([value]) => value) })]
      }),
    ),
  ),
)

/**
 * One flat shape serves all nine types of annotation, so fields such as `reading` and `pause_ms`
 * stand beside each other whatever the `type`. Versions are enums with the single value 1: another
 * version of the format needs a change here. `emotion` takes the same list as the `emotion` field
 * of `stepFields`, so both accept the same names.
 */
const voiceDesignFields = record('配音的表达设计；编号与可用标注来自 voice 目录', {
  schema_version: whole('固定为1', { enum: [1] }),
  preset_id: text('表达预设编号'),
  preset_version: whole('固定为1', { enum: [1] }),
  text_revision: whole('文案修订号'),
  reference_revision: whole('音色修订号'),
  pronunciation_revision: whole('读音修订号'),
  output_loudness: choice('输出响度', ['soft', 'standard', 'loud']),
  purpose: choice('final 正式配音，preview 试听', ['final', 'preview']),
  preview_range: record('试听范围，按文案的字符位置', { start: whole('开始位置'), end: whole('结束位置') }),
  delivery: record('整体语气', {
    emotion: choice('情绪', emotionFiles),
    degree: choice('情绪强度', deliveryChoices.degree),
    pace: choice('语速', deliveryChoices.pace),
    projection: choice('发声力度', deliveryChoices.projection),
    note: text('补充说明'),
    reference_style: flag('沿用音色样本的说话方式'),
  }),
  annotations: list(
    '文案中的标注',
    record('一处标注', {
      id: text('标注编号'),
      type: choice('标注类型', [
        ...['emphasis', 'reading', 'pause', 'breath', 'quick_breath'],
        ...['laughter', 'laughing', 'sigh', 'cough'],
      ]),
      start: whole('开始字符位置'),
      end: whole('结束字符位置'),
      source: text('标注处的原文'),
      reading: text('指定的读音'),
      reading_mode: choice('读音写法', ['pinyin', 'cmu', 'replacement']),
      pause_ms: whole('停顿毫秒数'),
      order: whole('同一位置的先后次序'),
    }),
  ),
})

const orResult = (key: string) => `，或引用前面步骤的成果 @步骤ID.${key}`
/** The id of an asset, or a reference to an earlier step's result. */
const asset = (what: string) => text(`${what}的素材编号${orResult('artifact')}`)
const result = (what: string, key: string) => text(what + orResult(key))

/**
 * Sorts a copy, because `sort` works in place and would change the order for other users of the
 * imported list. The comparison is needed as well: without it numbers are sorted as text, with 10
 * before 2.
 */
export const coverTemplates: readonly number[] = [...LEGACY_COVER_STYLE_ORDER].sort((a, b) => a - b)
/**
 * The imported list itself under a wider type, not a copy, and in its own order.
 */
export const gradeTemplates: readonly number[] = COLOR_GRADE_IDS
/**
 * The description of `structure_type` repeats these names by hand with their Chinese meanings, so
 * a new structure has to be added in both places.
 */
export const structures = ['problem_solving', 'recommendation', 'reveal', 'case', 'questioning'] as const

/** The input fields of all steps, in the order in which the agent reads them. `stepTable` says which step has which. */
export const stepFields = {
  keyword: text('要搜索的行业或主题关键词，1至100字'),
  after_id: result('接着哪一次搜索继续找：搜索编号', 'search'),
  refresh: flag('true 重新搜索，不用已有的搜索结果'),
  url: text('要提取原文的作品分享链接'),
  source_kind: choice('原文来源：library 行业文案库，extraction 已提取的视频原文', ['library', 'extraction']),
  source_version: {
    description: `原文的实际版本号，不能猜${orResult('version')}`,
    oneOf: [{ type: 'integer', minimum: 1 }, { type: 'string' }],
  },
  action: choice('rewrite 仿写，structured 按结构创作', ['rewrite', 'structured']),
  structure_type: text(
    '仅用于 structured：problem_solving 解题、recommendation 推荐、reveal 揭秘、case 案例、questioning 疑问',
    { enum: structures },
  ),
  persona_id: result('用户指定的人设编号', 'persona'),
  record_id: result('本账号历史文案的编号', 'record'),
  variant: whole('裂变角度：1 换切入点，2 换开头，3 换节奏', { enum: [1, 2, 3] }),
  title: text('存入历史文案时的标题，不超过160字'),
  kind: choice('copy 写文案，rewrite 改写，title 写标题，review 审核文案', ['copy', 'rewrite', 'title', 'review']),
  text: result('文案、要求或封面标题，按步骤类型', 'text'),
  context: text('写作要求和背景资料'),
  reference_id: text(
    `本步骤所加工的人物照片、视频、音色或原片的素材编号${orResult('artifact')}；包装和封面都填原片，不填包装后的成片`,
  ),
  audio_id: asset('配音音频'),
  source_id: text(
    '口播视频或音频的素材编号，或原文编号；也可引用前面步骤的 @步骤ID.artifact（素材）或 @步骤ID.source（原文）',
  ),
  voice_id: asset('本账号音色'),
  bgm_id: asset('背景音乐'),
  material_id: asset('替换用的服装或背景图片'),
  mode: text(`video 步骤：${videoModeWords}；remix 步骤：oral 口播视频，audio 配音音频，text 文案配音`, {
    enum: [...videoModes, 'oral', 'audio', 'text'],
  }),
  commerce: commerceFields,
  model_id: text('morvia_media_capabilities 返回的模型编号；不填用该模式的默认模型'),
  prompt: text('完整的视频提示词；新建声音时为8至500字的声音描述'),
  params: record('视频参数；不填用模型默认值', {
    resolution: text('画质'),
    duration: whole('单段秒数；跟随参考视频时不填'),
    ratio: text('画幅；auto 跟随素材'),
    audio: flag('是否生成声音'),
    seed: whole('随机种子，仅模型支持时填写'),
  }),
  materials: list('视频的参考素材', record('一份素材', { asset_id: asset('参考'), role: choice('用途', videoRoles) })),
  storyboard_mode: choice('single 单镜头，smart 智能分镜，custom 自定分镜', ['single', 'smart', 'custom']),
  shots: list(
    '分镜，或混剪调整后的镜头时间轴',
    record('一个镜头', {
      prompt: text('该镜头的完整要求'),
      duration: whole('秒数'),
      asset_id: asset('该镜头画面'),
      source_start: number('素材入点秒数'),
      source_end: number('素材出点秒数'),
      start: number('成片中的开始秒数'),
      end: number('成片中的结束秒数'),
      text: text('该镜头的口播'),
      locked: flag('保持不变'),
    }),
  ),
  provider_audio: choice('视频声音：native 模型原生，original 参考视频原声，off 无声', ['native', 'original', 'off']),
  voice_mode: choice('声音处理：original 保留，mute 静音，upload 用上传的配音，template 用模板配音', [
    ...['original', 'mute', 'upload', 'template'],
  ]),
  trim_pauses: flag('剪掉口播中的停顿'),
  beauty: flag('数字人自然美颜'),
  avatar_prompt: text('图片数字人的动作和神态描述'),
  avatar_resolution: choice('图片数字人的画质', ['720P', '1080P']),
  speed: number('语速，0.5至2', { minimum: 0.5, maximum: 2 }),
  emotion: choice('配音情绪', emotionFiles),
  speech_profile: text('speech 目录中可用的语种或方言编号'),
  voice_design: voiceDesignFields,
  edit_target: choice('图片中要替换的内容：outfit 服装，background 背景', ['outfit', 'background']),
  system_material_id: text('morvia_media_assets 列出的系统替换素材编号'),
  big_text: flag('添加大字字幕'),
  style: text(
    `特效风格：${Object.entries(BUILT_IN_EFFECT_STYLES)
      .map(([id, name]) => `${id} ${name}`)
      .join('、')}`,
    { enum: Object.keys(BUILT_IN_EFFECT_STYLES) },
  ),
  custom_style_id: text('styles 目录中的自定义风格编号；新建的风格也从那里取编号，它的 artifact 是图片'),
  packaging_template: text('packaging 目录中可用的包装模板编号'),
  packaging_inputs: record('包装模板要求填写的内容', {
    title_lines: list('标题各行', text('一行标题')),
    speaker_name: text('讲述人姓名'),
    speaker_details: text('讲述人介绍'),
    theme_choice: text('主题选项'),
  }),
  portrait_config: portraitFields,
  mute_source: flag('去掉原片声音'),
  bgm_volume: number('背景音乐音量，0至1', { minimum: 0, maximum: 1 }),
  remix: flag('true 只更换成片的背景音乐，这时 reference_id 填成片；其他时候不填'),
  grade: whole('grade 目录中的调色模板编号', { enum: gradeTemplates }),
  pip: record('画中画', {
    timeline_id: result('时间轴任务编号', 'job'),
    bindings: list(
      '画面与口播段落的对应',
      record('一处画中画', {
        asset_id: asset('画中画'),
        segments: list('时间轴中的段落序号，从0数起', whole('段落序号')),
      }),
    ),
  }),
  template: whole('cover 目录中的封面模板编号', { enum: coverTemplates }),
  material_ids: list('商品或门店画面素材', asset('一份画面')),
  count: whole('混剪成片数量', { enum: [1, 3, 5] }),
  aspect: choice('混剪画幅', ['9:16', '16:9']),
  brief: text('混剪口播文案的要求'),
  analysis_job_id: result('素材分析任务编号', 'job'),
  parent_job_id: result('原混剪任务编号', 'job'),
  candidate_id: text('用户选定的候选成片编号'),
  display_name: text('新风格的名称'),
  description: text('新风格的描述；保存人设时为用户真实的人设，不超过1000字'),
  name: text('新声音的名称'),
  start: number('声音样本开始秒数', { minimum: 0 }),
  end: number('声音样本结束秒数', { minimum: 0 }),
  operation_id: result('声音创建回执编号', 'operation'),
  reference_job_id: result('声音预处理任务编号', 'job'),
  transcript: text('已与用户核对过的声音样本文字'),
  language: text('声音样本的语种'),
} as const satisfies Record<string, Parameter>

/**
 * The exact names, not just `string`, because `satisfies` checks `stepFields` without widening its
 * keys. Renaming a field therefore breaks the compilation of the lists in needs.ts that still use
 * the old name. A new field needs no entry in `materialLabels`: `labelOf` falls back to its name.
 */
export type StepField = keyof typeof stepFields
