/*
 * Renders a combobox whose text, open list and highlight all live in the screen's store. Typing or
 * focusing resets the highlight to -1, the arrow keys move it, and Enter chooses the highlighted
 * entry or else submits the typed text. Focus stays in the input, so `aria-activedescendant` tells
 * assistive technology which entry is meant. The list prevents the default of a mouse press,
 * because the blur would close it before the click arrives.
 */
import { ArrowRight, History, Search } from 'lucide-react'
import { type KeyboardEvent, useId } from 'react'
import { Button, onEnter } from '#ui/kit/parts/index.ts'
import { isHistoryShown } from './screen/history-list.ts'
import type { View } from './view.ts'

/**
 * React also calls a ref with null when the element goes, hence the optional call. 'nearest'
 * scrolls only if the entry isn't fully visible.
 */
const intoView = (entry: HTMLElement | null) => void entry?.scrollIntoView({ block: 'nearest' })

/** The large field of the start, with the earlier searches below it. */
export function SearchField({ screen, state, status, busy }: View) {
  const { typed, history, historyStatus, highlight, transcribing } = state
  // The entry at index 2 gets this id followed by 2, and the input builds the same string from
  // `highlight` to point at it.
  const id = useId()
  const isShown = isHistoryShown(state, busy)
  // With a highlight of -1 the lookup gives undefined, as it does for a hidden list, so Enter
  // falls back to the typed text.
  const highlighted = isShown ? history[highlight] : undefined
  const isRunning = status === 'loading' || transcribing

  function press(event: KeyboardEvent) {
    // An input method's keys choose its own candidates.
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape') screen.set({ historyOpen: false })
    if ((event.key === 'ArrowDown' || event.key === 'ArrowUp') && history.length > 0) {
      // Without this the arrow keys would also move the caret to the start or end of the text.
      event.preventDefault()
      screen.moveHighlight(event.key === 'ArrowDown' ? 1 : -1)
    }
    // `onEnter` returns a handler, which gets the event here.
    onEnter(() => void (highlighted ? screen.chooseHistoryEntry(highlighted) : screen.submitSearch()))(event)
  }

  return (
    <div className="reference-search" data-onboarding="industry">
      <Search className="icon" />
      <input
        role="combobox"
        aria-label="行业搜索关键词"
        aria-autocomplete="list"
        aria-expanded={isShown}
        aria-controls={id}
        aria-activedescendant={highlighted && id + highlight}
        placeholder="输入关键词或粘贴抖音视频链接"
        autoComplete="off"
        spellCheck={false}
        maxLength={2000}
        value={typed}
        disabled={busy || transcribing}
        onFocus={() => screen.set({ historyOpen: true, highlight: -1 })}
        onClick={() => screen.set({ historyOpen: true })}
        onBlur={() => screen.set({ historyOpen: false })}
        onChange={event => screen.set({ typed: event.target.value, historyOpen: true, highlight: -1 })}
        onKeyDown={press}
      />
      <Button
        size="icon"
        variant={state.single ? 'secondary' : 'default'}
        aria-label="提交行业搜索"
        busy={isRunning}
        disabled={busy}
        onClick={() => screen.submitSearch()}
      >
        <ArrowRight className="icon" />
      </Button>
      {isShown && (
        // biome-ignore lint/a11y/noStaticElementInteractions: a press anywhere in the list leaves the focus in the field
        <div className="menu search-history" onMouseDown={event => event.preventDefault()}>
          <p className="label beside">
            <span>
              历史搜索 <span>最近 {history.length} 条</span>
            </span>
            <span className="push" role="status">
              {historyStatus === 'loading' && '正在加载历史搜索...'}
              {historyStatus === 'failed' && '历史搜索加载失败，显示本机记录'}
            </span>
          </p>
          <div id={id} role="listbox" aria-label="历史搜索">
            {history.map((keyword, index) => (
              <button
                key={keyword}
                ref={index === highlight ? intoView : undefined}
                id={id + index}
                type="button"
                role="option"
                className="row"
                tabIndex={-1}
                aria-selected={index === highlight}
                onClick={() => screen.chooseHistoryEntry(keyword)}
              >
                <History className="icon" />
                <span className="cut">{keyword}</span>
              </button>
            ))}
          </div>
        </div>
      )}
    </div>
  )
}
