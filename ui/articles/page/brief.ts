import { type ArticleMessage, type GrowthWriting, MOST_WRITING } from '#common/articles/records.ts'
import type { GrowthTaskRequest, GrowthTopic, GrowthWorkflow } from '#common/articles/tasks.ts'
import { codePointLength } from '#common/checks.ts'

/** The writing settings, which are stored with their article. */
export type WriterSettings = Required<GrowthWriting>

export const briefTabs: readonly string[] = ['AI 选题', '自定义', '文章仿写']
export const articleLengths = ['长文', '短文', '自定义'] as const
export const engines = ['快速', '深度'] as const
export const writingModes = ['原生', '自由'] as const

/** Target lengths in visible characters. */
export const LENGTH_PRESETS: Readonly<Record<string, number>> = { 长文: 1500, 短文: 1000 }
export const DEFAULT_CUSTOM_LENGTH = 1000
export const customLengths = { min: 100, max: 8000 }
export const isValidCustomLength = (length: number) =>
  Number.isInteger(length) && length >= customLengths.min && length <= customLengths.max

export const WRITING_STYLES = ['专业深度', '轻松口语', '故事叙述', '毒舌犀利', '职场老炮', '技术老炮', '温暖治愈']
export const recommendedStyle = '轻松口语'
export const CONTENT_CATEGORIES = ['科普干货', '故事叙事', '热点直击', '观点评论', '盘点清单', '情感共鸣']

const defaults: WriterSettings = {
  tab: 'AI 选题',
  remix: 'link',
  direction: '',
  title: '',
  angle: '',
  outline: '',
  reference: '',
  composer: '',
  style: recommendedStyle,
  category: '',
  length: '短文',
  customLength: DEFAULT_CUSTOM_LENGTH,
  engine: '快速',
  mode: '原生',
  立场: false,
  截图: false,
  智能配图: true,
  AI排版: false,
}

/** The settings stored with an article; missing or malformed ones get their defaults. */
export function writerSettings(stored: GrowthWriting | undefined): WriterSettings {
  const taken = Object.entries(defaults).map(([name, value]) => {
    const own = stored?.[name as keyof GrowthWriting]
    return [name, typeof own === typeof value ? own : value]
  })
  const settings = Object.fromEntries(taken) as WriterSettings
  return isValidCustomLength(settings.customLength) ? settings : { ...settings, customLength: DEFAULT_CUSTOM_LENGTH }
}

/** The length of a long text that the user pastes, and whether its end was left out. */
export const lengthNote = ({ length }: string, unit: string) =>
  `${length} ${unit}${length < MOST_WRITING ? '' : '，已到上限，后面的内容没有放进来'}`

const filled = (...texts: string[]) => texts.some(text => text.trim() !== '')

type Brief = Pick<WriterSettings, 'tab' | 'title' | 'angle' | 'outline' | 'composer' | 'reference'>

/** Whether the fields of the selected tab contain enough to start writing. */
export function writerReady({ tab, title, angle, outline, composer, reference }: Brief): boolean {
  if (tab === '文章仿写') return filled(reference)
  return tab === '自定义' ? filled(title, angle, outline, composer) : filled(title, composer)
}

export type GrowthTaskOptions = {
  workflow: GrowthWorkflow
  /** The instruction of a fixed action, such as "new cover"; otherwise it is built from the settings. */
  instruction?: string
  /** The user's change request for the cover. */
  coverFeedback?: string
  /** The number in the field of the custom length, valid or not. */
  customLength: number
  settings: WriterSettings
  topics: readonly GrowthTopic[]
  selectedTopic: GrowthTopic | null
  /** The text to work on in the de-AI tool ("降AI味"); undefined in the write view. */
  sourceText?: string
  /** The open article's length in visible characters. */
  bodyWords: number
  /** Restricts the change to these blocks. */
  selectedBlocks?: string[]
}

const layout = /排版|配色/
const textStays = /(?:正文|文字|内容)(?:保持)?不[动变]|保留(?:原文|正文)|只(?:改|调整|做)(?:排版|配色)/

/** Whether the instruction asks only for another layout and leaves the text unchanged. */
const isLayoutOnly = (instruction: string) => layout.test(instruction) && textStays.test(instruction)

const line = (label: string, text: string | undefined) => text && label + text

const instructionLabel = '补充要求：'

/** Whether the last completed request is the one that still stands in the composer. */
export function isCompletedRequest(messages: readonly ArticleMessage[], composer = ''): boolean {
  const instruction = composer.trim()
  const done = messages.findLast(({ role }) => role === 'user')?.content ?? ''
  return instruction !== '' && (done === instruction || done.endsWith(instructionLabel + instruction))
}

/** The suggestion that this title belongs to. */
export const topicWith = (title: string, topics: readonly GrowthTopic[] = []) =>
  topics.find(each => each.title === title || each.titles.includes(title))

function briefLines({ settings, topics, selectedTopic }: GrowthTaskOptions) {
  const { tab, title, angle, outline } = settings
  if (tab === '自定义') return [title, line('切入角度：', angle), line('内容大纲：', outline)]
  const topic = selectedTopic ?? topicWith(title, topics)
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
  return [...briefLines(options), line(instructionLabel, composer)].filter(Boolean).join('\n')
}

function lengthLimit({ settings, customLength, bodyWords, sourceText }: GrowthTaskOptions, isWriting: boolean): number {
  if (isWriting) return settings.length === '自定义' ? customLength : (LENGTH_PRESETS[settings.length] ?? 1500)
  const words = sourceText === undefined ? bodyWords : codePointLength(sourceText.replace(/\s/g, ''))
  return Math.min(100_000, Math.max(1500, Math.ceil(words * 1.5)))
}

/** Builds the request for a generation from the settings; throws if something is missing. */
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
      // The article service still honours an instruction that forbids searching.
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
