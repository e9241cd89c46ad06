import { memo } from 'react'
import { Field, NativeSelect } from '#ui/kit/parts/index.ts'

export type CreationOptionSelectProps = {
  label: string
  value: string | number
  /** Those that are allowed now. */
  values: readonly (string | number)[]
  /** What stands for a value, by its text. */
  labels?: Readonly<Record<string, string>>
  onChange(value: string): void
  disabled?: boolean
}

/** A setting whose values depend on others. One that isn't allowed any more stays visible until another is chosen. */
export const CreationOptionSelect = memo(function CreationOptionSelect(props: CreationOptionSelectProps) {
  const { label, value, values, labels = {}, onChange, disabled = false } = props
  const nameOf = (each: string | number) => labels[each] ?? each
  return (
    <Field label={label}>
      <NativeSelect
        aria-label={label}
        value={value}
        disabled={disabled}
        onChange={event => onChange(event.target.value)}
      >
        {!values.includes(value) && (
          <option value={value}>{value === '' ? '请选择' : `${nameOf(value)} · 需调整`}</option>
        )}
        {values.map(each => (
          <option key={each} value={each}>
            {nameOf(each)}
          </option>
        ))}
      </NativeSelect>
    </Field>
  )
})
