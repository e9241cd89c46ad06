type Dimensions = { width?: number; height?: number } | null | undefined

/** Width by height, or the other ratio while the dimensions aren't known. */
export function aspectOf(dimensions: Dimensions, otherwise = 9 / 16): number {
  const { width = 0, height = 0 } = dimensions ?? {}
  return width > 0 && height > 0 ? width / height : otherwise
}
