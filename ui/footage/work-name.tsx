import { useHeldWorkspace, useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Field, Input } from '#ui/kit/parts/index.ts'
import { usePicked } from '#ui/kit/store.ts'

type WorkNameProps = {
  label: string
  /** Gets every change that is on its way; it answers whether the work has the new name. */
  onRename?(renamed: Promise<boolean>): void
}

/** The name of the open project, and whether its draft is safe. */
export function WorkName({ label, onRename }: WorkNameProps) {
  const { store, operations } = useHeldWorkspace()
  const name = usePicked(store, ({ active }) => active?.name ?? '')
  const syncError = useWorkspaceValue('syncError')
  return (
    <Field label={label} className="work-name" hint="草稿自动保存" error={syncError}>
      <Input
        key={name}
        defaultValue={name}
        onBlur={({ target: { value } }) => {
          if (value.trim() === name) return
          const failed = (error: unknown) => {
            toastFailure(error)
            return false
          }
          const renamed = operations.rename(value).then(() => true, failed)
          onRename?.(renamed)
        }}
      />
    </Field>
  )
}
