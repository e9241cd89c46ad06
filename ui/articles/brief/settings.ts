/*
 * Defines the choices, limits and defaults of the writer's fields and turns a stored record, which
 * may be incomplete, into a full set of settings. writerSettings fills the gaps, and writerReady
 * judges from the fields whether there is enough to write from.
 */
import type { GrowthWriting } from '#common/articles/records.ts'

/** What the writer's fields hold. They are kept with their article. */
export type WriterSettings = Required<GrowthWriting>

export const briefTabs: readonly string[] = ['AI 选题', '自定义', '文章仿写']
export const articleLengths = ['长文', '短文', '自定义'] as const
export const engines = ['快速', '深度'] as const
export const writingModes = ['原生', '自由'] as const

/** In visible characters. */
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

/** The settings of an article; what it doesn't have, or has in a wrong form, is as in a new one. */
export function writerSettings(stored: GrowthWriting | undefined): WriterSettings {
  // Goes by the names in defaults, so a stored field that has no default is dropped. Only the
  // typeof is compared: an unknown string still passes as length, and buildGrowthTask then falls
  // back to 1500.
  const taken = Object.entries(defaults).map(([name, value]) => {
    const own = stored?.[name as keyof GrowthWriting]
    return [name, typeof own === typeof value ? own : value]
  })
  const settings = Object.fromEntries(taken) as WriterSettings
  // The typeof check lets through numbers such as 50 or 100.5; they become 1000 here.
  return isValidCustomLength(settings.customLength) ? settings : { ...settings, customLength: DEFAULT_CUSTOM_LENGTH }
}

const filled = (...texts: string[]) => texts.some(text => text.trim() !== '')

type Brief = Pick<WriterSettings, 'tab' | 'title' | 'angle' | 'outline' | 'composer' | 'reference'>

/** Whether there is anything to write from. */
export function writerReady({ tab, title, angle, outline, composer, reference }: Brief): boolean {
  // A remix needs its reference text or link; words in the composer alone don't make it ready.
  if (tab === '文章仿写') return filled(reference)
  return tab === '自定义' ? filled(title, angle, outline, composer) : filled(title, composer)
}
