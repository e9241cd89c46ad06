import { useQuery } from '@tanstack/react-query'
import type { SpaceStaffBinding } from '#common/staff/knowledge.ts'
import { useRecordDraft } from '#ui/console/shared/editors/use-record-draft.ts'
import { consoleKey, useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { DialogTitle } from '#ui/kit/parts/index.ts'
import { type DialogForm, FormDialog } from '../../shared/form-dialog.tsx'
import { FormFoot } from '../../shared/form-foot.tsx'
import type { KnowledgeSpace } from './spaces.ts'
import { StaffPicker } from './staff-picker.tsx'

type SpaceStaffDialogProps = { open: boolean; space: KnowledgeSpace; onClose(): void }

/** Says which AI staff answer from a space. */
export const SpaceStaffDialog = ({ open, space, onClose }: SpaceStaffDialogProps) => (
  <FormDialog open={open} onClose={onClose}>
    {form => (
      <>
        <DialogTitle>编辑关联 AI 员工</DialogTitle>
        <BindingForm space={space} {...form} />
      </>
    )}
  </FormDialog>
)

/** Every revision is a record of its own. */
const recordOf = (binding: SpaceStaffBinding) => ({ ...binding, id: binding.revision, version: 1 })

type BindingFormProps = Pick<SpaceStaffDialogProps, 'space'> & DialogForm

function BindingForm({ space, saving, onClose }: BindingFormProps) {
  const path = `/knowledge-spaces/${space.id}/staff` as const
  const refresh = useConsoleRefresh()
  const { data, error } = useQuery({
    queryKey: consoleKey('knowledge-staff', space.id),
    queryFn: () => customerRequest('GET', path),
    select: recordOf,
    // Each opening reads it anew.
    gcTime: 0,
  })
  const { base, value, change } = useRecordDraft({
    stored: data,
    draftOf: binding => ({ staff_ids: binding?.staff_ids ?? [] }),
  })

  async function save() {
    if (!base) return
    const body = { ...value, expected_revision: base.revision }
    if (!(await saving.run(() => customerRequest('PUT', path, body)))) return
    onClose()
    await refresh()
  }
  return (
    <>
      <div className="field">
        <span>关联 AI 员工</span>
        <StaffPicker
          items={data?.items ?? []}
          value={value.staff_ids}
          disabled={!base || saving.busy}
          onChange={staff_ids => {
            change({ staff_ids })
            saving.setError('')
          }}
        />
        <small>{!base && !error ? '正在加载…' : `已选择 ${value.staff_ids.length} 个 AI 员工`}</small>
      </div>
      {!base && error && (
        <p className="trouble" role="alert">
          {error.message}
        </p>
      )}
      <FormFoot saving={saving} disabled={!base} onCancel={onClose} onConfirm={() => void save()} />
    </>
  )
}
