import type { PlainRecord } from '../checks.ts'
import { isCommerceMode } from '../creation/modes.ts'
import type { StepField } from './fields.ts'
import { rowOf, type StepType } from './table.ts'

/** What a remix needs by the sound that it is cut to. */
function remixNeeds(mode: unknown): StepField[] {
  if (mode === 'text') return ['text', 'voice_id', 'material_ids']
  return mode === 'audio' ? ['source_id', 'material_ids'] : ['source_id']
}

/** The fields that a step can't do without, as its input stands. */
export function requiredFields(type: StepType, input: PlainRecord): readonly StepField[] {
  const more: StepField[] = []
  if (type === 'video' && isCommerceMode(input.mode)) more.push('materials')
  if (type === 'source_copy' && input.action === 'structured') more.push('structure_type')
  if (type === 'remix') more.push(...remixNeeds(input.mode))
  return [...rowOf(type).required, ...more]
}

/** What the user is asked for where a required field is missing; the others are called by their names. */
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

export const labelOf = (field: StepField): string => materialLabels[field] ?? field
