/**
 * Deep equality of JSON values. `null`, `undefined` and a missing value are equal; the order of members doesn't matter.
 */
export function deepEqual(a: unknown, b: unknown): boolean {
  if (a === null || a === undefined || b === null || b === undefined) return (a ?? null) === (b ?? null)
  if (typeof a !== 'object' || typeof b !== 'object') return a === b
  if (Array.isArray(a) || Array.isArray(b))
    return (
      Array.isArray(a) &&
      Array.isArray(b) &&
      a.length === b.length &&
      a.every((value, index) => deepEqual(value, b[index]))
    )
  const names = Object.keys(a)
  const other = b as Record<string, unknown>
  return (
    names.length === Object.keys(b).length &&
    names.every(name => Object.hasOwn(b, name) && deepEqual((a as Record<string, unknown>)[name], other[name]))
  )
}
