/*
 * Asks for a role's name, for a new role or a rename, and hands it to the caller. The parent opens
 * the dialog by passing a naming and closes it by passing null, while the form keeps its own
 * draft. While a save runs or its outcome is unclear, the name is frozen and the dialog can't be
 * dismissed.
 */
import { useState } from 'react'
import {
  Button,
  Dialog,
  DialogContent,
  DialogFooter,
  DialogTitle,
  Field,
  Input,
  onEnter,
  useLastShown,
} from '#ui/kit/parts/index.ts'

export type Naming = {
  mode: 'create' | 'rename'
  name: string
  /** Of this opening: a role is made once. */
  key: string
}

type RoleDialogProps = {
  naming: Naming | null
  busy: boolean
  unclear: boolean
  onClose(): void
  onSave(naming: Naming): void
}

export function RoleDialog({ naming, busy, unclear, onClose, ...rest }: RoleDialogProps) {
  const shown = useLastShown(naming)
  // Locking doesn't cover the save button: with an unclear outcome, pressing it again is how the
  // user asks about the original request.
  const locked = busy || unclear
  return (
    <Dialog open={naming !== null} onOpenChange={next => !next && !locked && onClose()}>
      <DialogContent aria-describedby={undefined} closeDisabled={locked}>
        <DialogTitle>{shown?.mode === 'rename' ? '编辑角色' : '创建角色'}</DialogTitle>
        {shown && <NameForm key={shown.key} start={shown} busy={busy} unclear={unclear} onClose={onClose} {...rest} />}
      </DialogContent>
    </Dialog>
  )
}

type NameFormProps = Omit<RoleDialogProps, 'naming'> & { start: Naming }

function NameForm({ start, busy, unclear, onClose, onSave }: NameFormProps) {
  // start.name is read on mount alone, so a fresh draft for another opening depends on the key
  // given to this form.
  const [name, setName] = useState(start.name)
  // A blank name such as '  ' trims to '' and saves nothing, by Enter or by button. The mode and
  // key of this opening go along unchanged.
  const save = () => name.trim() && onSave({ ...start, name })
  return (
    <>
      <Field label="角色名称">
        <Input
          placeholder="输入角色名称"
          maxLength={50}
          value={name}
          disabled={busy || unclear}
          onChange={event => setName(event.target.value)}
          onKeyDown={onEnter(save)}
        />
      </Field>
      {unclear && (
        <p className="trouble" role="status">
          保存回执未确认，请点击保存查询原请求。
        </p>
      )}
      <DialogFooter>
        <Button variant="outline" disabled={busy || unclear} onClick={onClose}>
          取消
        </Button>
        <Button busy={busy} disabled={!name.trim()} onClick={save}>
          {busy ? '保存中…' : '保存'}
        </Button>
      </DialogFooter>
    </>
  )
}
