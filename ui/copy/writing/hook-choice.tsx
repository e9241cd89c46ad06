/*
 * Shows the opening hooks as a radio group that can be folded, and keeps no state of its own.
 * Choice and folding come in as props, and a click reports just the changed field through
 * `onChange`, which the parent has to merge and pass back. `Pattern` splits a pattern on a
 * captured group, so its odd pieces are the 【…】 places, shown in a quieter style.
 */
import { Check, ChevronDown, ChevronUp } from 'lucide-react'
import { memo, useId } from 'react'
import type { CopyCreation } from '#ui/creation/model/workflow/copy-records.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { OPENING_HOOKS } from './hooks.ts'

/**
 * Folding merely shortens the list; a selected hook beyond this count stays selected and is named
 * in the footer.
 */
const FIRST_HOOKS = 6

/** A pattern whose places for the user's own facts stand back. */
const Pattern = memo(({ pattern }: { pattern: string }) => (
  <span>
    {pattern.split(/(【.+?】)/).map((piece, at) =>
      at % 2 ? (
        <span key={piece} className="quiet">
          {piece}
        </span>
      ) : (
        piece
      ),
    )}
  </span>
))

type Props = Pick<CopyCreation, 'hook' | 'expanded'> & {
  disabled: boolean
  onChange(change: Partial<CopyCreation>): void
}

export function HookChoice({ hook, expanded, disabled, onChange }: Props) {
  // Shared by the radios as `name`, so that the browser treats them as one group.
  const id = useId()
  const Chevron = expanded ? ChevronUp : ChevronDown
  return (
    <section className="sheet hook-choice">
      <h2 id={id}>选择一个开头钩子</h2>
      <div className="hooks" role="radiogroup" aria-labelledby={id}>
        {(expanded ? OPENING_HOOKS : OPENING_HOOKS.slice(0, FIRST_HOOKS)).map(({ name, pattern }) => (
          <label key={name}>
            <input
              type="radio"
              name={id}
              checked={name === hook}
              disabled={disabled}
              onChange={() => onChange({ hook: name })}
            />
            <b>{name}</b>
            <Pattern pattern={pattern} />
            {name === hook && <Check className="icon" />}
          </label>
        ))}
      </div>
      <footer className="beside">
        {hook && <b className="cut">已选：{hook}</b>}
        <Button
          variant="ghost"
          size="sm"
          className="push"
          aria-expanded={expanded}
          onClick={() => onChange({ expanded: !expanded })}
        >
          {expanded ? '收起更多钩子' : '展开更多钩子'}
          <Chevron className="icon" />
        </Button>
      </footer>
    </section>
  )
}
