import { type ComponentProps, useState } from 'react'
import { Input } from './fields.tsx'

export type NumberInputProps = Omit<ComponentProps<'input'>, 'type' | 'value' | 'min' | 'max' | 'onChange'> & {
  value: number
  min: number
  max: number
  /** What an empty field stands for; without it the last number holds. */
  empty?: number
  onChange(value: number): void
}

/** A number to type. It shows what is typed while it is typed: on the way to a number the field may be empty. */
export function NumberInput({ value, empty, onChange, onBlur, ...rest }: NumberInputProps) {
  const [typed, setTyped] = useState<string>()
  return (
    <Input
      type="number"
      aria-invalid={value < rest.min || value > rest.max || undefined}
      {...rest}
      value={typed ?? value}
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
