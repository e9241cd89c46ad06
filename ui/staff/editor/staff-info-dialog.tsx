import { useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import type { AiStaff } from '#common/staff/records.ts'
import { saveRecord, workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import {
  Button,
  Dialog,
  DialogContent,
  DialogFooter,
  DialogTitle,
  Field,
  Input,
  onEnter,
  Textarea,
} from '#ui/kit/parts/index.ts'

const LONGEST_NAME = 30
const LONGEST_REMARK = 100

export type StaffInfoDialogProps = {
  open: boolean
  /** As it was last stored. */
  record: AiStaff
  onClose(): void
  onSaved(record: AiStaff): void
}

/** A staff member's name and what colleagues should know of it. It is stored at once. */
export function StaffInfoDialog({ open, ...rest }: StaffInfoDialogProps) {
  const [saving, setSaving] = useState(false)
  return (
    <Dialog open={open} onOpenChange={next => !next && !saving && rest.onClose()}>
      <DialogContent aria-describedby={undefined} closeDisabled={saving}>
        <DialogTitle>AI 信息</DialogTitle>
        <InfoForm {...rest} saving={saving} setSaving={setSaving} />
      </DialogContent>
    </Dialog>
  )
}

type InfoFormProps = Omit<StaffInfoDialogProps, 'open'> & { saving: boolean; setSaving(saving: boolean): void }

function InfoForm({ record, onClose, onSaved, saving, setSaving }: InfoFormProps) {
  const [name, setName] = useState(record.name)
  const [remark, setRemark] = useState(typeof record.data.remark === 'string' ? record.data.remark : '')
  const [failure, setFailure] = useState('')

  /** A name that the wizard has given may be longer, as long as it stays. */
  function wrongName(): string {
    if (!name.trim()) return '请输入昵称'
    return name !== record.name && name.length > LONGEST_NAME ? '昵称最多30字' : ''
  }
  async function save() {
    if (saving) return
    const wrong = wrongName()
    setFailure(wrong)
    if (wrong) return
    const scope = workspaceScopeKey()
    setSaving(true)
    try {
      const saved = await saveRecord<AiStaff['data']>('staff', name, { ...record.data, remark }, record)
      if (scope !== workspaceScopeKey()) return
      onSaved(saved)
      onClose()
    } catch (error) {
      setFailure(cleanBridgeError(error, '保存失败'))
    } finally {
      setSaving(false)
    }
  }
  return (
    <>
      <Field label="昵称">
        <Input
          maxLength={LONGEST_NAME}
          placeholder="请输入 AI 昵称"
          value={name}
          disabled={saving}
          onChange={event => setName(event.target.value)}
          onKeyDown={onEnter(() => void save())}
        />
        <small className="staff-count">
          {name.length}/{LONGEST_NAME}
        </small>
      </Field>
      <Field label="备注信息">
        <Textarea
          rows={3}
          maxLength={LONGEST_REMARK}
          placeholder="仅用于内部备注 AI，与 AI 实际接待效果无关"
          value={remark}
          disabled={saving}
          onChange={event => setRemark(event.target.value)}
        />
        <small className="staff-count">
          {remark.length}/{LONGEST_REMARK}
        </small>
      </Field>
      {failure && (
        <p className="trouble" role="alert">
          {failure}
        </p>
      )}
      <DialogFooter>
        <Button variant="outline" disabled={saving} onClick={onClose}>
          取消
        </Button>
        <Button busy={saving} onClick={save}>
          {saving ? '保存中…' : '保存'}
        </Button>
      </DialogFooter>
    </>
  )
}
