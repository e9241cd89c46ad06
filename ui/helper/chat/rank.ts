type Named = { name: string; label?: string }

/** Filters and sorts by match: prefixes before other matches, and labels before names. The sort is stable. */
export function rankByName<Entry extends Named>(entries: readonly Entry[], query: string): Entry[] {
  const wanted = query.trim().toLowerCase()
  if (!wanted) return [...entries]
  const rank = ({ name, label = '' }: Entry) => {
    const places = [label.toLowerCase().indexOf(wanted), name.toLowerCase().indexOf(wanted)]
    const best = places.indexOf(0)
    return best >= 0 ? best : places.some(place => place > 0) ? 2 : 3
  }
  return entries
    .map(entry => ({ entry, at: rank(entry) }))
    .filter(({ at }) => at < 3)
    .sort((one, other) => one.at - other.at)
    .map(({ entry }) => entry)
}
