/*
 * Declares, as plain data, the tools with which a model looks up abilities and materials, prepares
 * a plan, submits it, follows it and fetches the results. Nothing runs here: an entry ties an
 * operation of the main process to a label for the conversation, a description for the model and a
 * parameter schema. The calls are chained by identifiers: uploaded materials give asset numbers
 * for the tasks, preparing returns a plan_id, and submitting, polling and fetching take that
 * plan_id. The poster and workflow tools build on the same type and helpers.
 */
import { type MediaOperation, uploadMebibytes, videoModes, videoRoles } from '#common/agent/media.ts'
import { choice, flag, list, type Parameter, record, text, whole } from '#common/agent/parameter.ts'
import { commerceFields, videoModeWords } from '#common/workflow-steps/fields.ts'

/** A tool that runs in the main process. */
export type MediaTool = {
  /**
   * The poll throttle reads this too: a call whose operation is status counts as a pure poll
   * whatever its arguments, while poster and workflow calls are recognised by their action.
   */
  operation: MediaOperation
  /** The label in the conversation, by action where the tool has several. */
  label: string | Readonly<Record<string, string>>
  /**
   * Written for the model. The order of calls and the warnings against paying twice are guidance
   * here; nothing in the declaration enforces them.
   */
  description: string
  /**
   * Keyed by argument name; an empty object means that the tool takes no arguments.
   */
  parameters: Record<string, Parameter>
  /** The actions that order, upload and save nothing; `true` for a tool that never does. */
  reads?: true | readonly string[]
}

/**
 * Returns a copy and leaves its argument alone, because parameters are shared between tools.
 * planId is required for generate but optional for status and result; setting the flag on the
 * shared object would also demand a plan_id from a status call that gives just a job_id.
 */
export const needed = (parameter: Parameter): Parameter => ({ ...parameter, required: true })

/** Delays the answers to repeated polls: the model itself can't wait. */
export const WAITS = '接着再查同一份时，它会等到有进展才回答，最多等20秒：没做完就直接再查，不用另想办法等待。'

const planId = text('morvia_media_prepare 返回的方案编号')
/**
 * The schema marks neither identifier as required, so the rule to give one of the two stands in
 * the descriptions alone.
 */
const jobId = text('本账号的任务编号；与 plan_id 二选一')

/**
 * One schema serves both kinds of task, so type is the one field required at the top level; which
 * others make sense depends on it. An image_edit names the photo in reference_id, says what to
 * replace in edit_target and describes the replacement by one of prompt, material_id or
 * system_material_id. Fields inside a material or a shot are required, since half an entry is of
 * no use.
 */
const task = record('一份任务；每段视频各是一份任务', {
  type: needed(choice('video 生成视频，image_edit 替换人物照片的服装或背景', ['video', 'image_edit'])),
  name: text('在产品中显示的项目名称'),
  prompt: text('完整的视频提示词；替换服装或背景时为1至120字的要求'),
  mode: choice(`视频方式，默认 creative：${videoModeWords}`, videoModes),
  commerce: commerceFields,
  model_id: text('morvia_media_capabilities 返回的模型编号；不填用该方式当前的默认模型'),
  resolution: text('画质，填模型支持的值'),
  ratio: text('画幅，填模型支持的值；auto 跟随素材'),
  duration: whole('单段秒数；跟随参考视频时不填'),
  audio: flag('带原生声音的模型填 true'),
  seed: whole('随机种子，仅模型支持时填写'),
  materials: list(
    '参考素材',
    record('一份素材', {
      asset_id: needed(text('本账号已上传的素材编号')),
      role: needed(choice('这份素材的用途', videoRoles)),
    }),
  ),
  storyboard_mode: choice('single 单镜头，smart 智能分镜，custom 自定分镜', ['single', 'smart', 'custom']),
  shots: list(
    '自定分镜的各个镜头',
    record('一个镜头', { prompt: needed(text('该镜头的完整要求')), duration: needed(whole('秒数')) }),
  ),
  reference_id: text('要修改的人物照片的素材编号'),
  edit_target: choice('替换什么：outfit 服装，background 背景', ['outfit', 'background']),
  material_id: text('服装或背景图片的素材编号；与 prompt、system_material_id 三选一'),
  system_material_id: text('morvia_media_assets 列出的系统替换素材编号'),
})

/**
 * The reads values follow what a call leaves behind. Preparing saves a draft, generating submits
 * an order and fetching writes a local file by default, so these three have none; for assets,
 * listing and viewing count as reads but uploading doesn't. A new action that saves or orders
 * something must stay out of reads. The kinds offered for upload are the keys of uploadMebibytes,
 * so a kind added there appears here as well.
 */
export const mediaTools: readonly MediaTool[] = [
  {
    operation: 'capabilities',
    label: '查看能做哪些视频和图片',
    description: '查看产品此刻提供的视频模型、各自的输入与输出能力，以及图片修改的范围。只查询，不生成任何内容。',
    parameters: {},
    reads: true,
  },
  {
    operation: 'assets',
    label: { list: '查看素材', get: '查看品牌图片', upload: '请你在电脑上选择素材' },
    description: [
      'list 列出本账号的素材和品牌图片；',
      'get 读取一张品牌图片当前版本的原图来看，只用于用户点名或本次任务需要的图片；',
      'upload 打开文件选择框，由用户自己选一份素材上传；对话里附的图片不会自动成为素材，也要在这里再选一次，先告诉用户。',
      '要的是真人视频、照片或录音时，先说明：选定即表示用户单独同意处理其中的人脸或声音信息，别人的须已取得本人的单独同意。',
    ].join(''),
    parameters: {
      action: needed(choice('list 列出，get 看一张品牌图片，upload 请用户选择并上传', ['list', 'get', 'upload'])),
      brand_id: text('仅 get：list 返回的品牌图片编号'),
      kind: choice('仅 upload：要上传的素材种类', Object.keys(uploadMebibytes)),
    },
    reads: ['list', 'get'],
  },
  {
    operation: 'prepare',
    label: '准备生成方案',
    description: [
      '准备1至6份任务：选定并核对当前模型，保存产品里的项目草稿，返回 plan_id，不提交生成。',
      '用户已经明确要出片或出图时，准备成功后紧接着调用 morvia_media_generate。',
      '只写脚本或提示词时不需要调用。每段视频各是一份任务；故事总时长不等于模型单段的时长。',
    ].join(''),
    parameters: { tasks: needed(list('1至6份任务', task)) },
  },
  {
    operation: 'generate',
    label: '提交生成',
    description: [
      '提交准备好的方案，会用到账号额度。只在用户明确要真实成品时调用，不再另外请用户确认；认可脚本不等于要求出片。',
      '重试用同一个 plan_id。结果不明时用 morvia_media_status 查询，绝不为同一份内容另建方案再生成。',
      '有一份没有送达，排在它后面的就不再提交；用户要补做时，只为状态是 rejected 或 ready 的那几份另建方案。',
    ].join(''),
    parameters: { plan_id: needed(planId) },
  },
  {
    operation: 'status',
    label: '查看生成进度',
    description: [
      '回答方案或本账号某个任务的当前状态，也能找回断线时提交的任务。plan_id 与 job_id 填一个。',
      `第一次立即回答。${WAITS}绝不用 morvia_media_generate 来查进度。`,
    ].join(''),
    parameters: { plan_id: planId, job_id: jobId },
    reads: true,
  },
  {
    operation: 'result',
    label: '取回成品',
    description: [
      '取回真实成品，而不只是状态：素材编号、规格、新的下载链接，并默认在下载文件夹留一份，返回本机路径。',
      '图片用 Markdown 图片语法直接显示，文件用 present 交给用户，视频也作为文件交付。',
      '下载失败时只再取一次同一份成品，不重新生成。',
    ].join(''),
    parameters: {
      plan_id: planId,
      job_id: jobId,
      save_local: flag('默认 true；false 只返回素材信息和链接，不保存到本机'),
    },
  },
]
