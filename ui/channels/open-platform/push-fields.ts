import type { PushFieldCatalogItem, PushFieldConfig, PushFieldItem } from '#common/channels/open-platform/records.ts'

/** The chosen fields, in their order, as the cloud's catalogue has them today; what is new there stands last, switched off. */
export function shownPushFields(
  { items = [] }: PushFieldConfig,
  catalog: readonly PushFieldCatalogItem[] | undefined,
): PushFieldItem[] {
  const stored = items.toSorted((one, other) => one.order - other.order)
  if (!catalog) return stored
  const isStored = new Set(stored.map(({ key }) => key))
  const known = stored.flatMap(item => {
    const now = catalog.find(({ key }) => key === item.key)
    return now ? { ...fieldOf(now), order: item.order, enabled: item.enabled } : []
  })
  const added = catalog.filter(({ key }) => !isStored.has(key))
  return [...known, ...added.map(item => ({ ...fieldOf(item), order: 0, enabled: false }))]
}

/** Whatever else the catalogue may tell of a field, a webhook takes only this. */
const fieldOf = ({ key, display_name, is_custom, tag }: PushFieldCatalogItem): PushFieldCatalogItem => ({
  key,
  display_name,
  is_custom,
  ...(tag && { tag }),
})

export const chosenPushFields = (items: readonly PushFieldItem[]): PushFieldConfig => ({
  is_open: true,
  items: items.map((item, order) => ({ ...item, order })),
})
