import type { ConsoleRecord, RecordPage } from '#common/console/records.ts'
import type { StaffData } from '#common/staff/records.ts'
import { useRecordCatalog } from '#ui/console/shared/requests/catalog.ts'
import { ChecklistPicker, type ChecklistPickerProps } from '#ui/kit/parts/index.ts'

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

type RecordMultiSelectProps = Pick<ChecklistPickerProps, 'label' | 'placeholder' | 'empty' | 'value' | 'onChange'> & {
  catalogue: Catalogue
}

/** Picks several records of a catalogue; it also says how far that has come. */
export const RecordMultiSelect = ({ catalogue: { items, loading, error }, ...choice }: RecordMultiSelectProps) => (
  <ChecklistPicker
    searchLabel={`搜索${choice.label}`}
    empty="暂无可选项"
    missing="暂不可用"
    options={items}
    loading={loading}
    error={error}
    {...choice}
  />
)
