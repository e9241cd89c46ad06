/*
 * Reads the answer to an expression check and returns one report, or two for an audit of a text
 * and its rewrite. For an audit, checkAudit verifies the outer shape, each sample is evaluated
 * against its own text, and issues in paragraphs that both texts share are added to the other
 * sample before a second evaluation. The quotes and scores are handled by evaluateExpression,
 * whose failures pass through to the caller.
 */
import { hasExactly, isFilledText, isRecord, type PlainRecord } from '../../../checks.ts'
import { Failure } from '../../../failure.ts'
import type { ExpressionAudit, ExpressionReport, Fidelity } from '../../tasks.ts'
import { readModelJson } from '../model-json.ts'
import { evaluateExpression, occurrencesOf } from './evaluate.ts'
import type { ExpressionDocument, ExpressionSpec, SampleKey } from './records.ts'

type AuditSpec = Extract<ExpressionSpec, { kind: 'audit' }>

function checkAudit(answer: PlainRecord): { samples: Record<SampleKey, unknown>; fidelity: Fidelity } {
  const { blocks, title, samples, fidelity } = answer
  const present = samples !== undefined && samples !== null
  // Tests for truthy values, so even an empty blocks array is refused, while an empty title
  // passes.
  if (blocks || title || (present && !hasExactly(samples, ['A', 'B'])))
    throw new Failure('复核只返回A、B检查结果，不得再次改稿')
  const { status, note } = isRecord(fidelity) ? fidelity : {}
  if (!isRecord(samples) || (status !== 'pass' && status !== 'revise') || !isFilledText(note, 1000))
    throw new Failure('请完成两篇表达检查和事实核对')
  // Builds new objects, so extra fields in the verdict go no further.
  return { samples: { A: samples.A, B: samples.B }, fidelity: { status, note } }
}

/** What was found in paragraphs that the other sample has, too, cited as in an answer. */
function sharedFindings({ issues }: ExpressionReport, own: ExpressionDocument, other: ExpressionDocument) {
  const textIn = ({ blocks }: ExpressionDocument, blockId: string) =>
    blocks.find(block => block.blockId === blockId)?.text ?? ''
  return issues
    .filter(({ locations }) => locations.every(({ blockId }) => textIn(own, blockId) === textIn(other, blockId)))
    .map(({ ruleId, severity, reason, suggestion, locations }) => {
      // Reports store positions but answers cite occurrences, so each start is converted back. It
      // came from the same search, so it is always found.
      const [first, ...related] = locations.map(({ blockId, quote, start }) => ({
        blockId,
        quote,
        occurrence: occurrencesOf(textIn(own, blockId), quote).indexOf(start),
      }))
      return { ruleId, severity, reason, suggestion, ...first, related }
    })
}

/** Of equal findings the last stays, at the place of the first. */
function distinct(issues: readonly PlainRecord[]): PlainRecord[] {
  // Severity, reason and suggestion are left out of the key, so findings that differ only in these
  // count as equal.
  const keyOf = ({ ruleId, blockId, quote, related = [] }: PlainRecord) =>
    JSON.stringify([ruleId, blockId, quote, related])
  return [...new Map(issues.map(issue => [keyOf(issue), issue])).values()]
}

const issuesOf = (sample: unknown): PlainRecord[] =>
  isRecord(sample) && Array.isArray(sample.issues) ? sample.issues : []

function audit(answer: PlainRecord, { documents, policy, originalKey, candidateKey }: AuditSpec): ExpressionAudit {
  const { samples, fidelity } = checkAudit(answer)
  // Runs on both samples first, as each one's findings are needed to complete the other.
  const first = {
    A: evaluateExpression(samples.A, documents.A, policy),
    B: evaluateExpression(samples.B, documents.B, policy),
  }
  // A paragraph that both texts share can't read better in one of them, even if the judge noticed it only there.
  const scored = (key: SampleKey, other: SampleKey) => {
    const issues = distinct([
      ...issuesOf(samples[key]),
      ...sharedFindings(first[other], documents[other], documents[key]),
    ])
    // The merged list can hold two full samples of 40, so the limit is raised in a copy of the
    // policy.
    return evaluateExpression({ issues, summary: first[key].summary }, documents[key], { ...policy, maxIssues: 80 })
  }
  // The spec's keys decide which sample is the text before the rewrite; A isn't always the
  // original.
  return {
    beforeDetection: scored(originalKey, candidateKey),
    afterDetection: scored(candidateKey, originalKey),
    fidelity,
  }
}

/** What an expression check answered: the report of one text, or of a text and its rewrite. */
export function parseExpression(answer: string, spec: Extract<ExpressionSpec, { kind: 'detect' }>): ExpressionReport
export function parseExpression(answer: string, spec: AuditSpec): ExpressionAudit
export function parseExpression(answer: string, spec: ExpressionSpec): ExpressionReport | ExpressionAudit
export function parseExpression(answer: string, spec: ExpressionSpec): ExpressionReport | ExpressionAudit {
  const value = readModelJson(answer)
  // A check of a single text has its document under A.
  return spec.kind === 'audit' ? audit(value, spec) : evaluateExpression(value, spec.documents.A, spec.policy)
}
