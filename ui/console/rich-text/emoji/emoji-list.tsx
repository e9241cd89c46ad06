import { useState } from 'react'
import { SearchInput, Segments } from '#ui/kit/parts/index.ts'
import { ALL, EMOJI_TABLE, emojisFor } from './emoji-table.ts'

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
