import { type ChangeEvent, type ComponentProps, type FocusEvent, type KeyboardEvent, useState } from 'react'
import { flushSync } from 'react-dom'
import { formatBeijingTime } from '../../dates.ts'
import { Input } from './fields.tsx'

type Taken = 'type' | 'value' | 'min' | 'max' | 'onChange'
export type NumberInputProps<Empty extends number | null = number> = Omit<ComponentProps<'input'>, Taken> & {
  value: number | Empty
  min: number
  max?: number
  /** The value of an empty field; without it the last number is kept. */
  empty?: Empty
  onChange(value: number | Empty): void
}

/** A number field. It shows the text as it is typed, which may be empty or incomplete on the way to a number. */
export function NumberInput<Empty extends number | null = number>(props: NumberInputProps<Empty>) {
  const { value, empty, onChange, onBlur, ...rest } = props
  const { min, max = Number.POSITIVE_INFINITY } = rest
  const [typed, setTyped] = useState<string>()
  return (
    <Input
      type="number"
      aria-invalid={(value !== null && (value < min || value > max)) || undefined}
      {...rest}
      value={typed ?? value ?? ''}
      onBlur={event => {
        setTyped(undefined)
        onBlur?.(event)
      }}
      onChange={({ target }) => {
        setTyped(target.value)
        const number = Number.isFinite(target.valueAsNumber) ? target.valueAsNumber : empty
        if (number !== undefined) onChange(number)
      }}
    />
  )
}

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** Unix seconds in this computer's time zone, in the format of `datetime-local`. */
export function localMinute(seconds: number): string {
  const time = new Date(seconds * 1000)
  if (Number.isNaN(Number(time))) return ''
  const year = String(time.getFullYear()).padStart(4, '0')
  const day = [year, ...[time.getMonth() + 1, time.getDate()].map(twoDigits)].join('-')
  return `${day}T${[time.getHours(), time.getMinutes()].map(twoDigits).join(':')}`
}

export type DateTimeInputProps = Omit<ComponentProps<'input'>, 'type' | 'value' | 'onChange'> & {
  /** Unix seconds. */
  value: number
  onChange(seconds: number): void
  /** Shows and reads the time in Beijing's time zone, whatever this computer's is. */
  inBeijing?: boolean
}

const beijingMinute = (seconds: number) =>
  Number.isFinite(seconds) ? formatBeijingTime(seconds, true).slice(0, 16).replace(' ', 'T') : ''

/**
 * The text of a date field while it is typed in. Incomplete input and impossible days leave the value as it was before:
 * on the way to 31 November the field is at 3 November for a moment.
 */
function useTypedDate<Value>(
  value: Value,
  read: (text: string) => Value | undefined,
  onChange: (value: Value) => void,
) {
  const [typed, setTyped] = useState<{ text: string; before: Value }>()
  return {
    text: typed?.text,
    handlers: {
      onBlur: () => setTyped(undefined),
      onChange({ target: { value: text } }: ChangeEvent<HTMLInputElement>) {
        const before = typed ? typed.before : value
        setTyped({ text, before })
        const next = read(text) ?? before
        if (next !== value) onChange(next)
      },
    },
  }
}

/** A date and time to the minute. */
export function DateTimeInput({ value, onChange, inBeijing = false, ...rest }: DateTimeInputProps) {
  function read(text: string): number | undefined {
    const seconds = new Date(`${text}${inBeijing ? '+08:00' : ''}`).getTime() / 1000
    return Number.isFinite(seconds) ? seconds : undefined
  }
  const { text, handlers } = useTypedDate(value, read, onChange)
  return (
    <Input
      type="datetime-local"
      {...rest}
      value={text ?? (inBeijing ? beijingMinute : localMinute)(value)}
      {...handlers}
    />
  )
}

export type DateInputProps = Omit<ComponentProps<'input'>, 'type' | 'value' | 'onChange'> & {
  /** As in "2026-12-31". */
  value: string
  onChange(day: string): void
}

/** A day that must be there. */
export function DateInput({ value, onChange, ...rest }: DateInputProps) {
  const { text, handlers } = useTypedDate(value, day => day || undefined, onChange)
  return <Input type="date" {...rest} value={text ?? value} {...handlers} />
}

/** A key handler for a field whose Enter applies it. */
export const onEnter = (act: () => void) => (event: KeyboardEvent) => {
  if (event.key !== 'Enter') return
  // `act` may move the focus back into the text, where the same key press would replace the selected words.
  event.preventDefault()
  act()
}

/** For a field that was hidden under the user's hands: without the focus it could never be left, and its text applied. */
function focusOnceShown(field: HTMLElement): void {
  const sizes = new ResizeObserver(() => {
    if (!field.checkVisibility() && field.isConnected) return
    sizes.disconnect()
    if (document.activeElement === document.body) field.focus()
  })
  sizes.observe(field)
}

/**
 * Has the focused field do what it does on blur, for a page that may be about to end: its real blur often comes too
 * late for a save. The focus itself stays, so a user who decides to go on still has the caret. Everything that follows
 * from the field's text, such as whether its form has unsaved changes, is up to date on return.
 */
export function leaveField(): void {
  flushSync(() => void document.activeElement?.dispatchEvent(new FocusEvent('focusout', { bubbles: true })))
}

/**
 * A blur handler for a field whose text is applied when it is left. Applying it may move the page's content, so a press
 * that caused the blur ends first: it would otherwise miss its target.
 */
export const onLeave = (act: () => void) => (event: FocusEvent) => {
  // From `leaveField`, which can't wait.
  if (!event.isTrusted) return act()
  // Only another window was opened, perhaps to copy the rest of the text: the field keeps the focus in this one.
  if (!document.hasFocus()) return
  const field = event.target as HTMLElement
  if (!field.checkVisibility()) return focusOnceShown(field)
  // What is chosen in a list that the press has opened comes before the press ends, and must not be undone by `act`.
  if (event.relatedTarget instanceof HTMLSelectElement || !document.querySelector(':active')) return act()
  const press = new AbortController()
  function end() {
    press.abort()
    act()
  }
  // The browser cancels a press that becomes a drag.
  for (const type of ['pointerup', 'pointercancel'])
    window.addEventListener(type, end, { capture: true, signal: press.signal })
}
