import type { CompanionReference, CopyCreation, CopyCreationMode } from '#ui/creation/model/workflow/copy-records.ts'
import { creationMarks, MAX_TEXT, type OpenRequest, type TextGenerationRequest } from '../requests/index.ts'
import { OPENING_HOOKS } from './hooks.ts'

export const copyCreationDefaults: CopyCreation = { topic: '', idea: '', hook: '', expanded: false, useContext: true }

const spokenCopy =
  '面向抖音、视频号等新媒体平台，写成有吸引力的纯口播：开头一句迅速切中具体困扰、认知反差或明确价值，避免空泛问候和自我介绍；围绕一个核心观点，用具体信息、可执行方法或有依据的细节递进展开，每句话推进内容，短句自然顺口，转折衔接流畅。结尾自然收束，可提出贴合主题的一个轻量行动，不强行求点赞关注。根据用户信息决定语气和篇幅，不堆砌套路、感叹号或夸张形容词。只输出一条可直接朗读的文案正文，按口语节奏自然分段；不要标题、序号候选、解释、分镜、场景、画面、镜头、字幕、音乐、时间轴、角色标签、旁白标签、括号内舞台动作或Markdown。即使输入是脚本，也要整理成连续的纯口播，不复述制作说明。不得编造身份、经历、案例、数字、价格、功效或权益承诺，不添加“效果翻倍”“百分百”“保证”等未经提供的量化收益或保证；缺少事实时用一般性表达，不虚构补齐。用户给出的主题、限制和事实优先，上下文仅在相关且启用时参考，不硬套行业或身份。'

const blank = { hooks: '请先输入想讲什么', idea: '请先输入想法或文案' }

/** What is still to be put into a form; empty when nothing is. */
export function whatIsLacking(mode: CopyCreationMode, text: string, hook: string): string {
  if (!text.trim()) return blank[mode]
  if (text.length > MAX_TEXT) return '内容不能超过12000字'
  return mode === 'hooks' && !OPENING_HOOKS.some(({ name }) => name === hook) ? '请选择一个开头钩子' : ''
}

export function buildCopyCreationRequest(
  mode: CopyCreationMode,
  text: string,
  hook = '',
  useContext = true,
): TextGenerationRequest {
  const lack = whatIsLacking(mode, text, hook)
  if (lack) throw new Error(lack)
  const task =
    mode === 'hooks'
      ? `用“${hook}”作为开头手法，围绕用户主题${useContext ? '和已保存的我的上下文' : ''}，展开一条完整、自然的中文短视频口播文案。开头要落到主题中的具体问题或价值，不输出钩子名称、抽象模板或占位符。`
      : `用户提供的可能是想法，也可能是完整文案。依据其核心意思${useContext ? '与已保存的我的上下文' : ''}，延展和完善为一条自然、可直接配音的中文短视频口播文案。保留用户明确给出的事实、立场和关键表达。`
  const context = creationMarks[mode] + task + spokenCopy
  return { kind: 'copy', text, ...(!useContext && { use_my_context: false }), context }
}

const remakes = {
  rewrite: {
    name: '仿写',
    kind: 'rewrite',
    label: '选题仿写',
    closing: '仿写：尽量沿用原文钩子、事实、顺序与口播节奏，适配真实业务。',
  },
  secondary: {
    name: '结构二创',
    kind: 'copy',
    label: '选题结构二创',
    closing: '结构二创：借鉴原稿结构，重新组织表达；保留事实边界，不编造内容。',
  },
}

/** What is to be done with a topic's reference. */
export const remakeOf = ({ mode }: CompanionReference) => (mode === 'rewrite' ? remakes.rewrite : remakes.secondary)

export function buildReferenceRequest(reference: CompanionReference): TextGenerationRequest {
  const { kind, closing } = remakeOf(reference)
  return { kind, text: reference.text, context: `${reference.instructions}\n${closing}` }
}

/** Whether the reference editor has made this request. The revision of its copy can end with the same words. */
export const isReferenceRequest = ({ operation, body }: OpenRequest) =>
  operation === undefined && Object.values(remakes).some(({ closing }) => String(body.context).endsWith(closing))
