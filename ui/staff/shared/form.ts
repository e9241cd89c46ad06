import type { ConsoleRecord, RecordPage } from '#common/console/records.ts'
import type { StaffData } from '#common/staff/records.ts'
import { useRecordCatalog } from '#ui/console/shared/requests/catalog.ts'

/** What the editor's sections work on. Nothing of it is stored before the editor saves. */
export type StaffForm = {
  data: StaffData
  /**
   * The same function at every draw. What is made of a field's earlier value is given as a function of it, and so is
   * right however late it comes.
   */
  change<Key extends keyof StaffData>(
    key: Key,
    value: StaffData[Key] | ((current: StaffData[Key]) => StaffData[Key]),
  ): void
}

/** Everything of a kind that can be chosen, as far as it has come. */
export type Catalogue = { items: readonly ConsoleRecord[]; loading: boolean; error?: string }

type CatalogueQuery = { data: RecordPage<ConsoleRecord> | undefined; error: Error | null; isPending: boolean }

export const catalogueOf = ({ data, error, isPending }: CatalogueQuery): Catalogue => ({
  items: data?.items ?? [],
  loading: isPending,
  error: data ? undefined : error?.message,
})

export const useCatalogue = (kind: 'knowledge_space' | 'channel' | 'staff'): Catalogue =>
  catalogueOf(useRecordCatalog(kind))
