import { useMemo } from 'react'
import { useCoverCatalog } from '#ui/creation/media/queries.ts'
import { buildCoverChoices } from './choices.ts'

/** The cover catalogue, with its entries as choices. */
export function useCoverChoices() {
  const catalog = useCoverCatalog()
  const { items, legacy } = catalog
  return { ...catalog, choices: useMemo(() => buildCoverChoices(items, legacy), [items, legacy]) }
}
