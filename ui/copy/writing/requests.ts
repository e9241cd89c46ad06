/*
 * Checks the input of the writing forms and builds the request bodies for a text generation. A
 * form asks `whatIsLacking` for the sentence to show, and `buildCopyCreationRequest` runs the same
 * check again before it joins the prompt. References take a separate path: `remakeOf` picks the
 * kind of remake, and `buildReferenceRequest` appends its closing to the user's instructions. In
 * both paths the user's text stays in `text`, while the directions go into `context`.
 */
import type { CompanionReference, CopyCreation, CopyCreationMode } from '#ui/creation/model/workflow/copy-records.ts'
import { creationMarks, MAX_TEXT, type TextGenerationRequest } from '../requests/index.ts'

/** Ways to open a copy. 【…】 in a pattern is a place for the user's own facts; the name goes into the request. */
export const OPENING_HOOKS: readonly { name: string; pattern: string }[] = [
  { name: '痛点提问', pattern: '为什么你【投入】，还是【问题】' },
  { name: '人群点名', pattern: '正在做【事情】的【人群】，先看【关键点】' },
  { name: '清单预告', pattern: '【场景】，先看这【数量】件事' },
  { name: '否定误区', pattern: '做【事情】，别只看【常见指标】' },
  { name: '避坑提醒', pattern: '做【事情】前，先检查【容易出错处】' },
  { name: '收获前置', pattern: '看完你能【明确收获】' },
  { name: '同城定位', pattern: '【地区】的【人群】，遇到【场景】先看这里' },
  { name: '场景切入', pattern: '当你【具体场景】，是不是也会【困扰】' },
  { name: '内心独白', pattern: '【受众常见念头】，你是不是也想过' },
  { name: '简化步骤', pattern: '想【目标】，先做【可执行步骤】' },
  { name: '工具资料', pattern: '做【事情】前，用这份【具体资料】' },
  { name: '演示先行', pattern: '先看【演示】，再说【方法】' },
  { name: '悬念提问', pattern: '【现象】背后，为什么会【结果】' },
  { name: '关键因素留白', pattern: '决定【事情】的关键，藏在【具体位置】' },
  { name: '被忽略的细节', pattern: '做【事情】时，这个细节容易漏掉' },
  { name: '原因揭示', pattern: '【问题】可能和【常被忽略因素】有关' },
  { name: '预测再揭晓', pattern: '先猜【问题】，再看【验证】' },
  { name: '反直觉观点', pattern: '【常见判断】，未必等于【实际目标】' },
  { name: '对比选择', pattern: '同样是【事情】，两种方案差在哪' },
  { name: '例外条件', pattern: '【常用方法】在【特定条件】下可能不适用' },
  { name: '数据反差', pattern: '【真实数字对照】，说明【具体问题】' },
  { name: '决策前提醒', pattern: '先别急着【决定】，问清【关键问题】' },
  { name: '遗憾复盘', pattern: '如果重做【真实经历】，我会先【改变】' },
  { name: '成本拆解', pattern: '【选择】的成本，除了【显性项】还有什么' },
  { name: '机会窗口', pattern: '【真实时间条件】前，把【事项】准备好' },
  { name: '经验身份', pattern: '作为【真实身份】，我先看【判断依据】' },
  { name: '失败坦白', pattern: '我曾在【真实事情】上犯过【错误】' },
  { name: '案例前置', pattern: '【真实案例】里，最值得看的是【过程】' },
  { name: '证据展示', pattern: '先看【真实材料】，再解释【结论】' },
  { name: '问答回应', pattern: '有人问【实际问题】，先说【回答】' },
  { name: '共情理解', pattern: '做【事情】时，【难处】确实让人纠结' },
  { name: '代言表达', pattern: '【人群】最需要的，可能是【理解或解决方式】' },
  { name: '价值立场', pattern: '我做【服务】，优先考虑【真实原则】' },
  { name: '冲突故事', pattern: '【真实事件】发生时，我遇到了【冲突】' },
  { name: '对话切入', pattern: '从一句【真实或明确模拟的对白】开始' },
  { name: '自测检查', pattern: '看看你的【对象】，有没有【可观察问题】' },
  { name: '二选一', pattern: '遇到【场景】，你会选哪一个' },
  { name: '小任务挑战', pattern: '用【简单动作】，试试【检查任务】' },
  { name: '条件筛选', pattern: '如果你正【相关情况】，这条先讲【信息】' },
  { name: '真实权益', pattern: '【目标人群】可用【真实权益】，条件是【条件】' },
]

/**
 * Laid under the stored form by `formOf`. The empty `hook` matches no entry of the list, so hooks
 * mode requires an actual choice.
 */
export const copyCreationDefaults: CopyCreation = { topic: '', idea: '', hook: '', expanded: false, useContext: true }

/**
 * Appended to the task of both modes; a change here affects hooks and idea alike.
 */
const spokenCopy =
  '面向抖音、视频号等新媒体平台，写成有吸引力的纯口播：开头一句迅速切中具体困扰、认知反差或明确价值，避免空泛问候和自我介绍；围绕一个核心观点，用具体信息、可执行方法或有依据的细节递进展开，每句话推进内容，短句自然顺口，转折衔接流畅。结尾自然收束，可提出贴合主题的一个轻量行动，不强行求点赞关注。根据用户信息决定语气和篇幅，不堆砌套路、感叹号或夸张形容词。只输出一条可直接朗读的文案正文，按口语节奏自然分段；不要标题、序号候选、解释、分镜、场景、画面、镜头、字幕、音乐、时间轴、角色标签、旁白标签、括号内舞台动作或Markdown。即使输入是脚本，也要整理成连续的纯口播，不复述制作说明。不得编造身份、经历、案例、数字、价格、功效或权益承诺，不添加“效果翻倍”“百分百”“保证”等未经提供的量化收益或保证；缺少事实时用一般性表达，不虚构补齐。用户给出的主题、限制和事实优先，上下文仅在相关且启用时参考，不硬套行业或身份。'

const blank = { hooks: '请先输入想讲什么', idea: '请先输入想法或文案' }

/** What is missing in a form; empty when nothing is. */
export function whatIsLacking(mode: CopyCreationMode, text: string, hook: string): string {
  if (!text.trim()) return blank[mode]
  // Counts UTF-16 units of the untrimmed text, so outer spaces count and many emoji count as two.
  // The figure in the sentence is fixed text and does not follow MAX_TEXT.
  if (text.length > MAX_TEXT) return '内容不能超过12000字'
  // The hook is compared by name, so a stored name that is not in the list counts as no choice.
  // Idea mode ignores it.
  return mode === 'hooks' && !OPENING_HOOKS.some(({ name }) => name === hook) ? '请选择一个开头钩子' : ''
}

export function buildCopyCreationRequest(
  mode: CopyCreationMode,
  text: string,
  hook = '',
  useContext = true,
): TextGenerationRequest {
  // Callers other than the form come here too, such as `accept` in the controller, so an
  // incomplete input throws with the sentence meant for the user.
  const lack = whatIsLacking(mode, text, hook)
  if (lack) throw new Error(lack)
  const task =
    mode === 'hooks'
      ? `用“${hook}”作为开头手法，围绕用户主题${useContext ? '和已保存的我的上下文' : ''}，展开一条完整、自然的中文短视频口播文案。开头要落到主题中的具体问题或价值，不输出钩子名称、抽象模板或占位符。`
      : `用户提供的可能是想法，也可能是完整文案。依据其核心意思${useContext ? '与已保存的我的上下文' : ''}，延展和完善为一条自然、可直接配音的中文短视频口播文案。保留用户明确给出的事实、立场和关键表达。`
  // The mark of the mode comes first, then the task, then the shared style rules.
  const context = creationMarks[mode] + task + spokenCopy
  // `use_my_context` is sent only to switch the context off; the controller likewise reads a
  // missing field as on.
  return { kind: 'copy', text, ...(!useContext && { use_my_context: false }), context }
}

/**
 * `kind` goes into the request, `label` marks the finished copy, and `closing` ends the context.
 * Any mode but 'rewrite' gets `secondary`.
 */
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

/** In which way a topic's reference is reused. */
export const remakeOf = ({ mode }: CompanionReference) => (mode === 'rewrite' ? remakes.rewrite : remakes.secondary)

/**
 * Does not check the text, so the caller has to stop a blank one first, as the editor does by
 * disabling its button.
 */
export function buildReferenceRequest(reference: CompanionReference): TextGenerationRequest {
  const { kind, closing } = remakeOf(reference)
  return { kind, text: reference.text, context: `${reference.instructions}\n${closing}` }
}
