import { useEffect, useState } from 'react'
import { useWorkspaceStore, useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Field, Input } from '#ui/kit/parts/index.ts'
import { usePicked, useStore } from '#ui/kit/store.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { createNaming } from './naming.ts'

type WorkNameProps = {
  /** The accessible name, where the page has several name fields. */
  fieldName?: string
  /** Gets every rename in progress; the promise tells whether it has succeeded. */
  onRename?(renamed: Promise<boolean>): void
}

/** The name of the open project, and whether its draft is saved. */
export function WorkName({ fieldName, onRename }: WorkNameProps) {
  const { store, operations } = useWorkspaceStore()
  const name = usePicked(store, ({ active }) => active?.name ?? '')
  const syncError = useWorkspaceValue('syncError')
  const latest = useLatest(onRename)
  const [naming] = useState(() => {
    const project = store.read().active?.id
    return createNaming({
      name: () => store.read().active?.name ?? '',
      async rename(wanted) {
        // The field is unmounted after another project has been opened.
        if (store.read().active?.id !== project) return false
        const failed = (error: unknown) => {
          toastFailure(error)
          return false
        }
        const renamed = operations.rename(wanted).then(() => true, failed)
        latest.current?.(renamed)
        return renamed
      },
    })
  })
  const { typed } = useStore(naming.store)
  useEffect(() => naming.leave, [naming])
  return (
    <Field label="作品名称" className="work-name" hint="草稿自动保存" error={syncError}>
      <Input
        aria-label={fieldName}
        value={typed ?? name}
        onChange={event => naming.type(event.target.value)}
        onBlur={naming.leave}
      />
    </Field>
  )
}
