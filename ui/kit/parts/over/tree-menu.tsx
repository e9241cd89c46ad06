/*
 * Draws a searchable menu in two columns and reports clicks to its caller, which owns the groups
 * and the ticks. The search words narrow the groups first; the open group is then chosen from what
 * is left, and its entries fill the second column. State holds just the words and the id of the
 * group last pointed at or focused, so the rest is worked out anew from the props at each render.
 * The right and left arrow keys carry the focus from one column to the other.
 */
import { Check, ChevronRight } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useId, useRef, useState } from 'react'
import { searchedText } from '#common/checks.ts'
import { SearchInput } from '../fields/fields.tsx'
import { oneStop } from '../fields/one-stop.ts'

/**
 * The search goes by `name` even where `label` is drawn instead. Without `checked` the button has
 * no `aria-pressed`, so it counts as a plain button and not as a toggle.
 */
export type TreeMenuItem = { id: string; name: string; label?: ReactNode; checked?: boolean }
export type TreeMenuGroup = { id: string; name: string; items: readonly TreeMenuItem[] }

export type TreeMenuProps = {
  groups: readonly TreeMenuGroup[]
  search: { label: string; placeholder: string; maxLength?: number }
  /** Shown when there are no groups, entries or matches. */
  empty: string
  /**
   * Clicks do nothing then, but the buttons keep their focus, so searching and looking through the
   * groups still work.
   */
  disabled?: boolean
  /**
   * During a search `group` is a filtered copy: its `items` hold the matches alone.
   */
  onItem(item: TreeMenuItem, group: TreeMenuGroup): void
  /** A click on a whole group; it gets the entries that match the search. */
  onGroup?(group: TreeMenuGroup): void
}

/**
 * Looks at the names of entries, not of groups: in a group "Fruit" with "Apple" and "Pear", "ap"
 * leaves "Apple", while "fruit" finds nothing.
 */
const matching = (groups: readonly TreeMenuGroup[], words: string) => {
  const wanted = searchedText(words).toLowerCase()
  // Without words a group that has no entries stays in the list; a search drops it.
  if (!wanted) return groups
  return groups
    .map(group => ({ ...group, items: group.items.filter(({ name }) => name.toLowerCase().includes(wanted)) }))
    .filter(({ items }) => items.length > 0)
}

/** The content of a popover: groups at the left, and beside them the entries of the group under the pointer. */
export function TreeMenu({ groups, search, empty, disabled, onItem, onGroup }: TreeMenuProps) {
  const [words, setWords] = useState('')
  const [pointed, setPointed] = useState('')
  const panel = useRef<HTMLDivElement>(null)
  const id = useId()
  const found = matching(groups, words)
  // A search may hide the group that was pointed at: the first one left opens instead. `pointed`
  // keeps its id, so that group opens again once the words are cleared, unless another was pointed
  // at meanwhile.
  const open = found.find(group => group.id === pointed) ?? found[0]

  /** Moves the focus between the groups and the entries. */
  const cross = (event: KeyboardEvent, key: string, target: string) => {
    if (event.key !== key) return
    event.preventDefault()
    // The columns call this in the capture phase, so the key doesn't reach the button inside.
    event.stopPropagation()
    // The first match gets the focus: the top entry, or on the way back the button of the open
    // group. Without entries the focus stays.
    panel.current?.querySelector<HTMLElement>(target)?.focus()
  }
  return (
    <div ref={panel} className="tree-menu">
      <SearchInput
        aria-label={search.label}
        placeholder={search.placeholder}
        maxLength={search.maxLength}
        value={words}
        onChange={event => setWords(event.target.value)}
      />
      {open ? (
        <>
          <div
            ref={oneStop}
            className="groups"
            onKeyDownCapture={event => cross(event, 'ArrowRight', '.entries button')}
          >
            {found.map(group => (
              <button
                key={group.id}
                type="button"
                className="row"
                aria-expanded={group.id === open.id}
                aria-controls={group.id === open.id ? id : undefined}
                aria-disabled={disabled || undefined}
                onPointerEnter={() => setPointed(group.id)}
                onFocus={() => setPointed(group.id)}
                onClick={() => !disabled && onGroup?.(group)}
              >
                <span className="cut">{group.name}</span>
                <ChevronRight className="icon push" aria-hidden="true" />
              </button>
            ))}
          </div>
          {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't scroll by itself */}
          <div
            ref={oneStop}
            key={open.id}
            id={id}
            role="group"
            aria-label={open.name}
            className="entries"
            onKeyDownCapture={event => cross(event, 'ArrowLeft', '[aria-expanded="true"]')}
          >
            {open.items.map(item => (
              <button
                key={item.id}
                type="button"
                className="row"
                aria-pressed={item.checked}
                aria-disabled={disabled || undefined}
                onClick={() => !disabled && onItem(item, open)}
              >
                {item.label ?? <span className="cut">{item.name}</span>}
                {item.checked && <Check className="icon push" aria-hidden="true" />}
              </button>
            ))}
            {open.items.length === 0 && <p className="quiet">{empty}</p>}
          </div>
        </>
      ) : (
        <p className="quiet">{empty}</p>
      )}
    </div>
  )
}
