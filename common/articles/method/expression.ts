/*
 * Turns a model's answer about stock phrasing into scored reports. parseExpression reads the JSON
 * and either evaluates one text or audits two. An evaluation sorts the issues, ties each citation
 * to an exact position, counts the characters it newly covers, and turns the share per dimension
 * into points; a higher score means more to fix. An audit evaluates both samples, copies issues in
 * shared paragraphs across, and evaluates again. Invalid input throws a Failure, so one bad
 * citation rejects the whole answer.
 */
import { hasExactly, isFilledText, isRecord, isWhole, type PlainRecord } from '../../checks.ts'
import { Failure } from '../../failure.ts'
import type { ExpressionAudit, ExpressionIssue, ExpressionReport, Fidelity } from '../tasks.ts'
import { readModelJson } from './answers.ts'
import {
  type ExpressionDocument,
  type ExpressionPolicy,
  type ExpressionRule,
  type ExpressionSpec,
  repeatedPatterns,
  type SampleKey,
  type Severity,
} from './expression-policy.ts'

type Location = ExpressionIssue['locations'][number]

/** All positions of the quote, from left to right, not overlapping. */
function occurrencesOf(text: string, quote: string): number[] {
  // The quote must not be empty, or the search would never move on; locate sees to that. In 包子和包子
  // the quote 包子 gives [0, 3], while "aa" in "aaa" gives only [0].
  const found: number[] = []
  for (let at = text.indexOf(quote); at >= 0; at = text.indexOf(quote, at + quote.length)) found.push(at)
  return found
}

function missingQuote({ blocks }: ExpressionDocument, blockId: string, quote: string): Failure {
  // Looks for the quote in the other blocks, so the message can tell a wrong block id from a quote
  // that is nowhere in the text.
  const holders = blocks.filter(({ text }) => text.includes(quote)).map(block => block.blockId)
  const advice = holders.length
    ? `此原句实际位于${holders.join('、')}，请修正段落标识。`
    : '请从指定样本逐字复制，不要修改引文。'
  return new Failure(`表达检查引用了原文中不存在的句子（${blockId}：“${quote}”）。${advice}`)
}

function locate(citation: unknown, document: ExpressionDocument): Location {
  // occurrence counts from 0 and may be left out. A citation that isn't a record ends up without a
  // block id and fails below like an unknown block.
  const { blockId, quote, occurrence = 0 } = isRecord(citation) ? citation : {}
  const block = document.blocks.find(known => known.blockId === blockId)
  if (!block || !isFilledText(quote, 240) || quote.trim().length < 2) throw new Failure('表达检查引用的段落或原句无效')
  const found = occurrencesOf(block.text, quote)
  if (found.length === 0) throw missingQuote(document, block.blockId, quote)
  // An index beyond the last match gives undefined: with two matches, occurrence 2 is refused
  // instead of falling back to another place.
  const start = isWhole(occurrence) ? found[occurrence] : undefined
  if (start === undefined) throw new Failure('原句出现位置无效')
  // Positions are UTF-16 indexes into the block's text, and end is exclusive.
  return { blockId: block.blockId, quote, start, end: start + quote.length }
}

const samePlace = (a: Location, b: Location) => a.blockId === b.blockId && a.start === b.start && a.end === b.end
/**
 * Touching is still disjoint: 0 to 2 and 2 to 4 share no character.
 */
const areDisjoint = (a: Location, b: Location) => a.blockId !== b.blockId || a.end <= b.start || b.end <= a.start

type Found = Omit<ExpressionIssue, 'dimension' | 'covered'> & { rule: ExpressionRule }

/**
 * Validates one issue and resolves its citations. The issue's own quote is located first, so
 * locations[0] is the main passage and up to six related ones follow.
 */
function checkIssue(issue: PlainRecord, document: ExpressionDocument, policy: ExpressionPolicy): Found {
  const { ruleId, severity, reason, suggestion, related = [] } = issue
  const rule = policy.rules.find(({ id }) => id === ruleId)
  if (
    !rule ||
    !isSeverity(severity, policy) ||
    !isFilledText(reason, 500) ||
    !isFilledText(suggestion, 500) ||
    !Array.isArray(related) ||
    related.length > 6
  )
    throw new Failure('表达检查规则、程度或修改建议无效')
  const locations: Location[] = []
  for (const citation of [issue, ...related]) {
    const location = locate(citation, document)
    // Citing the same place again adds no location, so it can't serve as the second piece of
    // evidence for a repetition.
    if (!locations.some(known => samePlace(known, location))) locations.push(location)
  }
  const [first, ...others] = locations
  // One other place that is disjoint from the first is enough. Quotes at 0 to 3 and 1 to 4 overlap
  // and count as a single place.
  if (repeatedPatterns.includes(rule.id) && !others.some(other => first && areDisjoint(first, other)))
    throw new Failure('重复表达需要两处不同原句依据，单处不能判为重复')
  return { rule, ruleId: rule.id, severity, reason, suggestion, locations }
}

/**
 * Own keys only: with the in operator, an inherited name such as toString would pass as a
 * severity.
 */
const isSeverity = (value: unknown, { severityCaps }: ExpressionPolicy): value is Severity =>
  typeof value === 'string' && Object.hasOwn(severityCaps, value)

/** Sorted by severity, the worst first: characters that several issues cite count for the first one. */
function inOrder(issues: readonly PlainRecord[], policy: ExpressionPolicy): PlainRecord[] {
  // Sorting comes before validation, so fields may have any type here. An unknown severity sorts
  // last with 0, and checkIssue refuses it afterwards.
  const cap = ({ severity }: PlainRecord) => (isSeverity(severity, policy) ? policy.severityCaps[severity] : 0)
  // Compares by code unit, not by locale, so ties break the same way on every machine. The order
  // matters because it decides which issue gets the shared characters.
  const compare = (a: unknown, b: unknown) => (String(a) < String(b) ? -1 : String(a) > String(b) ? 1 : 0)
  return issues.toSorted(
    (a, b) =>
      cap(b) - cap(a) || compare(a.ruleId, b.ruleId) || compare(a.blockId, b.blockId) || compare(a.quote, b.quote),
  )
}

const isVisible = (character: string) => /\S/.test(character)

/** Counts the characters that each issue adds to what the issues before it cover. */
function createCoverage({ blocks }: ExpressionDocument) {
  // One flag per character of each block. The flags live as long as the returned function, so each
  // evaluation needs its own counter and has to call it in sorted order.
  const taken = new Map(blocks.map(({ blockId, text }) => [blockId, { text, owned: new Uint8Array(text.length) }]))
  return (locations: readonly Location[]) => {
    let covered = 0
    for (const { blockId, start, end } of locations) {
      const block = taken.get(blockId)
      for (let at = start; block && at < end; at++) {
        // Whitespace isn't counted, in line with the total that the coverage is divided by.
        if (block.owned[at] || !isVisible(block.text.charAt(at))) continue
        block.owned[at] = 1
        covered++
      }
    }
    return covered
  }
}

function dimensionOf(name: string, issues: readonly ExpressionIssue[], total: number, policy: ExpressionPolicy) {
  if (issues.length === 0) return { name, score: 0, evidence: '未发现需要修改的表达' }
  const coverage = issues.reduce((sum, { covered }) => sum + covered, 0) / total
  // The most severe issue sets the cap for its whole dimension. This needs at least one issue,
  // which the early return ensures.
  const cap = Math.max(...issues.map(({ severity }) => policy.severityCaps[severity]))
  // Takes the first band that is wide enough, so bands must be in ascending order. A coverage of
  // 0.03 passes 0.02 and lands in 0.08, for 10 points.
  const band = policy.bands.find(known => coverage <= known.coverage) ?? policy.bands.at(-1)
  const evidence = issues
    .slice(0, 3)
    .map(({ locations, reason, suggestion }) => `“${locations[0]?.quote}”：${reason}；${suggestion}`)
    .join('\n')
  return { name, score: Math.min(cap, band?.score ?? 0), evidence }
}

/**
 * Scores a text by the passages that the model cited. Each citation must match the text exactly, and a passage counts
 * only once, however many issues cite it.
 */
export function evaluateExpression(
  value: unknown,
  document: ExpressionDocument,
  policy: ExpressionPolicy,
): ExpressionReport {
  const { issues, summary } = isRecord(value) ? value : {}
  if (!Array.isArray(issues) || issues.length > (policy.maxIssues ?? 40) || !isFilledText(summary, 1000))
    throw new Failure('表达检查结果不完整，请提交原句依据和建议')

  // A malformed entry becomes an empty record, so it fails with a Failure in checkIssue and not
  // with a TypeError.
  const records = issues.map((issue): PlainRecord => (isRecord(issue) ? issue : {}))
  const coverage = createCoverage(document)
  // All issues are validated before any is counted. Those that add no visible character are
  // dropped, so they neither appear as evidence nor raise a cap.
  const scored = inOrder(records, policy)
    .map(issue => checkIssue(issue, document, policy))
    .map(({ rule, ...issue }): ExpressionIssue => {
      const dimension = policy.dimensions[rule.dimension] ?? ''
      return { ...issue, dimension, covered: coverage(issue.locations) }
    })
    .filter(({ covered }) => covered > 0)

  // At least 1, so a text without visible characters doesn't lead to a division by zero.
  const total = Math.max(1, document.blocks.map(({ text }) => text.replace(/\s/g, '')).join('').length)
  const dimensions = policy.dimensions.map(name =>
    dimensionOf(
      name,
      scored.filter(({ dimension }) => dimension === name),
      total,
      policy,
    ),
  )
  const score = dimensions.reduce((sum, dimension) => sum + dimension.score, 0)
  return { score, dimensions, summary, issues: scored, ruleVersion: policy.version }
}

type AuditSpec = Extract<ExpressionSpec, { kind: 'audit' }>

function checkAudit(answer: PlainRecord): { samples: Record<SampleKey, unknown>; fidelity: Fidelity } {
  const { blocks, title, samples, fidelity } = answer
  // Absent samples get the message about an incomplete answer below; samples with other keys than
  // A and B get the one about rewriting.
  const present = samples !== undefined && samples !== null
  if (blocks || title || (present && !hasExactly(samples, ['A', 'B'])))
    throw new Failure('复核只返回A、B检查结果，不得再次改稿')
  const { status, note } = isRecord(fidelity) ? fidelity : {}
  if (!isRecord(samples) || (status !== 'pass' && status !== 'revise') || !isFilledText(note, 1000))
    throw new Failure('请完成两篇表达检查和事实核对')
  return { samples: { A: samples.A, B: samples.B }, fidelity: { status, note } }
}

/** Issues in paragraphs that are the same in both samples, in the form of the model's answer. */
function sharedFindings({ issues }: ExpressionReport, own: ExpressionDocument, other: ExpressionDocument) {
  const textIn = ({ blocks }: ExpressionDocument, blockId: string) =>
    blocks.find(block => block.blockId === blockId)?.text ?? ''
  // Paragraphs are matched by block id and text, so one that moved to another index isn't shared.
  // An issue is carried over only if all its places are shared.
  return issues
    .filter(({ locations }) => locations.every(({ blockId }) => textIn(own, blockId) === textIn(other, blockId)))
    .map(({ ruleId, severity, reason, suggestion, locations }) => {
      // Turns the start back into an occurrence, which locate expects: start 3 for 包子 in 包子和包子
      // becomes 1. As the texts are equal, it points to the same place in the other sample.
      const [first, ...related] = locations.map(({ blockId, quote, start }) => ({
        blockId,
        quote,
        occurrence: occurrencesOf(textIn(own, blockId), quote).indexOf(start),
      }))
      return { ruleId, severity, reason, suggestion, ...first, related }
    })
}

/** Removes duplicates: the last one is kept, at the position of the first. */
function distinct(issues: readonly PlainRecord[]): PlainRecord[] {
  // A missing related list equals an empty one, so a finding from sharedFindings can match an
  // issue that the model sent without it.
  const keyOf = ({ ruleId, blockId, quote, related = [] }: PlainRecord) =>
    JSON.stringify([ruleId, blockId, quote, related])
  return [...new Map(issues.map(issue => [keyOf(issue), issue])).values()]
}

const issuesOf = (sample: unknown): PlainRecord[] =>
  isRecord(sample) && Array.isArray(sample.issues) ? sample.issues : []

function audit(answer: PlainRecord, { documents, policy, originalKey, candidateKey }: AuditSpec): ExpressionAudit {
  const { samples, fidelity } = checkAudit(answer)
  // Validates each sample against its own text, under the policy's own limit, before anything is
  // copied between them.
  const first = {
    A: evaluateExpression(samples.A, documents.A, policy),
    B: evaluateExpression(samples.B, documents.B, policy),
  }
  // A paragraph that both texts share must score the same in both, even if the model reported its issue in only one.
  const scored = (key: SampleKey, other: SampleKey) => {
    const issues = distinct([
      ...issuesOf(samples[key]),
      ...sharedFindings(first[other], documents[other], documents[key]),
    ])
    // Counts afresh from the raw issues, since the added ones can change who covers what. Two
    // lists of up to 40 can make 80, hence the higher limit.
    return evaluateExpression({ issues, summary: first[key].summary }, documents[key], { ...policy, maxIssues: 80 })
  }
  // Only here do the neutral keys A and B turn into before and after.
  return {
    beforeDetection: scored(originalKey, candidateKey),
    afterDetection: scored(candidateKey, originalKey),
    fidelity,
  }
}

/** Reads the answer of an expression check: a report on one text, or an audit of a text and its rewrite. */
export function parseExpression(answer: string, spec: Extract<ExpressionSpec, { kind: 'detect' }>): ExpressionReport
export function parseExpression(answer: string, spec: AuditSpec): ExpressionAudit
/**
 * For callers that don't know the kind of the spec; they have to tell the two results apart
 * themselves.
 */
export function parseExpression(answer: string, spec: ExpressionSpec): ExpressionReport | ExpressionAudit
export function parseExpression(answer: string, spec: ExpressionSpec): ExpressionReport | ExpressionAudit {
  const value = readModelJson(answer)
  return spec.kind === 'audit' ? audit(value, spec) : evaluateExpression(value, spec.documents.A, spec.policy)
}
