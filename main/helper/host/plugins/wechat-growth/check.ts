import { addressesIn, pageOf } from '#common/agent/addresses.ts'
import type { GrowthHostAsk, GrowthResultSpec } from '#common/agent/article-request.ts'
import {
  parseExpression,
  parseModelResult,
  protectExpression,
  readPlan,
  readQuality,
  withinScope,
} from '#common/articles/method/index.ts'
import type { ArticleDraft } from '#common/articles/tasks.ts'
import { Failure } from '#common/failure.ts'

/** A page without its query, which models drop. */
const placeOf = (page: string) => {
  const url = URL.parse(page)
  return url ? url.host + url.pathname.replace(/\/$/, '') : page
}

/**
 * The program itself opens a source, for its screenshot, and later stages take a plan's addresses as given. One that is
 * made up, if only in its query, could carry away the shop's data.
 */
function checkSources(urls: readonly string[], request: GrowthHostAsk, spec: GrowthResultSpec, read: () => string) {
  if (!urls.length) return
  const { instruction, context, referenceUrl } = request
  const known = new Set([
    ...[referenceUrl, ...spec.sourceUrls].map(pageOf),
    ...[context, instruction, read()].flatMap(text => [...addressesIn(text)]),
  ])
  const places = new Set([...known].map(page => page && placeOf(page)))
  const isKnown = (url: string) => known.has(pageOf(url)) || (places.has(placeOf(url)) && !URL.parse(url)?.search)
  const unread = urls.filter(url => !isKnown(url))
  if (unread.length)
    throw new Failure('参考资料包含没有读取过的页面，请重试', {
      cause: new Error(`sources只能包含实际读取过的页面，网址要一字不差，请去掉：${unread.join('、')}`),
    })
}

function checkArticle(article: ArticleDraft, request: GrowthHostAsk, spec: GrowthResultSpec, read: () => string): void {
  if (spec.expressionSource) protectExpression(spec.expressionSource, article, spec.constraints)
  const { sources } = withinScope(article, spec)
  const urls = sources.map(({ url }) => url)
  checkSources(urls, request, spec, read)
}

/**
 * Validates an answer by all rules of the article engine, while the model can still correct it; throws what is wrong.
 * `read` is the material from the searches and pages of this turn.
 */
export function checkContent(answer: string, request: GrowthHostAsk, read: () => string): void {
  if (request.resultSpec) checkAnswer(answer, request, request.resultSpec, read)
}

function checkAnswer(answer: string, request: GrowthHostAsk, spec: GrowthResultSpec, read: () => string): void {
  if (spec.expression) throw new Failure('本轮只做表达检查，请改用 submit_expression 提交检查对象')
  if (spec.phase === 'plan') {
    readPlan(answer)
    return void checkSources([...addressesIn(answer)], request, spec, read)
  }
  if (spec.qualityRequired) readQuality(answer)
  const result = parseModelResult(answer, spec.workflow, spec.constraints, spec.presentation)
  if ('blocks' in result) checkArticle(result, request, spec, read)
}

export function checkExpression(result: unknown, { resultSpec: spec }: GrowthHostAsk): void {
  if (!spec?.expression) throw new Failure('本轮需要的是内容，请改用 submit_content 提交JSON字符串')
  parseExpression(JSON.stringify(result), spec.expression)
}
