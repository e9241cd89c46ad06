export type OptionsProps = {
  /** What stands there while nothing is chosen; without it something always is. */
  first?: string
  options: readonly (readonly [value: string, label: string])[]
  /** Shown, and not to be chosen. */
  isDisabled?(value: string): boolean
}

/** The entries of a select. */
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
