/*
 * Turns the stored rows into emoji categories and shows them as a searchable list with a tab for
 * each category. The rows are parsed once, when the module loads; after that EMOJI_TABLE is only
 * read. EmojiList keeps the tab and the search text as state and asks emojisFor for the matching
 * entries on each render.
 */
import { useState } from 'react'
import { SearchInput, Segments } from '#ui/kit/parts/index.ts'

import rows from './emoji-rows.json' with { type: 'json' }

/** The label is a short English name, by which an emoji is searched and called. */
export type Emoji = { emoji: string; label: string }
export type EmojiTable = { categories: { category: string; items: Emoji[] }[]; all_preview: Emoji[] }

/**
 * Splits at the first space only, so a label may contain spaces itself: "⛩ shinto shrine" gives
 * the label "shinto shrine". Each row needs that first space.
 */
const read = (row: string): Emoji => {
  const end = row.indexOf(' ')
  return { emoji: row.slice(0, end), label: row.slice(end + 1) }
}
const categories = Object.entries(rows).map(([category, items]) => ({ category, items: items.split('|').map(read) }))
/**
 * Taken by position: the preview depends on signs being the first category and people the second
 * in the JSON.
 */
const [signs = [], people = []] = categories.map(({ items }) => items)

/** art/list-emoji.mjs writes its rows. */
export const EMOJI_TABLE: EmojiTable = { categories, all_preview: [...signs.slice(0, 2), ...people.slice(0, 298)] }

/**
 * Serves as both the tab's value and its text, so no category may have this name.
 */
export const ALL = '全部'

export function emojisFor(tab: string, search: string): readonly Emoji[] {
  const { categories, all_preview } = EMOJI_TABLE
  // Without a search the general tab shows the preview of at most 300 entries; a search there
  // covers every category.
  const everything = search ? categories.flatMap(({ items }) => items) : all_preview
  // A tab that matches no category gives an empty list.
  const items = tab === ALL ? everything : (categories.find(({ category }) => category === tab)?.items ?? [])
  const text = search.toLowerCase()
  return text ? items.filter(({ label }) => label.toLowerCase().includes(text)) : items
}

/**
 * The search text stays when the tab changes. The buttons suppress the default of mouse down so
 * that a click leaves the focus where it is.
 */
export function EmojiList({ onPick }: { onPick(emoji: string): void }) {
  const [tab, setTab] = useState(ALL)
  const [search, setSearch] = useState('')
  const items = emojisFor(tab, search)
  const tabs = [ALL, ...EMOJI_TABLE.categories.map(({ category }) => category)]
  return (
    <>
      <Segments label="分类" value={tab} options={tabs.map(value => ({ value, label: value }))} onChange={setTab} />
      <SearchInput
        autoFocus
        aria-label="搜索表情"
        placeholder="搜索"
        maxLength={100}
        value={search}
        onChange={event => setSearch(event.target.value)}
      />
      <ul className="emojis scrolls" aria-label={tab}>
        {items.map(({ emoji, label }) => (
          <li key={emoji}>
            <button
              type="button"
              aria-label={label}
              title={label}
              onMouseDown={event => event.preventDefault()}
              onClick={() => onPick(emoji)}
            >
              {emoji}
            </button>
          </li>
        ))}
        {items.length === 0 && <li className="quiet">暂无数据</li>}
      </ul>
    </>
  )
}
