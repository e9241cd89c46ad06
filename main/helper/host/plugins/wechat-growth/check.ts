import type { GrowthHostAsk, GrowthResultSpec } from '#common/agent/article-request.ts'
import {
  parseExpression,
  parseModelResult,
  protectExpression,
  readPlan,
  readQuality,
  urlsIn,
  withinScope,
} from '#common/articles/method/index.ts'
import type { ArticleDraft } from '#common/articles/tasks.ts'
import { Failure, messageOf } from '#common/failure.ts'

/** Compares pages without query and fragment, which models drop or add. */
const placeOf = (address: string) => {
  if (!URL.canParse(address)) return address
  const { host, pathname } = new URL(address)
  return host + pathname.replace(/\/$/, '')
}
const placesIn = (text: string) => urlsIn(text).map(placeOf)

function checkArticle(article: ArticleDraft, request: GrowthHostAsk, spec: GrowthResultSpec, read: () => string): void {
  const { instruction, context, referenceUrl } = request
  if (spec.expressionSource) protectExpression(spec.expressionSource, article, spec.constraints)
  const { sources } = withinScope(article, spec)
  if (!sources.length) return
  const known = new Set([
    ...[referenceUrl, ...spec.sourceUrls].map(placeOf),
    ...[context, instruction, read()].flatMap(placesIn),
  ])
  const unread = sources.filter(({ url }) => !known.has(placeOf(url)))
  if (unread.length)
    throw new Failure('参考资料包含没有读取过的页面，请重试', {
      cause: new Error(`sources只能包含实际读取过的页面，请去掉：${unread.map(({ url }) => url).join('、')}`),
    })
}

/** Adds the advice for the model on a line of its own, since the user reads the first one when all attempts fail. */
function withAdvice(error: unknown): Failure {
  const { cause } = error instanceof Error ? error : {}
  return new Failure(messageOf(error) + (cause instanceof Error ? `。\n${cause.message}` : ''))
}

/**
 * Validates an answer by all rules of the article engine, while the model can still correct it; throws what is wrong.
 * `read` is the material from the searches and pages of this turn.
 */
export function checkContent(answer: string, request: GrowthHostAsk, read: () => string): void {
  try {
    if (request.resultSpec) checkAnswer(answer, request, request.resultSpec, read)
  } catch (error) {
    throw withAdvice(error)
  }
}

function checkAnswer(answer: string, request: GrowthHostAsk, spec: GrowthResultSpec, read: () => string): void {
  if (spec.expression) throw new Failure('本轮只做表达检查，请改用 submit_expression 提交检查对象')
  if (spec.phase === 'plan') return void readPlan(answer)
  if (spec.qualityRequired) readQuality(answer)
  const result = parseModelResult(answer, spec.workflow, spec.constraints, spec.presentation)
  if ('blocks' in result) checkArticle(result, request, spec, read)
}

export function checkExpression(result: unknown, { resultSpec: spec }: GrowthHostAsk): void {
  if (!spec?.expression) throw new Failure('本轮需要的是内容，请改用 submit_content 提交JSON字符串')
  parseExpression(JSON.stringify(result), spec.expression)
}
