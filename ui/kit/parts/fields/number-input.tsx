import { type ComponentProps, useState } from 'react'
import { Input } from './fields.tsx'

export type NumberInputProps = Omit<ComponentProps<'input'>, 'type' | 'value' | 'min' | 'max' | 'onChange'> & {
  value: number
  min: number
  max: number
  onChange(value: number): void
}

/** A number to type. It shows what is typed while it is typed: on the way to a number the field may be empty. */
export function NumberInput({ value, onChange, ...rest }: NumberInputProps) {
  const [typed, setTyped] = useState<string>()
  return (
    <Input
      type="number"
      aria-invalid={value < rest.min || value > rest.max || undefined}
      {...rest}
      value={typed ?? value}
      onBlur={() => setTyped(undefined)}
      onChange={({ target }) => {
        setTyped(target.value)
        if (Number.isFinite(target.valueAsNumber)) onChange(target.valueAsNumber)
      }}
    />
  )
}
