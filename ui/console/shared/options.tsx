export type OptionsProps = {
  /** What stands there while nothing is chosen. */
  first: string
  options: readonly (readonly [value: string, label: string])[]
}

/** The entries of a select that may be empty. */
export const Options = ({ first, options }: OptionsProps) => (
  <>
    <option value="">{first}</option>
    {options.map(([value, label]) => (
      <option key={value} value={value}>
        {label}
      </option>
    ))}
  </>
)
