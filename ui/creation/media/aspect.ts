type Dimensions = { width?: number; height?: number } | null | undefined

/** The aspect ratio (width / height), or `otherwise` while the dimensions are unknown. */
export function aspectOf(dimensions: Dimensions, otherwise = 9 / 16): number {
  const { width = 0, height = 0 } = dimensions ?? {}
  return width > 0 && height > 0 ? width / height : otherwise
}
