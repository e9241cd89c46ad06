type Named = { id: string; name: string }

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

/** Shown beside a choice by name when the name doesn't tell which entry is meant. */
export const NAMESAKE_NOTE = '可能有同名的，请核对'
