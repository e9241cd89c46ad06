import { type ComponentProps, useState } from 'react'
import { formatBeijingTime } from '#ui/kit/dates.ts'
import { Input } from './fields.tsx'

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
