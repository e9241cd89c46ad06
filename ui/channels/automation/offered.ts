/** What can be chosen, and what is chosen already: that may have gone since, and is then told as `missing`. */
export const withChosen = <Value extends string>(
  options: readonly (readonly [value: Value, label: string])[],
  value: Value,
  missing: string,
): readonly (readonly [value: Value, label: string])[] =>
  value === '' || options.some(([id]) => id === value) ? options : [...options, [value, missing]]
