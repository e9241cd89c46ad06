/*
 * Edits an account's remark as a local draft and hands it to the parent on saving, which also
 * controls closing, progress and the error shown at the field.
 */
import { useState } from 'react'
import { Button, Dialog, DialogContent, DialogFooter, DialogTitle, Field, Input } from '#ui/kit/parts/index.ts'
import type { AccountDialogProps } from '../account-menu.tsx'

/**
 * Limits the input and appears in the counter. Both count UTF-16 units, so they agree: an emoji
 * such as 😀 takes 2 of the 50.
 */
const MOST = 50

export const RemarkDialog = (props: AccountDialogProps) => (
  <Dialog open={props.open} onOpenChange={next => !next && props.onClose()}>
    <DialogContent aria-describedby={undefined} closeDisabled={props.busy}>
      <RemarkForm {...props} />
    </DialogContent>
  </Dialog>
)

/** Stands only while its dialog does, so that every opening begins with what is stored. */
function RemarkForm({ account, busy, error, onClose, onControl }: AccountDialogProps) {
  // A missing remark becomes an empty text, which keeps the input controlled and gives the counter
  // a length. The draft is sent untrimmed, and clearing the field sends the empty text.
  const [remark, setRemark] = useState(account.data.remark ?? '')
  return (
    <>
      <DialogTitle>编辑备注</DialogTitle>
      <dl className="account-fact">
        <dt className="quiet">账号名称</dt>
        <dd>{account.name}</dd>
      </dl>
      <Field label="备注" hint={`${remark.length}/${MOST}`} error={error}>
        <Input
          placeholder="请输入备注"
          maxLength={MOST}
          value={remark}
          disabled={busy}
          onChange={event => setRemark(event.target.value)}
        />
      </Field>
      <DialogFooter>
        <Button variant="outline" disabled={busy} onClick={onClose}>
          取消
        </Button>
        <Button busy={busy} onClick={() => onControl({ operation: 'remark', value: remark })}>
          {busy ? '保存中…' : '保存'}
        </Button>
      </DialogFooter>
    </>
  )
}
