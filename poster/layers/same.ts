import type { Layer } from '../state/records.ts'

/** Layers are flat records; their pictures are texts that the copies share. */
export const isSameList = (some: readonly Layer[], others: readonly Layer[]): boolean =>
  some.length === others.length &&
  some.every((layer, index) => {
    const other = { ...others[index] } as Record<string, unknown>
    const values = Object.entries(layer)
    return values.length === Object.keys(other).length && values.every(([name, value]) => other[name] === value)
  })
