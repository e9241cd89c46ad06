import { type ArticleBlock, isText, plainText } from '#common/articles/blocks.ts'
import { type ExpressionSpec, parseExpression, protectExpression, sameText } from '#common/articles/method/index.ts'
import { picturesOf } from '#common/articles/stored-pictures.ts'
import type { GrowthResult } from '#common/articles/tasks.ts'
import { Failure } from '#common/failure.ts'
import { expressionSource, expressionSpec } from '../../method/index.ts'
import type { StagedTask } from '../../task-records.ts'
import { readText, selectedPlaces, shownBlocks } from './answers.ts'

export type CheckedResult = { result: GrowthResult; message: string }
type WithText = GrowthResult & { title: string; blocks: ArticleBlock[] }

/** The text that an expression check was about. */
export const checkedText = ({ input, context }: StagedTask) =>
  input.referenceText || plainText(context.article?.blocks ?? [])

/** The rewrite, once the judge has compared it with the text that it came from. */
function auditedRewrite(task: StagedTask, answer: string, spec: ExpressionSpec & { kind: 'audit' }): CheckedResult {
  const audit = parseExpression(answer, spec)
  const { fidelity, beforeDetection, afterDetection } = audit
  if (fidelity.status !== 'pass') throw new Failure(`改写未保持原意，原稿已保留：${fidelity.note}`)
  if (!task.draft) throw new Error('No rewrite to audit')
  protectExpression(expressionSource(task), task.draft, task.input.constraints)
  const lowered = afterDetection.score < beforeDetection.score
  return {
    result: { ...task.draft, ...audit, evaluatedInput: checkedText(task) },
    message: lowered ? '' : '改写已完成，本次机械表达评分未降低，请对比原文选择更自然的表达。',
  }
}

function answered(task: StagedTask, answer: string): CheckedResult {
  const spec = expressionSpec(task, task.phase)
  if (spec?.kind === 'audit') return auditedRewrite(task, answer, spec)
  if (spec) return { result: { ...parseExpression(answer, spec), evaluatedText: checkedText(task) }, message: '' }
  return { result: readText(task, answer), message: '' }
}

const withoutImages = (blocks: readonly ArticleBlock[]): ArticleBlock[] =>
  blocks.flatMap((block): ArticleBlock[] => {
    if (isText(block)) return [block]
    if (block.tag === 'img') return []
    return [block.children ? { ...block, children: withoutImages(block.children) } : block]
  })

/** Of a text that is only laid out anew, not a character may differ. */
function checkLayout(task: StagedTask, result: WithText): void {
  const earlier = task.draft ?? task.context.article
  if (!earlier?.blocks.length) return
  if (result.title !== earlier.title || !sameText(earlier.blocks, result.blocks))
    throw new Failure('排版改变了正文内容，原稿已保留')
}

/** The article as it was, with only the chosen paragraphs of the answer. */
function editedParagraphs(task: StagedTask, result: WithText, earlier: ArticleBlock[], wordsOnly: boolean): WithText {
  if (result.blocks.length !== earlier.length) throw new Failure('局部修改改变了段落数量，原稿已保留')
  const places = selectedPlaces(task)
  const blocks = earlier.flatMap((block, place) => {
    const edited = places.includes(place) && result.blocks[place]
    if (!edited) return [block]
    return wordsOnly ? withoutImages([edited]) : [edited]
  })
  return { ...result, blocks, title: task.context.article?.title ?? result.title }
}

function checkPictures(policy: string, earlier: ArticleBlock[], { blocks }: WithText): void {
  const own = picturesOf(earlier).sort()
  const shown = picturesOf(blocks).sort()
  if (policy === 'existing_only' && (own.length !== shown.length || own.some((src, at) => src !== shown[at])))
    throw new Failure('生成结果未保留原有图片，原稿已保留')
  // Pictures are made for an article, never taken from an address that the model names.
  if (shown.some(src => !own.includes(src))) throw new Failure('生成结果包含来源不明的图片，原稿已保留')
}

function checkedArticle(task: StagedTask, answer: WithText): WithText {
  const { workflow, constraints } = task.input
  if (task.phase === 'layout') checkLayout(task, answer)
  let result = { ...answer, blocks: shownBlocks(task, answer.blocks) }
  const wordsOnly = constraints.imagePolicy === 'off' && workflow !== 'deai'
  const earlier = shownBlocks(task, task.context.article?.blocks ?? [])
  // "不要配图" is said of the chosen paragraphs: the pictures elsewhere stay.
  if (constraints.editScope === 'block_ids') result = editedParagraphs(task, result, earlier, wordsOnly)
  else if (wordsOnly) result = { ...result, blocks: withoutImages(result.blocks) }
  if (constraints.imagePolicy !== 'off') checkPictures(constraints.imagePolicy, earlier, result)
  return result
}

const hasText = (result: GrowthResult): result is WithText => result.blocks !== undefined && result.title !== undefined

/** What a task's last stage has answered, held against everything that was asked of it. */
export function checkedResult(task: StagedTask, answer: string): CheckedResult {
  const { result, message } = answered(task, answer)
  return { result: hasText(result) ? checkedArticle(task, result) : result, message }
}
