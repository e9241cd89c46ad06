/*
 * Tells the model which checks to return with a reviewed article, then reads them out of its
 * answer. An incomplete set throws instead of passing, so the result holds one valid row for each
 * id in `QUALITY_CHECKS`.
 */
import { isFilledText, isRecord } from '../../checks.ts'
import { Failure } from '../../failure.ts'
import type { Quality, QualityCheck } from '../tasks.ts'
import { readModelJson } from './model-json.ts'

/** What the review of an article looks at, with the words that the user reads. */
export const QUALITY_CHECKS: Readonly<Record<QualityCheck['id'], string>> = {
  brand: '品牌契合',
  request: '需求核对',
  facts: '事实检查',
  expression: '表达质量',
  publication: '发布风险',
}

const ids = Object.keys(QUALITY_CHECKS) as QualityCheck['id'][]

export const qualityContract = [
  '同时返回 quality:{"checks":[{"id":"brand","status":"pass","note":"具体检查结果"},',
  '{"id":"request","status":"pass","note":"具体检查结果"},{"id":"facts","status":"pass","note":"事实处理结果"},',
  '{"id":"expression","status":"pass","note":"具体修订结果"},',
  '{"id":"publication","status":"pass","note":"内容风险处理结果"}]}。',
  'status仅可为pass或revise，针对最终稿；仍需修复时用revise说明问题。',
].join('')

function checkOf(row: unknown): QualityCheck | null {
  const { id, status, note } = isRecord(row) ? row : {}
  const known = ids.find(name => name === id)
  // A note over the limit drops the row just as an unknown id does; `readQuality` then misses that
  // id.
  if (!known || (status !== 'pass' && status !== 'revise') || !isFilledText(note, 300)) return null
  return { id: known, status, note }
}

/** The five checks that come with a reviewed article. */
export function readQuality(answer: string): Quality {
  const { quality } = readModelJson(answer)
  const rows = isRecord(quality) && Array.isArray(quality.checks) ? quality.checks : []
  const checks = rows.map(checkOf).filter(check => check !== null)
  // Both counts are needed: six rows with one invalid still give five ids, and five rows with
  // "brand" twice give only four.
  if (rows.length !== ids.length || new Set(checks.map(({ id }) => id)).size !== ids.length)
    throw new Failure('审稿检查项不完整，请补全五项检查结果')
  return { checks, passed: checks.every(({ status }) => status === 'pass') }
}
