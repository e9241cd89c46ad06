/*
 * Asks for a new name of a conversation. The form edits a local copy of the title, and `save`
 * sends it trimmed. The dialog closes only after the rename succeeded; a failure appears at the
 * field and leaves the input as typed.
 */
import { type FormEvent, useState } from 'react'
import type { SessionRow } from '#common/agent/wire.ts'
import { messageOf } from '#common/failure.ts'
import { Button } from '#ui/kit/parts/buttons.tsx'
import { Field, Input } from '#ui/kit/parts/fields/fields.tsx'
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '#ui/kit/parts/over/dialogs.tsx'
import { usePage } from '../services/use-page.ts'

export function RenameDialog({ row, onClose }: { row: SessionRow; onClose(): void }) {
  const { conversations } = usePage()
  // Taken from the row at mount only, so a title that changes meanwhile doesn't overwrite what the
  // user types.
  const [title, setTitle] = useState(row.projections.values.title)
  const [error, setError] = useState('')
  const [busy, setBusy] = useState(false)
  const save = async (event: FormEvent) => {
    event.preventDefault()
    setBusy(true)
    try {
      await conversations.rename(row.sessionId, title.trim())
      onClose()
    } catch (failure) {
      // Only a failure ends the busy state; after success, `onClose` is expected to take the
      // dialog away.
      setError(messageOf(failure))
      setBusy(false)
    }
  }
  return (
    <Dialog open onOpenChange={open => !open && onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>重命名对话</DialogTitle>
        </DialogHeader>
        <form className="stack" onSubmit={save}>
          <Field label="名称" error={error}>
            <Input value={title} maxLength={80} onChange={event => setTitle(event.target.value)} />
          </Field>
          <DialogFooter>
            <Button type="submit" busy={busy} disabled={!title.trim()}>
              保存
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
