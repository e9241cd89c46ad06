/*
 * Runs the article engine's parsers over a submitted answer only to have them throw; nothing
 * parsed is returned. The result spec picks the rules, and each of the two entry points turns away
 * work that belongs to the other submit tool.
 */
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

function checkArticle(article: ArticleDraft, spec: GrowthResultSpec): void {
  if (spec.expressionSource) protectExpression(spec.expressionSource, article, spec.constraints)
  withinScope(article, spec)
}

/** Validates an answer by all rules of the article engine, while the model can still correct it; throws what is wrong. */
export function checkContent(answer: string, { resultSpec: spec }: GrowthHostAsk): void {
  // A request without a spec has no rules to break, so its answer passes.
  if (!spec) return
  if (spec.expression) throw new Failure('本轮只做表达检查，请改用 submit_expression 提交检查对象')
  if (spec.phase === 'plan') return void readPlan(answer)
  if (spec.qualityRequired) readQuality(answer)
  const result = parseModelResult(answer, spec.workflow, spec.constraints, spec.presentation)
  // Scope and protected wording concern only results with `blocks`; for other shapes the parse is
  // the whole check.
  if ('blocks' in result) checkArticle(result, spec)
}

export function checkExpression(result: unknown, { resultSpec: spec }: GrowthHostAsk): void {
  if (!spec?.expression) throw new Failure('本轮需要的是内容，请改用 submit_content 提交JSON字符串')
  // The tool hands over an object, while the parser reads text.
  parseExpression(JSON.stringify(result), spec.expression)
}
