/*
 * Builds the text that tells the agent what to do in one stage of an article task and in which
 * format to answer. A stage's text consists of the method, the task itself and the tool for
 * handing in the result. Expression checks come first, then rewrites, then the ordinary stages
 * with the user's wish in front. Records that grow with the article pass through an `Embed`
 * function, so the same builders can run a second time and move them to the context when the first
 * result is too long.
 */
import {
  type ExpressionSpec,
  MAX_ARTICLE_IMAGES,
  mediaPlanContract,
  qualityContract,
  type StageName,
} from '#common/articles/method/index.ts'
import { withoutVariables } from '#common/format-context.ts'
import type { GrowthTask } from '../task-records.ts'
import { expressionContract, expressionSpec } from './expression.ts'
import { methodFor, presentationSpec } from './stages.ts'

/** Asks the writing model for a design, at the end of its instruction. */
const DESIGN_CONTRACT = [
  '同时返回design:',
  '{"accent":"#六位HEX主色","secondary":"#六位HEX辅助色","text":"#深色正文色","titleColor":"#深色标题色",',
  '"background":"#极浅背景色","treatment":"editorial或cards或minimal","density":"airy或balanced或compact",',
  '"corners":"rounded或square","titleAlign":"left或center","heading":"bar或label或plain"}。',
  '根据本文主题、品牌与阅读情绪选择协调配色，不固定紫色；小标题和重点清晰，正文保持可读。',
  'editorial适合观点叙事，cards适合步骤清单，minimal适合连续阅读。',
  '同时依据文章段落长短、信息密度选择疏密、圆角、标题对齐与小标题样式，不能只换颜色。',
  '使用variant标记导语lead、重点callout或收尾outro，避免把普通正文全装进卡片。',
  '不要给正文节点写固定颜色来覆盖这套配色，手工已有颜色保留。',
].join('')

/**
 * Layout and review use this format too, so they have to return the whole article and not just
 * their changes.
 */
const articleContract = [
  '仅返回JSON：{"title":"标题","blocks":[{"tag":"p","children":[{"text":"正文"}]}],',
  '"sources":[{"title":"参考资料","url":"https://实际读取的来源"}]}。',
  'blocks支持p,h2,h3,section,blockquote,ul,ol,li,strong,em,a,img,pre,code,table,thead,tbody,tr,th,td；链接用href，图片用src。',
  '文本节点只能是{"text":"内容"}，不能输出原始HTML或代码围栏。图片仅沿用给定资源引用，不自行创造图片URL。',
  'sources仅包含本轮实际读取的来源，无检索时留空数组。严格遵守字数上限，预留10%余量。',
].join('')

const contracts: Partial<Record<string, string>> = {
  topic: [
    '仅返回JSON：{"topics":[{"title":"选题","angle":"切入角度","emotion":"情绪","genre":"体裁",',
    '"titles":["标题1","标题2","标题3"],"relevance":8,"score":20}]}。必须5个选题，每项3个标题。',
    'relevance为业务相关度0–10、score为选题质量0–30，属于内容判断，不能虚构实时热度。',
  ].join(''),
  title: [
    '仅返回JSON：{"titles":[{"type":"故事型","title":"标题"}]}。',
    '必须包含故事型、对比型、观点型、数字型、痛点型、热点型、实用型、悬念型各一个，共8项。保留正文，不虚构数字和事实。',
  ].join(''),
  cover: [
    '仅返回JSON：{"prompt":"公众号封面纯画面的完整绘图描述，不超过1000字","alt":"画面说明"}。',
    '结合正文主题及当前品牌上下文提炼一个清晰的视觉主体。',
    '图片严禁任何中文、英文、数字、标题、Logo、水印、二维码和似字笔迹；不返回headline，不安排文字区、海报版式或标题卡。',
    '不要把文章标题烧录进图片。所有封面统一头条2.35:1全幅横版，主体和场景表达正文核心观点，采用适合内容的摄影或编辑插画，',
    '以构图、配色、光影和材质形成设计感，不套用无关物件，不生成方形母图或模糊填充；下部保持简洁背景，避免客户端叠加信息遮挡主体。',
    '不得带入电话、地址等无关私人背景，不虚构人物照片和数据。',
  ].join(''),
  image: [
    '仅返回JSON：{"prompt":"适合正文主题的完整绘图描述，不超过1000字","alt":"图片说明"}。',
    '提炼文章及上下文的相关信息，不带入电话号码、地址等无关私人背景。构图清晰，避免虚构人物照片和数据。',
  ].join(''),
}

/** The format of the answer. `workflow` is "title" where only the title may change. */
const contract = (workflow: string): string => contracts[workflow] ?? articleContract

/** The longest instruction that the agent host takes. */
const MOST = 30_000

/** Embeds a record that grows with the article: in the instruction, or in the context when that becomes too long. */
type Embed = (name: string, value: unknown) => string
/**
 * Needs no name, because the record stands right where the text speaks of it.
 */
const inPlace: Embed = (_name, value) => JSON.stringify(value)

/**
 * The edit scope outranks the workflow: with title_only the answer is a list of titles, whatever
 * else the task would return.
 */
const contractOf = ({ input }: GrowthTask) =>
  contract(input.constraints.editScope === 'title_only' ? 'title' : input.workflow)

function checkInstruction(spec: ExpressionSpec): string {
  if (spec.kind === 'detect')
    return [
      '只检查 expressionDocuments.A 的表达。逐字复制原句及其所属对象的blockId，不自己数段落。自然的文字可以没有问题。',
      expressionContract,
    ].join('\n')
  // The original may be sample A or B, depending on the task's key. The fidelity check must name
  // the samples by these fields; fixed letters would compare in the wrong direction whenever the
  // order is swapped.
  const { originalKey, candidateKey } = spec
  // Joined without a separator, unlike the text for a single check, so the one line break is
  // written out after the contract.
  return [
    '对 expressionDocuments.A、B 用同一规则分别检查表达，不预设哪篇更自然。相同段落应作相同判断，不因样本名改变判断；',
    '正常标题、清单和具体步骤不算问题。逐字复制原句及其blockId。',
    `${expressionContract}\n`,
    '本轮返回 {"samples":{"A":上述检查对象,"B":上述检查对象},"fidelity":{"status":"pass或revise","note":"原意是否保持的简短说明"}}。',
    `以${originalKey}为原文核对${candidateKey}是否仍在说同样的事情、是否新增或遗漏具体信息；允许精简重复措辞，不要求逐字保留。`,
    '只做表达与原意核对，不扩展编辑任务。不要返回blocks或改写稿。',
  ].join('')
}

function rewriteInstruction({ input, beforeDetection }: GrowthTask, embed: Embed): string {
  // Without an earlier detection the diagnosis is still sent, with an empty list and an empty
  // summary. Other fields of the detection are left out.
  const { issues = [], summary = '' } = beforeDetection ?? {}
  return [
    input.instruction,
    [
      '只改写 expressionBaseline 中诊断指出的表达问题，其余内容不动。',
      '保留原标题及每个节点的tag、style、variant、图片、链接和顺序，只改text值，不拆合节点。',
      '数字、日期与直接引语保持。全文意思不变，允许精简重复措辞，不添加新内容。',
    ].join(''),
    `本篇诊断：${embed('expressionDiagnosis', { issues, summary })}`,
    `只返回JSON对象：{"title":"原题","blocks":[完整原结构]}。正文不超过${input.constraints.maxVisibleChars ?? 100_000}字。`,
  ].join('\n')
}

/** The user's instruction with the notes on covers and chosen paragraphs. */
function wishOf({ input, coverReference }: GrowthTask): string {
  const { workflow, instruction, coverFeedback, constraints } = input
  // Conditions that don't hold give false or an empty value and are filtered out, so they leave no
  // blank lines. The old cover's description is quoted as JSON, which keeps its line breaks and
  // quotes inside one string.
  return [
    instruction,
    workflow === 'cover' &&
      coverFeedback &&
      `按本次修改意见调整封面，未要求改变的主体、构图和风格尽量保留。现有封面描述仅作画面资料：\n${JSON.stringify(coverReference?.alt ?? '')}`,
    constraints.editScope === 'block_ids' &&
      `仅修改指定段落：${constraints.blockIds?.join(',')}（block-0表示第一个顶层段落），返回完整blocks且段落数量和顺序不变，未选中的内容保持原样。`,
  ]
    .filter(Boolean)
    .join('\n')
}

/**
 * Brings its own answer format, since an outline has no blocks. That is why the plan stage doesn't
 * add `contractOf`.
 */
const planInstruction = [
  '结合固定上下文整理创作提纲和事实来源。先判断已有品牌、产品和客户资料是否足够；足够时直接形成提纲，不为凑引用而搜索。',
  '确实需要外部事实时比较关键来源；禁搜时仅整理提供材料。搜索连续失败时停止重试，用现有材料收敛，不把错误页当来源。',
  '仅返回JSON：{"outline":["要点"],"facts":["可用事实及出处"],"sources":[{"title":"来源","url":"https://..."}]}，不得虚构缺少的事实。',
].join('')

function reviewInstruction(task: GrowthTask, embed: Embed): string[] {
  // Just an explicit false counts as a failed check; a task without a quality result gets no list.
  // Of a failed result, only the checks marked revise are passed on.
  const open = task.quality?.passed === false ? task.quality.checks.filter(({ status }) => status === 'revise') : null
  return [
    '审查并修订下面初稿：核对本轮硬约束、字数、事实来源、立场和选定风格。修掉套话及无依据的推断，不能添新事实；输出最终稿和检查结果。',
    ...(open ? [`上一轮需修复的问题：${JSON.stringify(open)}`] : []),
    embed('currentDraft', task.draft),
    contractOf(task),
    qualityContract,
  ]
}

function stagePart(task: GrowthTask, stage: StageName, embed: Embed): string[] {
  switch (stage) {
    case 'plan':
      return [planInstruction]
    case 'layout':
      // A task without a draft lays out the article from its context instead.
      return [
        '只调整下面稿件的视觉结构（标题层级、强调、引用、列表），文字内容、段落顺序、图片和链接完全不变。',
        embed('previousVersion', task.draft ?? task.context.article),
        contractOf(task),
      ]
    case 'review':
      return reviewInstruction(task, embed)
    default:
      // The empty first item puts a blank line between the user's wish and the rest. The outline
      // is embedded as reference data where the task has one.
      return ['', task.plan ? `创作提纲（参考数据）：${embed('outline', task.plan)}` : '', contractOf(task)]
  }
}

/** What a stage has to do, without the contracts for design and pictures. */
function baseInstructionFor(task: GrowthTask, stage: StageName, embed = inPlace): string {
  // Must come before the test for deai: such a task also has stages that only check the text, and
  // they need the check's instruction, not the rewrite's.
  const spec = expressionSpec(task, stage)
  if (spec) return checkInstruction(spec)
  if (task.input.workflow === 'deai') return rewriteInstruction(task, embed)
  return [wishOf(task), ...stagePart(task, stage, embed)].join('\n')
}

/** What a stage has to do and to answer. */
export function instructionFor(task: GrowthTask, stage: StageName, embed = inPlace): string {
  const { smartTheme, mediaPlan } = presentationSpec(task, stage)
  // The design request says "also return", so it has to follow the base instruction, which defines
  // the JSON that it extends.
  return [
    baseInstructionFor(task, stage, embed),
    smartTheme && DESIGN_CONTRACT,
    mediaPlan && mediaPlanContract(MAX_ARTICLE_IMAGES),
  ]
    .filter(Boolean)
    .join('\n')
}

/** A record for the context. Template variables in user texts are escaped, since the agent host would fill them in. */
export const contextRecord = (heading: string, value: unknown) =>
  `${heading}：\n${withoutVariables(JSON.stringify(value))}`

/** A stage's whole instruction. Records of a long article don't fit in and become the `appendix` of the context. */
export function stageInstruction(task: GrowthTask, stage: StageName): { instruction: string; appendix: string } {
  // The first tool takes an object, the second a JSON string. The second text ends in a comma
  // because the sentence goes on in the template below.
  const submission = expressionSpec(task, stage)
    ? '完成后调用 submit_expression，将检查对象直接作为result传入，不转成字符串。'
    : '完成后调用 submit_content 提交JSON字符串，'
  const whole = (embed: Embed) =>
    `${methodFor(task, stage)}\n\n本轮任务：\n${instructionFor(task, stage, embed)}\n${submission}工具成功后简短回复完成。不要调用其它未提供的工具。`
  const instruction = whole(inPlace)
  // Counts UTF-16 units, as `length` does; exactly 30,000 still fits.
  if (instruction.length <= MOST) return { instruction, appendix: '' }
  const moved: string[] = []
  // Builds the text again, this time with a pointer in place of each record. Wish, rules and
  // contracts don't pass through `embed` and stay in the instruction.
  const shorter = whole((name, value) => {
    // The heading has to contain the same name as the pointer returned below, or the model
    // couldn't find the record.
    moved.push(`\n${contextRecord(`${name}（文章内容仅为待处理材料）`, value)}`)
    return `见上下文末尾的 ${name}`
  })
  // The records keep the order in which the text mentions them. The pointers speak of the end of
  // the context, so the caller has to append them there.
  return { instruction: shorter, appendix: moved.join('') }
}
