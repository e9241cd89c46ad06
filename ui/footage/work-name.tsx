import { useEffect, useState } from 'react'
import { nameOf, newNameOf } from '#ui/creation/model/projects/name.ts'
import { useWorkspaceStore, useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Field, Input } from '#ui/kit/parts/index.ts'
import { usePicked } from '#ui/kit/store.ts'

/**
 * The name of the open project, and whether its draft is saved. `fieldName`: the accessible name, where the page has
 * several name fields.
 */
export function WorkName({ fieldName }: { fieldName?: string }) {
  const { store, operations } = useWorkspaceStore()
  const name = usePicked(store, ({ active }) => (active ? nameOf(active) : ''))
  const syncError = useWorkspaceValue('syncError')
  /** The text while it is being typed, which may be blank; null at other times. */
  const [typed, setTyped] = useState<string | null>(null)
  const [leave] = useState(() => {
    const project = store.read().active?.id
    return () => {
      const open = store.read().active
      const wanted = open?.id === project && open && newNameOf(open)
      if (wanted) operations.rename(wanted).catch(toastFailure)
    }
  })
  useEffect(() => leave, [leave])
  return (
    <Field label="作品名称" className="work-name" hint="草稿自动保存" error={syncError}>
      <Input
        aria-label={fieldName}
        maxLength={80}
        value={typed ?? name}
        onChange={({ target: { value } }) => {
          setTyped(value)
          operations.patchDraft({ newName: value.trim() })
        }}
        onBlur={() => {
          setTyped(null)
          leave()
        }}
      />
    </Field>
  )
}
