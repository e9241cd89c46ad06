/** Markup that `html` made. Nothing else can make one, so no text becomes markup unseen. */
class Made {
  readonly #text: string
  constructor(text: string) {
    this.#text = text
  }
  toString() {
    return this.#text
  }
}
export type Markup = Made

const references: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

/** The text as it may stand in markup, in attributes too. */
const esc = (text: unknown): string => String(text ?? '').replace(/[&<>"']/g, sign => references[sign] ?? sign)

type Value = Markup | string | number | boolean | null | undefined | readonly Value[]

const written = (value: Value): string => {
  if (value instanceof Made) return String(value)
  if (Array.isArray(value)) return value.map(written).join('')
  return typeof value === 'boolean' ? '' : esc(value)
}

/**
 * The only way to markup: every value is escaped, unless it is markup itself. Lists are joined; false, true, null and
 * undefined leave nothing. Attribute values stand in double quotes: `html`<b title="${title}">${text}</b>``.
 */
export const html = (texts: TemplateStringsArray, ...values: Value[]): Markup =>
  new Made(texts.reduce((before, text, index) => before + written(values[index - 1]) + text))
