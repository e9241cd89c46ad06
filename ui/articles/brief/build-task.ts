import type { ArticleMessage } from '#common/articles/records.ts'
import type { GrowthTaskRequest, GrowthTopic, GrowthWorkflow } from '#common/articles/tasks.ts'
import { codePointLength } from '#common/checks.ts'
import { isValidCustomLength, LENGTH_PRESETS, type WriterSettings } from './settings.ts'

export type GrowthTaskOptions = {
  workflow: GrowthWorkflow
  /** What the action asks for by itself; without it the writer's fields speak. */
  instruction?: string
  /** What the user wants changed in the cover. */
  coverFeedback?: string
  /** The number that stands in its field now, valid or not. */
  customLength: number
  settings: WriterSettings
  topics: readonly GrowthTopic[]
  selectedTopic: GrowthTopic | null
  /** The text of the de-AI tool that this is about; none in the write view. */
  sourceText?: string
  /** The visible characters of the open article. */
  bodyWords: number
  /** The paragraphs that alone may change. */
  selectedBlocks?: string[]
}

const layout = /排版|配色/
const textStays = /(?:正文|文字|内容)(?:保持)?不[动变]|保留(?:原文|正文)|只(?:改|调整|做)(?:排版|配色)/

/** Whether the words ask for another look and leave the text alone. */
const isLayoutOnly = (instruction: string) => layout.test(instruction) && textStays.test(instruction)

const line = (label: string, text: string | undefined) => text && label + text

const wishLabel = '补充要求：'

/** Whether the last thing that was done for the article is what the composer asks for. */
export function isDoneWish(messages: readonly ArticleMessage[], composer = ''): boolean {
  const wish = composer.trim()
  const done = messages.findLast(({ role }) => role === 'user')?.content ?? ''
  return wish !== '' && (done === wish || done.endsWith(wishLabel + wish))
}

function briefLines({ settings, topics, selectedTopic }: GrowthTaskOptions) {
  const { tab, title, angle, outline } = settings
  if (tab === '自定义') return [title, line('切入角度：', angle), line('内容大纲：', outline)]
  const topic = selectedTopic ?? topics.find(each => each.title === title || each.titles.includes(title))
  return [
    title || topic?.title,
    line('切入角度：', topic?.angle),
    line('读者感受：', topic?.emotion),
    line('文章体裁：', topic?.genre),
  ]
}

function instructionOf(options: GrowthTaskOptions, isWriting: boolean): string {
  const given = options.instruction?.trim()
  if (given) return given
  const composer = options.settings.composer.trim()
  if (!isWriting) return composer
  return [...briefLines(options), line(wishLabel, composer)].filter(Boolean).join('\n')
}

function lengthLimit({ settings, customLength, bodyWords, sourceText }: GrowthTaskOptions, isWriting: boolean): number {
  if (isWriting) return settings.length === '自定义' ? customLength : (LENGTH_PRESETS[settings.length] ?? 1500)
  const words = sourceText === undefined ? bodyWords : codePointLength(sourceText.replace(/\s/g, ''))
  return Math.min(100_000, Math.max(1500, Math.ceil(words * 1.5)))
}

/** Puts what the writer's fields hold into the request for one generation; fails with what is missing. */
export function buildGrowthTask(options: GrowthTaskOptions): GrowthTaskRequest {
  const { workflow: wanted, settings, selectedBlocks = [] } = options
  const { tab, remix, reference, style, category, engine, mode } = settings
  const isWriting = wanted === 'write' || wanted === 'remix'
  if (isWriting && settings.length === '自定义' && !isValidCustomLength(options.customLength))
    throw new Error('请输入 100～8000 之间的整数字数')
  const instruction = instructionOf(options, isWriting)
  if (!instruction) throw new Error('请输入选题或写作要求')

  const isPart = selectedBlocks.length > 0
  const workflow = wanted === 'rewrite' && !isPart && isLayoutOnly(instruction) ? 'layout' : wanted
  const coverFeedback = workflow === 'cover' ? (options.coverFeedback?.trim() ?? '') : ''
  const fromLink = workflow === 'remix' && remix === 'link'
  const remixMode = fromLink ? 'remix_url' : 'remix_text'
  const writeMode = workflow === 'write' && tab === '自定义' ? 'custom' : 'ai_topic'
  return {
    workflow,
    inputMode: workflow === 'remix' ? remixMode : writeMode,
    instruction: coverFeedback ? `${instruction}\n本次封面修改意见：${coverFeedback}` : instruction,
    ...(coverFeedback && { coverFeedback }),
    referenceUrl: fromLink ? reference.trim() : '',
    referenceText: options.sourceText ?? (workflow === 'remix' && !fromLink ? reference : ''),
    constraints: {
      // The words of the instruction may still forbid it.
      allowSearch: true,
      maxVisibleChars: lengthLimit(options, isWriting),
      factsPolicy: 'provided_and_cited_only',
      editScope: workflow === 'title' ? 'title_only' : isPart ? 'block_ids' : 'full',
      ...(isPart && { blockIds: selectedBlocks }),
      imagePolicy: !isWriting ? 'existing_only' : settings.智能配图 ? 'search_or_generate' : 'off',
      aiLayout: settings.AI排版 && ['write', 'remix', 'rewrite'].includes(workflow),
      screenshot: isWriting && settings.截图,
      style,
      category,
      stance: settings.立场,
      engine,
      mode,
    },
  }
}
