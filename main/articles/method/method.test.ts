/*
 * Checks how a task's workflow and constraints become stages, frozen rules and instruction texts.
 * inputOf and taskOf build tasks with just enough data, and taskOf calls the real stagesFor and
 * snapshotMethod, so the tests see the rule texts in use. Many expected strings are fragments of
 * those Chinese texts, which means that rewording a prompt or rule can fail a test here although
 * no logic changed.
 */
import { expect, test } from 'vitest'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import type { GrowthConstraints, GrowthTaskInput, GrowthWorkflow } from '#common/articles/tasks.ts'
import type { GrowthTask } from '../task-records.ts'
import {
  abstractImages,
  expressionSpec,
  instructionFor,
  restoreImages,
  snapshotMethod,
  stageInstruction,
  stageKey,
  stagesFor,
} from './index.ts'
import { withoutFrontMatter } from './prompts.ts'

/**
 * The given constraints are spread last and so override the defaults: full scope, no pictures, no
 * search.
 */
const inputOf = (workflow: GrowthWorkflow, constraints: Partial<GrowthConstraints> = {}): GrowthTaskInput => ({
  workflow,
  inputMode: 'custom',
  accountId: null,
  sessionId: 'a',
  articleId: 'a',
  baseRevisionId: 'r',
  instruction: '写早餐',
  referenceText: '',
  referenceUrl: '',
  constraints: {
    allowSearch: false,
    factsPolicy: 'provided_and_cited_only',
    editScope: 'full',
    imagePolicy: 'off',
    ...constraints,
  },
})

const p = (text: string): ArticleBlock => ({ tag: 'p', children: [{ text }] })

/**
 * The method is frozen from `input` before `more` is spread over the task, so fields in `more`
 * don't alter the rules. The phase is the pipeline's first stage, which is why tests name the
 * stage they mean. The cast hides the task fields left out here; a test whose code reads one of
 * them has to pass it in `more`.
 */
function taskOf(input: GrowthTaskInput, { theme = 6, ...more }: Partial<GrowthTask> & { theme?: number } = {}) {
  const article = { revisionId: 'r', title: '旧稿', theme, blocks: [p('包子')] }
  const pipeline = stagesFor(input)
  const task = { key: 'k', input, pipeline, phase: pipeline[0], method: snapshotMethod(input, pipeline, article) }
  return { ...task, context: { article }, ...more } as unknown as GrowthTask
}

// The rows pin which condition wins. A partial scope beats both 深度 and 原生, so block_ids with 深度
// has no plan and title_only with 原生 has no review. layout and topic ignore the engine too.
test.each<[GrowthWorkflow, Partial<GrowthConstraints>, string]>([
  ['write', { engine: '深度', mode: '自由', aiLayout: true }, 'plan compose review layout'],
  ['rewrite', { mode: '自由' }, 'compose'],
  ['rewrite', { mode: '原生' }, 'compose review'],
  ['write', { editScope: 'block_ids', engine: '深度' }, 'compose'],
  ['rewrite', { editScope: 'title_only', mode: '原生' }, 'compose'],
  ['layout', { engine: '深度' }, 'layout'],
  ['deai', {}, 'detect_input compose audit_expression'],
  ['topic', { engine: '深度' }, 'compose'],
])('%s with %o runs %s', (workflow, constraints, stages) => {
  expect(stagesFor(inputOf(workflow, constraints)).join(' ')).toBe(stages)
})

test('a stage has one key for ever', () => {
  expect(stageKey('k', 'compose')).toBe(stageKey('k', 'compose'))
  // The key has the 8-4-4-4-12 shape of a UUID in lower-case hex.
  expect(stageKey('k', 'compose')).toMatch(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/)
  expect(stageKey('k', 'plan')).not.toBe(stageKey('k', 'compose'))
})

test('every section gets the rules that belong to it', () => {
  const style = { style: '故事叙述', category: '科普干货', stance: true }
  // Sections are re-keyed from stage to section name, so the expectations below read by kind of
  // rule. Insertion order is kept, and the deai case relies on it to check the order of the
  // stages' sections.
  const sections = (workflow: GrowthWorkflow, constraints = {}, theme = 6) => {
    const input = inputOf(workflow, { ...style, ...constraints })
    const { core, sections } = snapshotMethod(input, stagesFor(input), { theme })
    return { core, ...Object.fromEntries(Object.values(sections).map(({ name, text }) => [name, text])) }
  }
  const written = sections('write', {}, 17) as Record<string, string>
  // The `s` flag lets `.+` cross line breaks, so this also fixes the order: guidance, style,
  // stance, general layout rules, then the text of theme 17.
  expect(written.write).toMatch(/开头三句.+本篇文风「故事叙述」.+立场模式.+排版只使用语义区块.+竹韵/s)
  // A category is given, but the story style replaces it.
  expect(written.write).not.toContain('内容体裁')
  expect(written.core).toMatch(/^你在替一家小店.+中文文章编辑/s)
  const retitled = sections('rewrite', { editScope: 'title_only' }) as Record<string, string>
  expect(retitled.variants).toContain('本篇文风')
  expect(retitled.variants).not.toContain('排版只使用')
  expect(Object.keys(sections('deai'))).toEqual(['core', 'detect', 'edit', 'expression_audit'])
  expect(sections('cover')).toMatchObject({ core: expect.not.stringContaining('中文文章编辑') })
  // Only the leading block is front matter; a later `---` belongs to the text and stays.
  expect(withoutFrontMatter('---\nfor: a\n---\n\n文\n---\n')).toBe('文\n---')
})

test('design and media plan are asked for in every stage that returns the article, and only there', () => {
  // Both conditions for extra answers are met: theme 19 asks for a design, and search_or_generate
  // with full scope asks for a media plan.
  const input = inputOf('write', { engine: '深度', imagePolicy: 'search_or_generate' })
  const task = taskOf(input, { theme: 19, draft: { title: '早餐', blocks: [p('包子')], sources: [] } })
  // aiLayout is unset, so layout isn't in this task's pipeline, yet its instruction must ask for
  // both as well.
  for (const stage of ['compose', 'review', 'layout'] as const)
    expect(instructionFor(task, stage)).toMatch(/同时返回design:.+\n同时返回mediaPlan数组，安排1至6张/s)
  expect(instructionFor(task, 'plan')).not.toContain('同时返回')
})

test('the instruction says what this task is about', () => {
  const blocks = taskOf(inputOf('rewrite', { editScope: 'block_ids', blockIds: ['block-0', 'block-3'] }))
  expect(instructionFor(blocks, 'compose')).toContain('\n仅修改指定段落：block-0,block-3（')
  const cover = { ...inputOf('cover'), coverFeedback: '亮一点' }
  expect(instructionFor(taskOf(cover), 'compose')).toContain('现有封面描述仅作画面资料：\n""\n')

  const draft = { title: '早餐', blocks: [p('包子')], sources: [] }
  const first = taskOf(inputOf('write'), { draft })
  expect(instructionFor(first, 'review')).not.toContain('上一轮需修复的问题')
  // One check passes and one doesn't: the list expected below starts with facts, so a passed check
  // must not be sent back for repair.
  const checks = [
    { id: 'brand', status: 'pass', note: '好' },
    { id: 'facts', status: 'revise', note: '缺出处' },
  ] as const
  const repair = { ...first, quality: { checks: [...checks], passed: false } }
  expect(instructionFor(repair, 'review')).toContain('上一轮需修复的问题：[{"id":"facts",')
})

test('a check learns nothing of which text came first, and a rewrite gets only the rules it needs', () => {
  // The CRLF, the blank line and the padding test how the pasted text is split: the first block
  // must hold the bare sentence.
  const input = { ...inputOf('deai'), referenceText: '未来已来。\r\n\n 包子 ' }
  const draft = { title: '旧稿', blocks: [p('包子')], sources: [] }
  // Only the key differs between the samples, so it alone decides whether the original is A or B.
  // These five keys give both places; a new way of deriving the place may need other keys.
  const samples = ['k', 'a', 'd', 'e', 'f'].map(key =>
    expressionSpec(taskOf(input, { key, draft }), 'audit_expression'),
  )
  expect(new Set(samples.map(spec => spec?.kind === 'audit' && spec.originalKey))).toEqual(new Set(['A', 'B']))
  for (const spec of samples)
    if (spec?.kind === 'audit') expect(spec.documents[spec.originalKey].blocks[0]?.text).toBe('未来已来。')

  // slogan is found first and twice, yet each rule is expected once and stock_opening leads, so
  // neither order nor repeats come from the findings.
  const found = ['slogan', 'stock_opening', 'slogan'].map(ruleId => ({ ruleId }))
  const beforeDetection = { issues: found, summary: '' } as unknown as GrowthTask['beforeDetection']
  const { instruction } = stageInstruction(taskOf(input, { beforeDetection }), 'compose')
  // Cuts out the lines between the rules' heading and the next blank line; the rule's id stands
  // before the full-width bracket.
  const rules = instruction.split('本篇相关编辑规则：\n')[1]?.split('\n\n')[0]?.split('\n') ?? []
  expect(rules.map(rule => rule.split('（')[0])).toEqual(['stock_opening', 'slogan'])
  expect(instruction).toContain('正文不超过100000字')
})

test('a long draft moves behind the context, a short one stays in the instruction', () => {
  const review = (length: number) => {
    // The repeated piece has four characters, so 10,000 / 4 = 2,500 repeats give a text of exactly
    // 10,000. Its double braces serve the last check of this test.
    const draft = { title: '早餐', blocks: [p('{{好的'.repeat(length / 4))], sources: [] }
    return stageInstruction(taskOf(inputOf('write'), { draft }), 'review')
  }
  expect(review(10_000)).toMatchObject({ appendix: '', instruction: expect.stringContaining('{"title":"早餐"') })
  const { instruction, appendix } = review(30_000)
  // Shorter than the draft's text alone, so the draft can't be in the instruction as well as in
  // the appendix.
  expect(instruction.length).toBeLessThan(30_000)
  expect(instruction).toContain('见上下文末尾的 currentDraft\n仅返回JSON')
  expect(appendix).toMatch(/^\ncurrentDraft（[^）]+）：\n\{"title":"早餐"/)
  expect(appendix.includes('{{')).toBe(false)
})

test('the model never sees a picture, and only known references become pictures again', () => {
  // The same picture stands once inside a section and once at the top level: it must be found at
  // both depths, share one asset and come back in both places.
  const src = 'data:image/png;base64,AAAA'
  const img: ArticleBlock = { tag: 'img', src, alt: '包子' }
  const body: ArticleBlock[] = [{ tag: 'section', children: [img, p('一')] }, img]
  const { blocks, assets } = abstractImages(body)
  expect(JSON.stringify(blocks)).not.toContain('data:')
  expect(Object.keys(assets)).toHaveLength(1)
  expect(restoreImages(blocks, assets)).toEqual(body)
  // An address that isn't among the assets has to pass through unchanged.
  const unknown: ArticleBlock = { tag: 'img', src: 'https://a.invalid/b' }
  expect(restoreImages([unknown], assets)).toEqual([unknown])
})
