/*
 * Asks for a group's name and posts it, calling onSaved when the request is done. The name is read
 * from local state, so it survives closing unless the caller mounts the dialog anew.
 */
import { useState } from 'react'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { useOpenedRequest } from '#ui/console/shared/requests/use-record-writes.ts'
import { Field, Input, onEnter } from '#ui/kit/parts/index.ts'
import type { useAlone } from '#ui/kit/use-alone.ts'
import { TeamDialog } from '../team-dialog.tsx'

type GroupDialogProps = { open: boolean; one: ReturnType<typeof useAlone>; onClose(): void; onSaved(): void }

export function GroupDialog({ open, one, onClose, onSaved }: GroupDialogProps) {
  const [name, setName] = useState('')
  const { unclear, locked, submit } = useOpenedRequest<{ name: string }, unknown>({
    rule: 'standard',
    one,
    // Passes on the key it receives, so the request is identified by it.
    send: (body, key) => customerRequest('POST', '/team/groups', body, key),
    onDone: onSaved,
  })
  // A name of nothing but spaces doesn't count.
  const ready = name.trim() !== ''
  // The check is repeated here because Enter in the field reaches this without the confirm button.
  // The name is trimmed only now, so spaces can be typed in between.
  const save = () => ready && void submit({ name: name.trim() })
  return (
    <TeamDialog
      open={open}
      locked={locked}
      ready={ready}
      onClose={onClose}
      title="添加分组"
      busy={one.busy}
      unclear={unclear ? '回执未确认，请重试原添加请求。' : ''}
      confirm={one.busy ? '添加中…' : '添加'}
      onConfirm={save}
    >
      <Field label="分组名称">
        <Input
          placeholder="请输入分组名称"
          maxLength={50}
          value={name}
          onChange={event => setName(event.target.value)}
          onKeyDown={onEnter(save)}
        />
      </Field>
    </TeamDialog>
  )
}
