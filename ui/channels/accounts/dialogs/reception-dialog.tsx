/*
 * Asks for confirmation before an account's reception is turned on or off. One boolean, fixed when
 * the question mounts, selects the texts and is also the value sent through onControl, so the user
 * confirms exactly what is sent. The parent performs the change and controls open, busy and error.
 */
import { useState } from 'react'
import { Button, Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from '#ui/kit/parts/index.ts'
import type { AccountDialogProps } from '../account-menu.tsx'

/**
 * The parent owns the open state, so only requests to close are passed on.
 */
export const ReceptionDialog = (props: AccountDialogProps) => (
  <Dialog open={props.open} onOpenChange={next => !next && props.onClose()}>
    <DialogContent closeDisabled={props.busy}>
      <ReceptionQuestion {...props} />
    </DialogContent>
  </Dialog>
)

/**
 * Only an explicit false counts as turned off. With true or a missing value the question is about
 * turning off, and confirming sends false.
 */
function ReceptionQuestion({ account, busy, error, onClose, onControl }: AccountDialogProps) {
  // The account is switched before the dialog has faded: the question stays what it was.
  const [turnsOn] = useState(account.data.reception_enabled === false)
  return (
    <>
      <DialogTitle>{turnsOn ? '开启接待' : '关闭接待'}</DialogTitle>
      <DialogDescription>
        {turnsOn ? '开启后将处理后续的顾客咨询。' : '关闭后停止该账号的自动接待，已有顾客和消息仍可查看。'}
      </DialogDescription>
      {error && (
        <p className="trouble" role="alert">
          {error}
        </p>
      )}
      <DialogFooter>
        <Button variant="outline" disabled={busy} onClick={onClose}>
          取消
        </Button>
        <Button busy={busy} onClick={() => onControl({ operation: 'reception', value: turnsOn })}>
          {busy ? '保存中…' : '确定'}
        </Button>
      </DialogFooter>
    </>
  )
}
