import { ChecklistPicker, type ChecklistPickerProps } from '#ui/kit/parts/index.ts'
import type { Catalogue } from './form.ts'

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
