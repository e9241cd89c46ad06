/*
 * Parses the stored emoji rows into categories when the module loads, and filters them by tab and
 * search text without any interface code. emojisFor works on the parsed table and never changes
 * it.
 */
import rows from './emoji-rows.json' with { type: 'json' }

/** The label is a short English name, by which an emoji is searched and called. */
export type Emoji = { emoji: string; label: string }
export type EmojiTable = { categories: { category: string; items: Emoji[] }[]; all_preview: Emoji[] }

/**
 * The emoji ends at the first space; everything behind it is the label, further spaces included.
 */
const read = (row: string): Emoji => {
  const end = row.indexOf(' ')
  return { emoji: row.slice(0, end), label: row.slice(end + 1) }
}
/**
 * Rows are parted by |, which therefore can't occur in a label. The categories keep the order of
 * the JSON's keys.
 */
const categories = Object.entries(rows).map(([category, items]) => ({ category, items: items.split('|').map(read) }))
const [signs = [], people = []] = categories.map(({ items }) => items)

/** art/list-emoji.mjs writes its rows. */
export const EMOJI_TABLE: EmojiTable = { categories, all_preview: [...signs.slice(0, 2), ...people.slice(0, 298)] }

export const ALL = '全部'

export function emojisFor(tab: string, search: string): readonly Emoji[] {
  const { categories, all_preview } = EMOJI_TABLE
  const everything = search ? categories.flatMap(({ items }) => items) : all_preview
  const items = tab === ALL ? everything : (categories.find(({ category }) => category === tab)?.items ?? [])
  const text = search.toLowerCase()
  // An empty search returns the stored array itself, not a copy, hence the readonly result.
  return text ? items.filter(({ label }) => label.toLowerCase().includes(text)) : items
}
