type Ids = readonly string[]

export const toggledTag = (ids: Ids, id: string): string[] =>
  ids.includes(id) ? ids.filter(each => each !== id) : [...ids, id]

/** All of a category at once: away when the customer has every one of them, otherwise those that are missing. */
export const toggledGroup = (ids: Ids, group: Ids): string[] =>
  group.every(id => ids.includes(id))
    ? ids.filter(id => !group.includes(id))
    : [...ids, ...group.filter(id => !ids.includes(id))]

/** The same change of tags by now: what a colleague has put on or taken off meanwhile stays. Null where nothing is left. */
export function changedAgain(before: Ids, after: Ids, now: Ids): string[] | null {
  const added = after.filter(id => !before.includes(id) && !now.includes(id))
  const kept = now.filter(id => after.includes(id) || !before.includes(id))
  return added.length === 0 && kept.length === now.length ? null : [...kept, ...added]
}
