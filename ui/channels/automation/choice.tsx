/*
 * Provides a labelled select whose values keep their literal type, and a helper that keeps a
 * stored value selectable after its option has disappeared.
 */
import { Options } from '#ui/console/shared/options.tsx'
import { Field, NativeSelect } from '#ui/kit/parts/index.ts'

/**
 * `Value` is inferred from the options, so `onChange` receives one of their literals instead of
 * any string.
 */
export type ChoiceProps<Value extends string> = {
  label: string
  value: Value
  options: readonly (readonly [value: Value, label: string])[]
  onChange(value: Value): void
}

/** A labelled select. */
export const Choice = <Value extends string>({ label, value, options, onChange }: ChoiceProps<Value>) => (
  <Field label={label}>
    <NativeSelect
      value={value}
      onChange={({ target }) => {
        // The DOM reports a plain string. Finding it among the options recovers the typed value
        // without a cast, and a string that matches none is ignored.
        const chosen = options.find(([each]) => each === target.value)
        if (chosen) onChange(chosen[0])
      }}
    >
      <Options options={options} />
    </NativeSelect>
  </Field>
)

/** Adds the selected value if it is no longer among the options; `missing` is its label. */
export const withChosen = <Value extends string>(
  options: readonly (readonly [value: Value, label: string])[],
  value: Value,
  missing: string,
): readonly (readonly [value: Value, label: string])[] =>
  value === '' || options.some(([id]) => id === value) ? options : [...options, [value, missing]]
