import { useState } from 'react'
import { mergeChanges } from '#common/merge-changes.ts'
import type { AiStaff } from '#common/staff/records.ts'
import { saveMerged } from '#ui/console/shared/requests/request.ts'
import { DialogTitle, Field, Input, onEnter, Textarea } from '#ui/kit/parts/index.ts'
import { type DialogForm, FormDialog, FormFoot } from '../shared/form-save.tsx'

const LONGEST_NAME = 30
const LONGEST_REMARK = 100

type StaffInfoDialogProps = {
  open: boolean
  /** As last stored. */
  record: AiStaff
  onClose(): void
  onSaved(record: AiStaff): void
}

/** The name and the internal remark of a staff member. This dialog saves on its own, apart from the editor's draft. */
export const StaffInfoDialog = ({ open, onClose, ...rest }: StaffInfoDialogProps) => (
  <FormDialog open={open} onClose={onClose}>
    {form => (
      <>
        <DialogTitle>AI 信息</DialogTitle>
        <InfoForm {...rest} {...form} />
      </>
    )}
  </FormDialog>
)

const contentOf = ({ name, data }: AiStaff) => ({ name, data })

type InfoFormProps = Omit<StaffInfoDialogProps, 'open' | 'onClose'> & DialogForm

function InfoForm({ record: newest, onClose, onSaved, saving }: InfoFormProps) {
  /**
   * The version that the dialog opened with. A colleague's newer name or remark isn't shown here, so it must not be
   * overwritten.
   */
  const [record] = useState(newest)
  const [name, setName] = useState(record.name)
  const [remark, setRemark] = useState(typeof record.data.remark === 'string' ? record.data.remark : '')

  /** Names from the wizard may exceed the limit until they are changed. */
  function wrongName(): string {
    if (!name.trim()) return '请输入昵称'
    return name !== record.name && name.length > LONGEST_NAME ? '昵称最多30字' : ''
  }
  async function save() {
    const wrong = wrongName()
    if (wrong) return saving.setError(wrong)
    let saved = record
    const isSaved = await saving.run(
      async () => {
        const content = { name, data: { ...record.data, remark } }
        saved = await saveMerged<AiStaff['data']>('staff', content, record, stored =>
          mergeChanges(contentOf(record), content, contentOf(stored), { parts: ['data'] }),
        )
      },
      [name, remark],
      record,
    )
    if (!isSaved) return
    onSaved(saved)
    onClose()
  }
  return (
    <>
      <Field label="昵称">
        <Input
          maxLength={LONGEST_NAME}
          placeholder="请输入 AI 昵称"
          value={name}
          disabled={saving.busy}
          onChange={event => setName(event.target.value)}
          onKeyDown={onEnter(() => void save())}
        />
        <small className="push">
          {name.length}/{LONGEST_NAME}
        </small>
      </Field>
      <Field label="备注信息">
        <Textarea
          rows={3}
          maxLength={LONGEST_REMARK}
          placeholder="仅用于内部备注 AI，与 AI 实际接待效果无关"
          value={remark}
          disabled={saving.busy}
          onChange={event => setRemark(event.target.value)}
        />
        <small className="push">
          {remark.length}/{LONGEST_REMARK}
        </small>
      </Field>
      <FormFoot saving={saving} confirmLabel="保存" onCancel={onClose} onConfirm={() => void save()} />
    </>
  )
}
