/*
 * Asks for optional notes and has the copy written anew through `reviseCopy`. If an earlier
 * request is still open, the same button fetches its result instead, and the notes are locked. The
 * dialog closes itself only after a text has come.
 */
import { useState } from 'react'
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Field,
  Textarea,
} from '#ui/kit/parts/index.ts'
import { MAX_NOTES, type TextWork } from '../requests/index.ts'
import { reviseCopy } from './revision.ts'

type Props = {
  open: boolean
  work: TextWork
  busy: boolean
  /** An earlier revision is still open: that one is looked up. */
  pending: boolean
  onClose(): void
}

/**
 * Attempts to close are ignored while busy, so the form stays until the outcome is known. The form
 * sits inside the content because its notes are cleared by being unmounted with it.
 */
export const RevisionDialog = ({ open, ...props }: Props) => (
  <Dialog open={open} onOpenChange={() => !props.busy && props.onClose()}>
    <DialogContent className="revision-dialog" closeDisabled={props.busy}>
      <RevisionForm {...props} />
    </DialogContent>
  </Dialog>
)

/** Its notes begin empty at every opening. */
function RevisionForm({ work, busy, pending, onClose }: Omit<Props, 'open'>) {
  const [notes, setNotes] = useState('')
  // On `false` the dialog stays open with the notes intact, ready for another press. Errors have
  // been reported by `reviseCopy` already.
  const revise = async () => {
    if (await reviseCopy(work, notes)) onClose()
  }
  return (
    <>
      <DialogHeader>
        <DialogTitle>重新生成文案？</DialogTitle>
        <DialogDescription>
          {pending
            ? '上次生成的结果尚待确认，将查询同一请求。'
            : '不填写时，按最初的创作条件重新生成；填写后，结合当前文案按意见修改。'}
        </DialogDescription>
      </DialogHeader>
      <Field label="修改意见（选填）">
        <Textarea
          rows={5}
          value={notes}
          maxLength={MAX_NOTES}
          placeholder={pending ? undefined : '例如：开头更直接一些，缩短到150字，语气更亲切'}
          disabled={busy || pending}
          onChange={event => setNotes(event.target.value)}
        />
      </Field>
      <DialogFooter>
        <Button variant="outline" disabled={busy} onClick={onClose}>
          取消
        </Button>
        <Button busy={busy} onClick={revise}>
          {busy ? '生成中…' : pending ? '查询结果' : '重新生成'}
        </Button>
      </DialogFooter>
    </>
  )
}
