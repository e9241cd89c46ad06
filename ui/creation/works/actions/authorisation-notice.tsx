/*
 * Shows a dialog while the note in the shared store matches both the account and the open project.
 * Either button clears the note, and confirming also goes to the project's route.
 */
import { useRouter } from '@tanstack/react-router'
import type { SessionScope } from '#common/account.ts'
import { ConfirmDialog } from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import { reopenRouteFor } from '../../model/projects/routes.ts'
import { useCreationWorkspace } from '../../workspace/creation-workspace.tsx'
import { authorisation } from './authorisation-note.ts'

/** Comes up once the project of a work that needs somebody's agreement is open. The agreement itself can't be given yet. */
export function AuthorisationNotice({ ownerId, generation }: SessionScope) {
  const { note } = useStore(authorisation)
  const { active } = useCreationWorkspace()
  const router = useRouter()
  // Without a note the first comparison already fails, so a missing note can't match a missing
  // project by undefined === undefined.
  const isOurs = note?.ownerId === ownerId && note.generation === generation && note.projectId === active?.id
  const route = active ? reopenRouteFor(active.id, [active]) : undefined
  const close = () => authorisation.set({ note: null })
  const edit = () => {
    // Closes the dialog even when the project has no route to go to.
    close()
    if (route) router.history.push(route)
  }
  return (
    <ConfirmDialog
      open={isOurs}
      title="需要本人形象授权"
      text="在线授权还在制作中，这个版本暂时不能在这里完成。请先更换其他形象或参考素材，再重新生成。"
      confirmLabel="去更换形象"
      cancelLabel="关闭"
      onConfirm={edit}
      onCancel={close}
    />
  )
}
