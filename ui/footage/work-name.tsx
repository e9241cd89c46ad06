import { useWorkspaceStore, useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Field, Input } from '#ui/kit/parts/index.ts'
import { usePicked } from '#ui/kit/store.ts'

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

  function rename(input: HTMLInputElement) {
    const wanted = input.value.trim()
    if (wanted === '') input.value = name
    if (wanted === '' || wanted === name) return
    const failed = (error: unknown) => {
      toastFailure(error)
      return false
    }
    const renamed = operations.rename(wanted).then(() => true, failed)
    onRename?.(renamed)
  }
  return (
    <Field label="作品名称" className="work-name" hint="草稿自动保存" error={syncError}>
      <Input key={name} aria-label={fieldName} defaultValue={name} onBlur={event => rename(event.currentTarget)} />
    </Field>
  )
}
