/*
 * Maps the name of each step to the request that runs it, the inputs it takes and needs, the way
 * its answer is read and the outputs it gives. Many rows spread a shared piece first and then add
 * or replace single properties, so the order inside a row matters. The type and the runtime list
 * of step names are both derived from the table, so a new row extends both. `requiredFields`
 * starts from a row's fixed list and adds what the given input calls for, while `labelOf` turns a
 * field into wording for the user.
 */
import { isAmong, type PlainRecord } from '../checks.ts'
import type { CloudPath } from '../cloud/contract.ts'
import { isCommerceMode } from '../creation/modes.ts'
import type { StepField } from './fields.ts'

/** How a step's answer is read, and how an unclear one is looked up. */
type ReceiptClass =
  /** A read, which can simply be repeated. */
  | 'library read'
  /** A text or record that is returned at once. */
  | 'copy record'
  /** A search or extraction that runs in the cloud. */
  | 'copy receipt'
  | 'text'
  | 'voice operation'
  | 'remix job'
  | 'job'

/**
 * The shape that the table is checked against through `satisfies`, which reports a bad row but
 * keeps the literal types of the good ones.
 */
type StepRow = {
  /**
   * All inputs that the step accepts. The types don't tie this list to `required`, so a new
   * required field goes into both.
   */
  fields: readonly StepField[]
  /** The required fields. `requiredFields` adds those that depend on the input. */
  required: readonly StepField[]
  /** `<field>` is replaced by that input, which is then removed from the body. */
  request: `GET ${CloudPath<'GET'>}` | `POST ${CloudPath<'POST'>}`
  /**
   * Independent of the route: `remix_script` posts under /v1/remix but is read as 'text', while
   * its neighbour `analyze` is a 'remix job'.
   */
  receipt: ReceiptClass
  /**
   * Plain strings, unlike the fields, so the compiler doesn't notice a misspelt output name.
   */
  outputs: readonly string[]
  /** The kind under which results are saved if their own kind is unknown. */
  resultKind?: 'audio' | 'video' | 'cover' | 'photo' | 'voice_candidate' | 'voice_prepared' | 'voice'
}

/**
 * Shared by the steps that write copy: `source_copy` appends 'reference', `copy_fission` appends
 * 'record' and 'variant'. `as const` lets the spread keep the exact names.
 */
const written = ['text', 'kind', 'provider', 'model', 'source', 'structure_type', 'persona_id'] as const
/**
 * Used by plain jobs and remix jobs alike, so a name added here shows up in the outputs of both
 * groups.
 */
const ofJob = ['job', 'artifact', 'text', 'timeline', 'materials', 'candidates'] as const
const ofVoice = ['name', 'transcript', 'operation', 'artifact'] as const
/**
 * Defaults of a step that runs as a job. A row may replace the request after the spread: `voice`
 * keeps /v1/jobs, `video` goes to /v1/creation/jobs. Spread last, this piece would undo such a
 * replacement.
 */
const job = { request: 'POST /v1/jobs', receipt: 'job', outputs: ofJob } as const
/**
 * Has no request, unlike `job`: every remix row names its own route, and `satisfies` rejects a row
 * that forgets it.
 */
const remixJob = { receipt: 'remix job', outputs: ofJob } as const
const voiceOperation = { receipt: 'voice operation', outputs: ofVoice } as const

/** The most steps in one flow. */
export const MOST_STEPS = 20

/** The steps of video flows. The agent's tool, the validation and the catalogue are all based on this table. */
export const stepTable = {
  library_source: {
    fields: ['source_id', 'source_version'],
    required: ['source_id', 'source_version'],
    request: 'GET /v1/library/items/<source_id>',
    receipt: 'library read',
    outputs: ['source', 'version', 'text', 'title', 'provenance'],
  },
  discovery_search: {
    fields: ['keyword', 'after_id', 'refresh'],
    required: ['keyword'],
    request: 'POST /v1/discovery/searches',
    receipt: 'copy receipt',
    outputs: ['search', 'keyword', 'cache_hit', 'expires_at', 'fetched_at', 'has_more', 'items', 'content_kind'],
  },
  extract: {
    fields: ['url'],
    required: ['url'],
    request: 'POST /v1/extractions',
    receipt: 'copy receipt',
    outputs: ['source', 'version', 'text', 'provenance', 'content_kind'],
  },
  source_copy: {
    fields: ['source_kind', 'source_id', 'source_version', 'action', 'structure_type', 'persona_id'],
    required: ['source_kind', 'source_id', 'source_version', 'action'],
    request: 'POST /v1/copy/generate',
    receipt: 'copy record',
    outputs: [...written, 'reference'],
  },
  persona_save: {
    fields: ['description'],
    required: ['description'],
    request: 'POST /v1/personas',
    receipt: 'copy record',
    outputs: ['persona', 'description'],
  },
  copy_save: {
    fields: ['text', 'title'],
    required: ['text'],
    request: 'POST /v1/copy/history',
    receipt: 'copy record',
    outputs: ['record', 'text', 'title'],
  },
  copy_fission: {
    fields: ['record_id', 'variant'],
    required: ['record_id', 'variant'],
    request: 'POST /v1/copy/history/<record_id>/fission',
    receipt: 'copy record',
    outputs: [...written, 'record', 'variant'],
  },
  text: {
    fields: ['kind', 'text', 'context'],
    required: ['text'],
    request: 'POST /v1/text/generate',
    receipt: 'text',
    outputs: ['text'],
  },
  voice: {
    ...job,
    fields: ['reference_id', 'text', 'speed', 'emotion', 'speech_profile', 'voice_design'],
    required: ['reference_id', 'text'],
    resultKind: 'audio',
  },
  avatar: {
    ...job,
    fields: ['reference_id', 'audio_id', 'trim_pauses', 'beauty', 'avatar_prompt', 'avatar_resolution'],
    required: ['reference_id', 'audio_id'],
    resultKind: 'video',
  },
  video: {
    ...job,
    fields: [
      ...(['commerce', 'mode', 'model_id', 'prompt', 'params', 'materials', 'storyboard_mode', 'shots'] as const),
      ...(['provider_audio', 'voice_mode', 'audio_id'] as const),
    ],
    required: ['prompt'],
    request: 'POST /v1/creation/jobs',
    resultKind: 'video',
  },
  image_edit: {
    ...job,
    fields: ['reference_id', 'text', 'edit_target', 'material_id', 'system_material_id'],
    required: ['reference_id'],
    resultKind: 'photo',
  },
  effects: {
    ...job,
    fields: [
      ...(['reference_id', 'portrait_config', 'big_text', 'style', 'custom_style_id', 'packaging_template'] as const),
      ...(['packaging_inputs', 'mute_source', 'bgm_id', 'bgm_volume', 'remix', 'pip', 'grade'] as const),
    ],
    required: ['reference_id'],
    resultKind: 'video',
  },
  cover: {
    ...job,
    fields: ['reference_id', 'text', 'template'],
    required: ['reference_id', 'text', 'template'],
    resultKind: 'cover',
  },
  subtitles: { ...job, fields: ['reference_id'], required: ['reference_id'], resultKind: 'video' },
  timeline: { ...job, fields: ['reference_id'], required: ['reference_id'] },
  remix: {
    ...remixJob,
    fields: ['mode', 'source_id', 'voice_id', 'text', 'material_ids', 'count', 'aspect', 'trim_pauses'],
    required: [],
    request: 'POST /v1/remix/jobs',
    resultKind: 'video',
  },
  analyze: {
    ...remixJob,
    fields: ['material_ids'],
    required: ['material_ids'],
    request: 'POST /v1/remix/analyze',
  },
  transcribe: { ...remixJob, fields: ['source_id'], required: ['source_id'], request: 'POST /v1/remix/transcribe' },
  remix_script: {
    fields: ['material_ids', 'brief', 'analysis_job_id'],
    required: ['material_ids', 'analysis_job_id'],
    request: 'POST /v1/remix/script',
    receipt: 'text',
    outputs: ['text'],
  },
  remix_adjust: {
    ...remixJob,
    fields: ['parent_job_id', 'candidate_id', 'shots'],
    required: ['parent_job_id', 'candidate_id', 'shots'],
    request: 'POST /v1/remix/jobs/<parent_job_id>/adjust',
    resultKind: 'video',
  },
  remix_retry: {
    ...remixJob,
    fields: ['parent_job_id', 'candidate_id'],
    required: ['parent_job_id', 'candidate_id'],
    request: 'POST /v1/remix/jobs/<parent_job_id>/retry',
    resultKind: 'video',
  },
  custom_style: {
    ...job,
    fields: ['display_name', 'description'],
    required: ['display_name', 'description'],
    request: 'POST /v1/custom-styles',
  },
  voice_reference: {
    ...job,
    fields: ['source_id', 'start', 'end'],
    required: ['source_id'],
    request: 'POST /v1/voice/references',
    resultKind: 'voice_prepared',
  },
  voice_create: {
    ...voiceOperation,
    fields: ['prompt', 'name'],
    required: ['prompt', 'name'],
    request: 'POST /v1/voice/candidates',
    resultKind: 'voice_candidate',
  },
  voice_save: {
    ...voiceOperation,
    fields: ['operation_id', 'name', 'transcript', 'language'],
    required: ['operation_id', 'name', 'transcript'],
    request: 'POST /v1/voice/candidates/<operation_id>/save',
    resultKind: 'voice',
  },
  voice_reference_save: {
    ...voiceOperation,
    fields: ['reference_job_id', 'name', 'transcript', 'language'],
    required: ['reference_job_id', 'name', 'transcript'],
    request: 'POST /v1/voice/references/<reference_job_id>/save',
    resultKind: 'voice',
  },
} as const satisfies Record<string, StepRow>

/**
 * Gives the exact step names because the table is declared with `satisfies`. Annotating it as
 * `Record<string, StepRow>` would widen this type to `string`.
 */
export type StepType = keyof typeof stepTable
/**
 * `Object.keys` is typed as returning `string[]`, hence the cast. The names come in the order of
 * the rows above.
 */
export const stepTypes = Object.keys(stepTable) as readonly StepType[]
export const isStepType = isAmong(stepTypes)
/**
 * Widens the exact row to `StepRow`, so that callers may read `resultKind` even on rows that lack
 * it, such as `timeline`. There is no fallback for a name outside the table, so the name has to be
 * checked first.
 */
export const rowOf = (type: StepType): StepRow => stepTable[type]

/** The required fields of a remix by the source of its sound. */
function remixNeeds(mode: unknown): StepField[] {
  // With 'text' there is no recording to take the sound from, so words, a voice and pictures are
  // needed instead of `source_id`.
  if (mode === 'text') return ['text', 'voice_id', 'material_ids']
  // 'audio' takes its sound from the source and still needs pictures. Any other mode, a missing
  // one included, needs the source alone.
  return mode === 'audio' ? ['source_id', 'material_ids'] : ['source_id']
}

/** The required fields of a step with this input. */
export function requiredFields(type: StepType, input: PlainRecord): readonly StepField[] {
  // Collects the names that depend on input values. Whether those fields are filled in is left to
  // the caller.
  const more: StepField[] = []
  // In a commerce mode the result is ['prompt', 'materials'], otherwise just ['prompt'].
  if (type === 'video' && isCommerceMode(input.mode)) more.push('materials')
  // For any other action `structure_type` is still accepted, but it stays optional.
  if (type === 'source_copy' && input.action === 'structured') more.push('structure_type')
  // The row of `remix` requires nothing by itself, so its whole list comes from here: mode 'audio'
  // gives ['source_id', 'material_ids'].
  if (type === 'remix') more.push(...remixNeeds(input.mode))
  // A new array on each call, fixed fields first, so the shared table stays unchanged. No
  // conditional field is also in the fixed list of its step, so no name comes twice.
  return [...rowOf(type).required, ...more]
}

/** The names of required fields in questions to the user. Others are called by their key. */
const materialLabels: Partial<Record<StepField, string>> = {
  source_kind: '参考文案来源：行业库或视频原文提取',
  source_version: '所选原文的实际版本',
  action: '仿写或结构化创作',
  structure_type: '文案结构：解题、推荐、揭秘、案例或疑问',
  keyword: '行业或主题关键词',
  url: '要提取的作品分享链接',
  persona_id: '用户指定的人设',
  record_id: '本账号历史文案',
  variant: '裂变角度：1换切入点、2换开头、3换节奏',
  description: '真实商家人设、目标客户与商品服务信息',
  reference_id: '人物照片、数字人视频、音色或视频原片（按当前步骤类型选择）',
  audio_id: '配音音频',
  source_id: '含可用音轨的口播视频或音频',
  voice_id: '本账号音色',
  material_ids: '商品或门店画面素材',
  text: '文案或封面标题',
  template: '封面模板',
  transcript: '已核对的声音样本文字',
  analysis_job_id: '素材分析任务',
  parent_job_id: '原混剪任务',
  candidate_id: '候选成片',
  shots: '调整后的镜头时间轴',
  operation_id: '声音创建回执',
  reference_job_id: '声音预处理任务',
}

/**
 * Falls back to the key for fields without a label: 'speed' comes back as 'speed'.
 */
export const labelOf = (field: StepField): string => materialLabels[field] ?? field
