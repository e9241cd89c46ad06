/*
 * Defines what a card request may contain and checks parsed JSON against it. The tables of
 * layouts, themes and text lengths drive the checks and also supply the types, so a new layout or
 * theme needs just its row. `validateCard` throws at the first broken rule. Of the paths it checks
 * type and ending; where they lead is tested by the renderer.
 */
import { codePointLength, hasOnly, isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'

/** Width and height in pixels. */
export const layouts = { square: [1080, 1080], portrait: [1080, 1440], story: [1080, 1920] } as const

export const themes = {
  warm: { background: '#fff5e8', ink: '#352313', accent: '#b94718', panel: '#ffdfb6' },
  fresh: { background: '#eff8f4', ink: '#153d32', accent: '#16755b', panel: '#cceadb' },
  dark: { background: '#171d2a', ink: '#ffffff', accent: '#ffd48c', panel: '#2c3446' },
} as const

/** The maximum length of each text. */
const texts = { title: 32, subtitle: 80, badge: 16, price: 24, footer: 80 } as const
type CardText = keyof typeof texts

export type CardRequest = { [name in CardText]?: string } & {
  title: string
  layout: keyof typeof layouts
  theme: keyof typeof themes
  outputPath: string
  imagePath?: string
}

/**
 * Own keys only: "toString" would otherwise be found on the table's prototype.
 */
const isOneOf = (table: object, value: unknown) => typeof value === 'string' && Object.hasOwn(table, value)

/** An agent's request file, with defaults for layout and theme. */
export function validateCard(input: unknown): CardRequest {
  if (!isRecord(input)) throw new Failure('图片参数无效')
  if (!hasOnly(input, [...Object.keys(texts), 'imagePath', 'layout', 'theme', 'outputPath']))
    throw new Failure('图片参数含未知字段')
  for (const name of ['title', 'subtitle', 'badge', 'price', 'footer'] as const) {
    const text = input[name]
    // Missing and empty texts pass, null doesn't. Length is counted in code points, so an emoji
    // made of several of them counts several times.
    if (text !== undefined && (typeof text !== 'string' || codePointLength(text) > texts[name]))
      throw new Failure(`${name} 超出长度或不是文字`)
  }
  // The loop lets a missing title through, so it is required here; one of spaces alone is refused
  // too.
  if (typeof input.title !== 'string' || !input.title.trim()) throw new Failure('请提供标题')
  // Defaults replace undefined only: a `layout` of null stays null and is refused below.
  const { layout = 'square', theme = 'warm', outputPath, imagePath } = input
  if (!isOneOf(layouts, layout) || !isOneOf(themes, theme)) throw new Failure('不支持的画幅或主题')
  if (typeof outputPath !== 'string' || !/\.png$/i.test(outputPath)) throw new Failure('输出必须为 PNG 文件路径')
  if (imagePath !== undefined && typeof imagePath !== 'string') throw new Failure('图片路径无效')
  return { ...input, layout, theme } as CardRequest
}
