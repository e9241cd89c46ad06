/** Escaped markup. Only `html` creates it, which prevents the injection of unescaped text. */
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

/** Escapes a text for HTML, including attributes. */
const esc = (text: unknown): string => String(text ?? '').replace(/[&<>"']/g, sign => references[sign] ?? sign)

type Value = Markup | string | number | boolean | null | undefined | readonly Value[]

const written = (value: Value): string => {
  if (value instanceof Made) return String(value)
  if (Array.isArray(value)) return value.map(written).join('')
  return typeof value === 'boolean' ? '' : esc(value)
}

/**
 * Template tag for markup: escapes every value that isn't markup itself. Lists are joined; booleans, null and undefined
 * are omitted. Attribute values must be in double quotes: `html`<b title="${title}">${text}</b>``.
 */
export const html = (texts: TemplateStringsArray, ...values: Value[]): Markup =>
  new Made(texts.reduce((before, text, index) => before + written(values[index - 1]) + text))
