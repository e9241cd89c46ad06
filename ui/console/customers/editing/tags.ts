type Ids = readonly string[]

export const toggledTag = (ids: Ids, id: string): string[] =>
  ids.includes(id) ? ids.filter(each => each !== id) : [...ids, id]

/** All of a category at once: away when the customer has every one of them, otherwise those that are missing. */
export const toggledGroup = (ids: Ids, group: Ids): string[] =>
  group.every(id => ids.includes(id))
    ? ids.filter(id => !group.includes(id))
    : [...ids, ...group.filter(id => !ids.includes(id))]
