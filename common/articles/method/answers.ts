/*
 * Turns a model's raw text into typed results, or throws. `parseModelResult` strips the code
 * fence, parses the JSON and hands the object to the reader for its workflow; `readPlan` and
 * `readQuality` handle the outline and the review. Optional details are cut, defaulted or dropped,
 * while a missing core part fails the whole answer. Nothing is kept between calls.
 */
import { codePointLength, isFilledText, isRecord, type PlainRecord } from '../../checks.ts'
import { Failure } from '../../failure.ts'
import { plainText, visibleChars } from '../blocks.ts'
import { validateDesign } from '../design.ts'
import type { ArticleDraft, ArticleSource, Quality, QualityCheck } from '../tasks.ts'
import { safeUrl, validateBlocks } from '../validate.ts'
import { validateMediaPlan } from './media-plan.ts'
import type { ModelResult, PictureResult, PlanResult, Presentation, TitleResult, TopicResult } from './records.ts'

/** Removes the Markdown code fence that models like to put around JSON. */
const withoutFence = (answer: unknown) =>
  String(answer)
    .trim()
    .replace(/^```(?:json)?\s*/, '')
    .replace(/\s*```$/, '')

/** Parses a model's JSON answer. Anything but an object counts as an empty one. */
export function readModelJson(text: string): PlainRecord {
  // A list or a bare number is valid JSON and becomes `{}`, so the callers' own checks report what
  // is missing. Broken JSON throws here.
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : {}
  } catch (cause) {
    throw new Failure('生成内容格式不完整，请保留当前稿件后重试', { cause })
  }
}

/** Whether a text is meant as an answer, and not just said: it contains a JSON object. */
export function isModelAnswer(text: unknown): boolean {
  try {
    // `{}`, `[]` and a quoted string all end up without keys and so don't count as answers.
    return Object.keys(readModelJson(withoutFence(text))).length > 0
  } catch {
    return false
  }
}

/** A model's answer without the sources whose URL is refused. What can't be read stays as it is. */
export function keepSources(answer: string, isKept: (url: string) => boolean): string {
  if (!isModelAnswer(answer)) return answer
  const value = readModelJson(withoutFence(answer))
  const sources = rowsOf(value.sources)
  // Entries without a textual URL can't be judged here and stay; `sourcesOf` sorts them out later.
  const kept = sources.filter(source => !isRecord(source) || typeof source.url !== 'string' || isKept(source.url))
  // If nothing was refused, the answer is returned as it came, fence included. Otherwise it is
  // written anew as plain JSON.
  return kept.length === sources.length ? answer : JSON.stringify({ ...value, sources: kept })
}

type Limits = { maxVisibleChars?: number }

/**
 * Cuts by UTF-16 units, unlike the visible character limits, which count code points. Anything but
 * a string becomes empty.
 */
const text = (value: unknown, most: number) => (typeof value === 'string' ? value.slice(0, most) : '')
const isFilled = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''
const rowsOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
/**
 * Lets the readers destructure rows such as `null` without a crash; their missing fields are then
 * handled like any others.
 */
const recordOf = (value: unknown): PlainRecord => (isRecord(value) ? value : {})

/**
 * With a maximum of 10, 14 gives 10 and −1 gives 0, while '9' gives null. The check for finite
 * numbers matters even for JSON, where `1e999` parses to Infinity.
 */
const within = (value: unknown, most: number) =>
  typeof value === 'number' && Number.isFinite(value) ? Math.min(most, Math.max(0, value)) : null

function topicsOf({ topics }: PlainRecord): TopicResult {
  const rows = rowsOf(topics)
  // More than ten topics are refused, not cut.
  if (rows.length === 0 || rows.length > 10) throw new Failure('选题结果格式不完整')
  return {
    topics: rows.map(recordOf).map(row => {
      if (!isFilled(row.title)) throw new Failure('选题标题为空')
      return {
        title: text(row.title, 200),
        angle: text(row.angle, 800),
        emotion: text(row.emotion, 30),
        genre: text(row.genre, 30),
        relevance: within(row.relevance, 10),
        score: within(row.score, 30),
        titles: rowsOf(row.titles)
          .filter(title => typeof title === 'string')
          .slice(0, 3),
      }
    }),
  }
}

function titlesOf({ titles }: PlainRecord, { maxVisibleChars }: Limits): TitleResult {
  const rows = rowsOf(titles).map(recordOf)
  if (rows.length === 0) throw new Failure('标题结果不完整')
  // Every row is checked before the cut to eight, so a bad ninth title fails the answer too.
  const checked = rows.map(({ type, title }) => {
    // White space doesn't count towards the limit. A limit of 0 or none at all switches this check
    // off.
    if (!isFilled(title) || (maxVisibleChars && codePointLength(title.replace(/\s/g, '')) > maxVisibleChars))
      throw new Failure('标题不符合本次字数要求，请重试')
    return { type: typeof type === 'string' ? type : '', title: title.slice(0, 200) }
  })
  return { titles: checked.slice(0, 8) }
}

function pictureOf({ prompt, alt }: PlainRecord): PictureResult {
  // The prompt is required and never shortened, while a missing or empty `alt` gets a default.
  if (typeof prompt !== 'string' || prompt.length < 10 || prompt.length > 2000)
    throw new Failure('图片描述不完整，请重试')
  return { prompt, alt: text(alt, 200) || '文章配图' }
}

const sourcesOf = (value: unknown): ArticleSource[] =>
  rowsOf(value)
    .map(recordOf)
    .flatMap(({ title, url }) => {
      const address = safeUrl(url)
      return address && typeof title === 'string' ? [{ title: title.slice(0, 200), url: address }] : []
    })
    .slice(0, 20)

/** Whether an element has text of its own, where it would be lost: only text nodes have any. */
const losesText = (node: unknown): boolean =>
  isRecord(node) && (Boolean(node.tag && node.text) || rowsOf(node.children).some(losesText))

function articleOf(answer: PlainRecord, { maxVisibleChars }: Limits, asked: Partial<Presentation>): ArticleDraft {
  const { title } = answer
  // An empty title passes; just its type is checked.
  if (typeof title !== 'string' || !Array.isArray(answer.blocks)) throw new Failure('文章生成结果不完整')
  const blocks = validateBlocks(answer.blocks)
  // Searches the raw answer, because text beside a tag, as in `{"tag":"p","text":"一"}`, would no
  // longer be found in the validated blocks.
  if (answer.blocks.some(losesText))
    throw new Failure('生成内容有文字不在段落中，请保留当前稿件后重试', {
      cause: new Error('带tag的节点不能有text，文字须写进children：{"tag":"h2","children":[{"text":"标题"}]}'),
    })
  // Pictures give no plain text, so a body made of pictures alone counts as empty.
  if (!plainText(blocks)) throw new Failure('未生成正文，请保留原稿后重试')
  if (maxVisibleChars && visibleChars(blocks) > maxVisibleChars)
    throw new Failure('生成内容超过设置的字数，请缩短要求后重试')
  // `design` and `mediaPlan` are read if they were asked for; otherwise the draft lacks these
  // keys, even if the model sent them. The plan is checked against the validated blocks, since
  // `afterBlock` is an index into them.
  return {
    title: title.slice(0, 200),
    blocks,
    ...(asked.smartTheme && { design: validateDesign(answer.design) }),
    ...(asked.mediaPlan && { mediaPlan: validateMediaPlan(answer.mediaPlan, blocks, { count: asked.imageCount }) }),
    sources: sourcesOf(answer.sources),
  }
}

/** Validates the answer of a text stage. `workflow` is "title" if only the title may change. */
export function parseModelResult(
  answer: unknown,
  workflow: string,
  constraints: Limits = {},
  presentation: Partial<Presentation> = {},
): ModelResult {
  const value = readModelJson(withoutFence(answer))
  // Any other name, such as `write` or `rewrite`, is read as a whole article. `presentation`
  // matters in that case alone.
  switch (workflow) {
    case 'topic':
      return topicsOf(value)
    case 'title':
      return titlesOf(value, constraints)
    case 'image':
    case 'cover':
      return pictureOf(value)
    default:
      return articleOf(value, constraints, presentation)
  }
}

/** The outline from the answer of the stage "plan". */
export function readPlan(answer: unknown): PlanResult {
  const plan = readModelJson(withoutFence(answer))
  const { outline } = plan
  if (!Array.isArray(outline)) throw new Failure('创作提纲不完整')
  // Fields beside the outline are passed on unchecked, and an empty outline is accepted.
  return { ...plan, outline }
}

/** What the review of an article checks, with the labels for the user. */
export const QUALITY_CHECKS: Readonly<Record<QualityCheck['id'], string>> = {
  brand: '品牌契合',
  request: '需求核对',
  facts: '事实检查',
  expression: '表达质量',
  publication: '发布风险',
}

/**
 * A check added to the labels raises the number that `readQuality` demands, so `qualityContract`
 * must ask the model for it as well.
 */
const qualityIds = Object.keys(QUALITY_CHECKS) as QualityCheck['id'][]

/**
 * The ids and both status values must match what `checkOf` accepts, or every review fails.
 */
export const qualityContract = [
  '同时返回 quality:{"checks":[{"id":"brand","status":"pass","note":"具体检查结果"},',
  '{"id":"request","status":"pass","note":"具体检查结果"},{"id":"facts","status":"pass","note":"事实处理结果"},',
  '{"id":"expression","status":"pass","note":"具体修订结果"},',
  '{"id":"publication","status":"pass","note":"内容风险处理结果"}]}。',
  'status仅可为pass或revise，针对最终稿；仍需修复时用revise说明问题。',
].join('')

function checkOf(row: unknown): QualityCheck | null {
  const { id, status, note } = isRecord(row) ? row : {}
  // Searching the list also narrows the id to its type without a cast.
  const known = qualityIds.find(name => name === id)
  if (!known || (status !== 'pass' && status !== 'revise') || !isFilledText(note, 300)) return null
  return { id: known, status, note }
}

/** The five checks in the answer of the review stage. */
export function readQuality(answer: string): Quality {
  const { quality } = readModelJson(answer)
  const rows = isRecord(quality) && Array.isArray(quality.checks) ? quality.checks : []
  const checks = rows.map(checkOf).filter(check => check !== null)
  // The row count catches surplus rows; the set catches repeated and invalid ones. With `brand`
  // twice among five rows, just four ids are left and the review is refused.
  if (rows.length !== qualityIds.length || new Set(checks.map(({ id }) => id)).size !== qualityIds.length)
    throw new Failure('审稿检查项不完整，请补全五项检查结果')
  return { checks, passed: checks.every(({ status }) => status === 'pass') }
}
