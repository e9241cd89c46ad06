/*
 * Asks for the name of a knowledge space and stores it, for a new space as well as for an existing
 * one. The form checks the name, writes through saving.run and closes the dialog only after
 * success. A failed check or write leaves it open with what was typed.
 */
import { useState } from 'react'
import { useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { useIdempotentRecordSave } from '#ui/console/shared/requests/use-record-writes.ts'
import { DialogTitle, Field, Input, onEnter } from '#ui/kit/parts/index.ts'
import { type DialogForm, FormDialog, FormFoot } from '../../shared/form-save.tsx'
import { type KnowledgeSpace, spaceNameTrouble } from './spaces.ts'

type SpaceNameDialogProps = {
  open: boolean
  /** Null creates a new space. */
  space: KnowledgeSpace | null
  onClose(): void
}

/** Creates or renames a space. */
export const SpaceNameDialog = ({ open, space, onClose }: SpaceNameDialogProps) => (
  <FormDialog open={open} onClose={onClose}>
    {form => <NameForm space={space} {...form} />}
  </FormDialog>
)

type NameFormProps = Pick<SpaceNameDialogProps, 'space'> & DialogForm

function NameForm({ space, saving, onClose }: NameFormProps) {
  /**
   * The version that the dialog opened with, so that a colleague's change in the meantime causes a conflict instead of
   * being overwritten.
   */
  const [record] = useState(space)
  const [name, setName] = useState(record?.name ?? '')
  const [trouble, setTrouble] = useState('')
  const saveOnce = useIdempotentRecordSave()
  const refresh = useConsoleRefresh()

  // The order matters: nothing is sent under an invalid name, and the dialog closes before the
  // refresh so that it doesn't wait for it.
  async function save() {
    const wrong = spaceNameTrouble(name)
    setTrouble(wrong)
    if (wrong) return
    // A rename passes on the data of the opened record with the new name; a new space has empty
    // data and no record.
    if (!(await saving.run(() => saveOnce('knowledge_space', name, record?.data ?? {}, record ?? undefined)))) return
    onClose()
    await refresh()
  }
  return (
    <>
      <DialogTitle>{record ? '编辑名称' : '创建知识库'}</DialogTitle>
      <Field label="知识库名称*" error={trouble}>
        <Input
          autoFocus
          placeholder="请输入知识库名称"
          value={name}
          readOnly={saving.busy}
          onChange={event => {
            // Typing makes both messages outdated, that of the check and that of the last write.
            setName(event.target.value)
            setTrouble('')
            saving.setError('')
          }}
          onKeyDown={onEnter(() => void save())}
        />
      </Field>
      <FormFoot saving={saving} onCancel={onClose} onConfirm={() => void save()} />
    </>
  )
}
