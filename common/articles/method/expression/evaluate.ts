/*
 * Scores one text by the passages that a model objected to. evaluateExpression sorts the raw
 * issues, checkIssue validates each and has locate resolve its quotes to positions, and a counter
 * shared by all issues of the run credits every character once. dimensionOf then turns the covered
 * share into points, limited by severity, and the sum is the score. The sorting must come before
 * the counting, because the first issue to cite a character keeps it.
 */
import { isFilledText, isRecord, isWhole, type PlainRecord } from '../../../checks.ts'
import { Failure } from '../../../failure.ts'
import type { ExpressionIssue, ExpressionReport } from '../../tasks.ts'
import { repeatedPatterns } from './policy.ts'
import type { ExpressionDocument, ExpressionPolicy, ExpressionRule, Severity } from './records.ts'

type Location = ExpressionIssue['locations'][number]

/** Where the quote stands, from left to right and without overlap. */
export function occurrencesOf(text: string, quote: string): number[] {
  // Needs a quote that isn't empty, since the step is its length. The index of a position in this
  // list is the occurrence by which citations refer to it.
  const found: number[] = []
  for (let at = text.indexOf(quote); at >= 0; at = text.indexOf(quote, at + quote.length)) found.push(at)
  return found
}

function strayQuote({ blocks }: ExpressionDocument, blockId: string, quote: string): Failure {
  const holders = blocks.filter(({ text }) => text.includes(quote)).map(block => block.blockId)
  const advice = holders.length
    ? `此原句实际位于${holders.join('、')}，请修正段落标识。`
    : '请从指定样本逐字复制，不要修改引文。'
  return new Failure(`表达检查引用了原文中不存在的句子（${blockId}：“${quote}”）。${advice}`)
}

/**
 * Resolves a citation in three steps, each with its own message: the block and the quote's form,
 * its presence in the block, then the occurrence. A quote needs two characters after trimming.
 */
function locate(citation: unknown, document: ExpressionDocument): Location {
  const { blockId, quote, occurrence = 0 } = isRecord(citation) ? citation : {}
  const block = document.blocks.find(known => known.blockId === blockId)
  if (!block || !isFilledText(quote, 240) || quote.trim().length < 2) throw new Failure('表达检查引用的段落或原句无效')
  const found = occurrencesOf(block.text, quote)
  if (found.length === 0) throw strayQuote(document, block.blockId, quote)
  // Without an occurrence the first match is meant. A number past the last match finds nothing and
  // is refused on the next line.
  const start = isWhole(occurrence) ? found[occurrence] : undefined
  if (start === undefined) throw new Failure('原句出现位置无效')
  return { blockId: block.blockId, quote, start, end: start + quote.length }
}

const samePlace = (a: Location, b: Location) => a.blockId === b.blockId && a.start === b.start && a.end === b.end
const apart = (a: Location, b: Location) => a.blockId !== b.blockId || a.end <= b.start || b.end <= a.start

type Found = Omit<ExpressionIssue, 'dimension' | 'covered'> & { rule: ExpressionRule }

/**
 * Throws on the first defect, which rejects the whole answer and not just this issue.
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
  // The issue itself is a citation, too, and goes first; its quote is the one that dimensionOf
  // shows as evidence.
  for (const citation of [issue, ...related]) {
    const location = locate(citation, document)
    if (!locations.some(known => samePlace(known, location))) locations.push(location)
  }
  const [first, ...others] = locations
  // For the patterns of repetition, some other place must lie apart from the first. The same quote
  // counts twice only if its occurrence or block differs.
  if (repeatedPatterns.includes(rule.id) && !others.some(other => first && apart(first, other)))
    throw new Failure('重复表达需要两处不同原句依据，单处不能判为重复')
  return { rule, ruleId: rule.id, severity, reason, suggestion, locations }
}

const isSeverity = (value: unknown, { severityCaps }: ExpressionPolicy): value is Severity =>
  typeof value === 'string' && Object.hasOwn(severityCaps, value)

/** The most serious first: it owns the characters that weaker issues cite, too. */
function inOrder(issues: readonly PlainRecord[], policy: ExpressionPolicy): PlainRecord[] {
  // Runs on unchecked input, so an unknown severity ranks as 0 here and is refused later.
  const cap = ({ severity }: PlainRecord) => (isSeverity(severity, policy) ? policy.severityCaps[severity] : 0)
  const compare = (a: unknown, b: unknown) => (String(a) < String(b) ? -1 : String(a) > String(b) ? 1 : 0)
  // Rule, block and quote break ties, so the order in the answer matters only between issues that
  // agree in all of these. toSorted leaves the given array as it is.
  return issues.toSorted(
    (a, b) =>
      cap(b) - cap(a) || compare(a.ruleId, b.ruleId) || compare(a.blockId, b.blockId) || compare(a.quote, b.quote),
  )
}

const isVisible = (character: string) => /\S/.test(character)

/** Counts what each issue adds to the text covered by those before it. */
function createCoverage({ blocks }: ExpressionDocument) {
  // The flags persist between calls, so a second call with the same location returns 0.
  const taken = new Map(blocks.map(({ blockId, text }) => [blockId, { text, owned: new Uint8Array(text.length) }]))
  return (locations: readonly Location[]) => {
    let covered = 0
    for (const { blockId, start, end } of locations) {
      const block = taken.get(blockId)
      for (let at = start; block && at < end; at++) {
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
  // Stays between 0 and 1, because no character is credited twice and both sides leave out
  // whitespace.
  const coverage = issues.reduce((sum, { covered }) => sum + covered, 0) / total
  const cap = Math.max(...issues.map(({ severity }) => policy.severityCaps[severity]))
  // Relies on ascending bands. 480 of 1000 characters is 0.48, beyond 0.4, so the last band gives
  // 25; if all issues are mild, the cap lowers that to 10.
  const band = policy.bands.find(known => coverage <= known.coverage) ?? policy.bands.at(-1)
  // The issues arrive sorted, so the three shown are the most severe.
  const evidence = issues
    .slice(0, 3)
    .map(({ locations, reason, suggestion }) => `“${locations[0]?.quote}”：${reason}；${suggestion}`)
    .join('\n')
  return { name, score: Math.min(cap, band?.score ?? 0), evidence }
}

/**
 * The score of a text, from the passages that the model cited. Every citation has to stand there word for word, and a
 * passage counts once however often it is reported.
 */
export function evaluateExpression(
  value: unknown,
  document: ExpressionDocument,
  policy: ExpressionPolicy,
): ExpressionReport {
  const { issues, summary } = isRecord(value) ? value : {}
  if (!Array.isArray(issues) || issues.length > (policy.maxIssues ?? 40) || !isFilledText(summary, 1000))
    throw new Failure('表达检查结果不完整，请提交原句依据和建议')

  const records = issues.map((issue): PlainRecord => (isRecord(issue) ? issue : {}))
  const coverage = createCoverage(document)
  // checkIssue runs over the full list before the first character is credited. An issue whose
  // characters are all taken gets 0 and leaves the report.
  const scored = inOrder(records, policy)
    .map(issue => checkIssue(issue, document, policy))
    .map(({ rule, ...issue }): ExpressionIssue => {
      const dimension = policy.dimensions[rule.dimension] ?? ''
      return { ...issue, dimension, covered: coverage(issue.locations) }
    })
    .filter(({ covered }) => covered > 0)

  const total = Math.max(1, document.blocks.map(({ text }) => text.replace(/\s/g, '')).join('').length)
  // Dimensions without issues stay in the report with a score of 0, so their positions match the
  // policy's.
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
