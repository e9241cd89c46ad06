import { platformLabel } from '#common/console/platforms.ts'
import type { ConsoleRecord, RecordPage } from '#common/console/records.ts'
import type { StaffData } from '#common/staff/records.ts'
import { tellApart } from '#ui/console/shared/namesakes.ts'
import { useRecordCatalog } from '#ui/console/shared/requests/catalog.ts'
import { ChecklistPicker, type ChecklistPickerProps } from '#ui/kit/parts/index.ts'

/** The draft that the editor's sections change. It is stored only when the editor saves. */
export type StaffForm = {
  data: StaffData
  /**
   * A stable function. Changes that depend on the current value are passed as an updater function, which avoids stale
   * closures.
   */
  change<Key extends keyof StaffData>(
    key: Key,
    value: StaffData[Key] | ((current: StaffData[Key]) => StaffData[Key]),
  ): void
}

/** The selectable records of one kind, with the state of loading them. */
export type Catalogue = { items: readonly ConsoleRecord[]; loading: boolean; error?: string }

type CatalogueQuery = { data: RecordPage<ConsoleRecord> | undefined; error: Error | null; isPending: boolean }

export const catalogueOf = ({ data, error, isPending }: CatalogueQuery): Catalogue => ({
  items: data?.items ?? [],
  loading: isPending,
  error: data ? undefined : error?.message,
})

export function useCatalogue(kind: 'knowledge_space' | 'channel' | 'staff'): Catalogue {
  const catalogue = catalogueOf(useRecordCatalog(kind))
  if (kind !== 'channel') return catalogue
  const items = tellApart(catalogue.items, ({ data }) => [
    platformLabel(String(data.platform ?? '')),
    String(data.remark ?? ''),
  ])
  return { ...catalogue, items }
}

type RecordMultiSelectProps = Pick<ChecklistPickerProps, 'label' | 'placeholder' | 'empty' | 'value' | 'onChange'> & {
  catalogue: Catalogue
}

/** Selects several records from a catalogue, and shows whether that is loading or failed. */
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
