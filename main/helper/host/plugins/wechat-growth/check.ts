import type { GrowthHostAsk } from '#common/agent/article-request.ts'
import {
  parseExpression,
  parseModelResult,
  protectExpression,
  readPlan,
  readQuality,
  sameText,
} from '#common/articles/method/index.ts'
import { picturesOf } from '#common/articles/stored-pictures.ts'
import type { ArticleDraft } from '#common/articles/tasks.ts'
import { Failure } from '#common/failure.ts'

/** Compares pages without query and fragment, which models drop or add. */
const placeOf = (address: string) => {
  if (!URL.canParse(address)) return address
  const { host, pathname } = new URL(address)
  return host + pathname.replace(/\/$/, '')
}
const addresses = /https?:\/\/[^\s"'<>\\，。；、（）“”【】]+/g
const placesIn = (text: string) =>
  (text.match(addresses) ?? []).map(address => placeOf(address.replace(/[).\]]+$/, '')))

function checkArticle(article: ArticleDraft, request: GrowthHostAsk, read: () => string): void {
  const { instruction, context, referenceUrl, resultSpec: spec } = request
  if (spec?.expressionSource) protectExpression(spec.expressionSource, article, spec.constraints)
  const { previous } = spec ?? {}
  if (previous?.blocks.length && (article.title !== previous.title || !sameText(previous.blocks, article.blocks)))
    throw new Failure('排版改变了正文内容：标题、文字、段落划分、图片和链接必须与给定稿件完全一致')

  const invented = picturesOf(article.blocks).filter(src => !context.includes(src) && !instruction.includes(src))
  if (invented.length) throw new Failure(`图片只能沿用资料中给出的引用，请去掉：${invented.join('、')}`)

  if (!article.sources.length) return
  const known = new Set([
    ...[referenceUrl, ...(spec?.sourceUrls ?? [])].map(placeOf),
    ...[context, instruction, read()].flatMap(placesIn),
  ])
  const unread = article.sources.filter(({ url }) => !known.has(placeOf(url)))
  if (unread.length)
    throw new Failure(`sources只能包含实际读取过的页面，请去掉：${unread.map(({ url }) => url).join('、')}`)
}

/**
 * Validates an answer by all rules of the article engine, while the model can still correct it; throws what is wrong.
 * `read` is the material from the searches and pages of this turn.
 */
export function checkContent(answer: string, request: GrowthHostAsk, read: () => string): void {
  const { resultSpec: spec } = request
  if (!spec) return
  if (spec.expression) throw new Failure('本轮只做表达检查，请改用 submit_expression 提交检查对象')
  if (spec.phase === 'plan') return void readPlan(answer)
  if (spec.qualityRequired) readQuality(answer)
  const result = parseModelResult(answer, spec.workflow, spec.constraints, spec.presentation)
  if ('blocks' in result) checkArticle(result, request, read)
}

export function checkExpression(result: unknown, { resultSpec: spec }: GrowthHostAsk): void {
  if (!spec?.expression) throw new Failure('本轮需要的是内容，请改用 submit_content 提交JSON字符串')
  parseExpression(JSON.stringify(result), spec.expression)
}
