/*
 * Shows a text as a button and, while `typed` isn't null, as a box. The parent owns the draft:
 * this code only reports typing, leaving and cancelling. Enter takes the same path as leaving, and
 * after Enter or Escape the focus goes back to the button.
 */
import { useRef } from 'react'
import { onEnter, Textarea } from '#ui/kit/parts/index.ts'

type TextRowProps = {
  label: string
  text: string
  /** What stands in the box; null while nothing is edited. */
  typed: string | null
  disabled: boolean
  onStart(): void
  onType(text: string): void
  onLeave(): void
  onCancel(): void
}

/** A text that turns into its own box. Leaving the box keeps what was typed, Escape doesn't. */
export function TextRow({ label, text, typed, disabled, onStart, onType, onLeave, onCancel }: TextRowProps) {
  const byKeyboard = useRef(false)
  if (typed === null) {
    return (
      <button
        ref={button => {
          // React calls this inline ref again after renders, so the flag is cleared at once. Focus
          // is taken only if nothing else has it.
          if (button && byKeyboard.current) {
            byKeyboard.current = false
            if (document.activeElement === document.body) button.focus()
          }
        }}
        type="button"
        className="field-value"
        title="点击编辑"
        disabled={disabled}
        onClick={onStart}
      >
        {text || '—'}
      </button>
    )
  }
  return (
    <Textarea
      autoFocus
      className="field-box"
      aria-label={`编辑${label}`}
      rows={1}
      maxLength={2000}
      value={typed}
      disabled={disabled}
      onChange={event => onType(event.target.value)}
      onBlur={() => onLeave()}
      onKeyDown={event => {
        // While an input method is composing, Escape belongs to it and must not discard the text.
        if (event.key === 'Escape' && !event.nativeEvent.isComposing) {
          event.stopPropagation()
          byKeyboard.current = true
          return onCancel()
        }
        onEnter(() => {
          byKeyboard.current = true
          event.currentTarget.blur()
        })(event)
      }}
    />
  )
}
