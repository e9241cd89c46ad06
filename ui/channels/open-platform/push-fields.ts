import type { PushFieldCatalogItem, PushFieldConfig, PushFieldItem } from '#common/channels/open-platform/records.ts'

/**
 * The selected fields in order, with the catalogue's current names. Fields that are new in the catalogue follow at the
 * end, switched off.
 */
export function shownPushFields(
  { items }: PushFieldConfig,
  catalog: readonly PushFieldCatalogItem[] | undefined,
): PushFieldItem[] {
  const stored = (items ?? []).toSorted((one, other) => one.order - other.order)
  if (!catalog) return stored
  const isStored = new Set(stored.map(({ key }) => key))
  const known = stored.flatMap(item => {
    const now = catalog.find(({ key }) => key === item.key)
    return now ? { ...fieldOf(now), order: item.order, enabled: item.enabled } : []
  })
  const added = catalog.filter(({ key }) => !isStored.has(key))
  return [...known, ...added.map(item => ({ ...fieldOf(item), order: 0, enabled: false }))]
}

/** Keeps only the members that a webhook may contain. */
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
