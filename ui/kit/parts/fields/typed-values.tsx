import { type ComponentProps, type KeyboardEvent, useState } from 'react'
import { formatBeijingTime } from '../../dates.ts'
import { Input } from './fields.tsx'

type Taken = 'type' | 'value' | 'min' | 'max' | 'onChange'
export type NumberInputProps<Empty extends number | null = number> = Omit<ComponentProps<'input'>, Taken> & {
  value: number | Empty
  min: number
  max?: number
  /** What an empty field stands for; without it the last number holds. */
  empty?: Empty
  onChange(value: number | Empty): void
}

/** A number to type. It shows what is typed while it is typed: on the way to a number the field may be empty. */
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

/** A time in Unix seconds as this computer's clock shows it, in the form of the platform's own field. */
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
  /** Shows and reads Beijing's clock, wherever this computer is. */
  inBeijing?: boolean
}

const beijingMinute = (seconds: number) =>
  Number.isFinite(seconds) ? formatBeijingTime(seconds, true).slice(0, 16).replace(' ', 'T') : ''

/** A day and a time to the minute. What is half typed changes nothing. */
export function DateTimeInput({ value, onChange, inBeijing = false, ...rest }: DateTimeInputProps) {
  const [typed, setTyped] = useState<string>()
  return (
    <Input
      type="datetime-local"
      {...rest}
      value={typed ?? (inBeijing ? beijingMinute : localMinute)(value)}
      onBlur={() => setTyped(undefined)}
      onChange={({ target }) => {
        setTyped(target.value)
        const seconds = new Date(`${target.value}${inBeijing ? '+08:00' : ''}`).getTime() / 1000
        if (Number.isFinite(seconds)) onChange(seconds)
      }}
    />
  )
}

/** A key handler for a field whose Enter applies it. An input method's Enter only ends the spelling. */
export const onEnter = (act: () => void) => (event: KeyboardEvent) => {
  if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
  // The focus may go back to the copy, where the same key would take the place of the selected words.
  event.preventDefault()
  act()
}

/**
 * A blur handler for a field whose text is taken over when it is left. What is taken over may move the page: a press on
 * something below ends first, or it would miss what it was meant for.
 */
export const onLeave = (act: () => void) => () => {
  if (!document.querySelector(':active')) return act()
  const press = new AbortController()
  function end() {
    press.abort()
    act()
  }
  // A press that becomes a drag is cancelled.
  for (const type of ['pointerup', 'pointercancel'])
    window.addEventListener(type, end, { capture: true, signal: press.signal })
}
