type OptionsProps = {
  /** The option for "nothing chosen"; without it one of the others is always chosen. */
  first?: string
  options: readonly (readonly [value: string, label: string])[]
  /** Shown, and not to be chosen. */
  isDisabled?(value: string): boolean
}

/** The options of a select. */
export const Options = ({ first, options, isDisabled }: OptionsProps) => (
  <>
    {first !== undefined && <option value="">{first}</option>}
    {options.map(([value, label]) => (
      <option key={value} value={value} disabled={isDisabled?.(value)}>
        {label}
      </option>
    ))}
  </>
)
