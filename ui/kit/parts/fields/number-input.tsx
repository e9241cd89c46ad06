import { type ComponentProps, useState } from 'react'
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
