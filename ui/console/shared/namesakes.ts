/** Tells people, accounts and tags of the same name apart wherever one of them is chosen by name. */

type Named = { id: string; name: string }
type Facts = readonly (string | undefined)[]

/** The entries that share their name with others, grouped by name. */
export function namesakesIn<Entry extends Named>(entries: readonly Entry[]): Entry[][] {
  const byName = new Map<string, Entry[]>()
  for (const entry of entries) {
    const name = entry.name.trim()
    const group = byName.get(name)
    if (group) group.push(entry)
    else byName.set(name, [entry])
  }
  return [...byName.values()].filter(({ length }) => length > 1)
}

/** The first fact that no namesake shares, else the first that some of them don't. */
function hintOf(own: Facts, others: readonly Facts[]): string | undefined {
  const differs = (fact: string | undefined, place: number) => (other: Facts) => fact !== other[place]
  return (
    own.find((fact, place) => fact && others.every(differs(fact, place))) ??
    own.find((fact, place) => fact && others.some(differs(fact, place)))
  )
}

/** Adds a hint to names that occur more than once: "李娜（138****5678）". The other entries stay as they are. */
export function tellApart<Entry extends Named>(
  entries: readonly Entry[],
  factsOf: (entry: Entry) => Facts,
): readonly Entry[] {
  const hints = new Map<string, string>()
  for (const group of namesakesIn(entries)) {
    const facts = group.map(factsOf)
    for (const [place, { id }] of group.entries()) {
      const hint = hintOf(facts[place] ?? [], facts.toSpliced(place, 1))
      if (hint) hints.set(id, hint)
    }
  }
  return hints.size === 0
    ? entries
    : entries.map(entry =>
        hints.has(entry.id) ? { ...entry, name: `${entry.name.trim()}（${hints.get(entry.id)}）` } : entry,
      )
}
