const pairs = (style: string) =>
  style
    .split(';')
    .filter(Boolean)
    .map(declaration => {
      const colon = declaration.indexOf(':')
      return [declaration.slice(0, colon), declaration.slice(colon + 1)] as const
    })

/**
 * Lays declarations over a style. Each takes the place of its namesake; a frame takes the place of the edges, which
 * would otherwise outlive it or not, depending on their order.
 */
export function over(style: string, changes: string) {
  const merged = new Map(pairs(style))
  for (const [name, value] of pairs(changes)) {
    if (name === 'border') for (const edge of ['top', 'right', 'bottom', 'left']) merged.delete(`border-${edge}`)
    merged.set(name, value)
  }
  return [...merged].map(([name, value]) => `${name}:${value}`).join(';')
}
