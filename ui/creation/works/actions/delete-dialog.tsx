/*
 * Asks before a work is deleted and runs deleteWork with the cloud, the workspace and the list
 * plugged in. Success closes the dialog; a failure keeps it open with the error, ready for another
 * try.
 */
import { useState } from 'react'
import type { SessionScope } from '#common/account.ts'
import type { WorksItem } from '#common/creation/works.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { ConfirmDialog } from '#ui/kit/parts/index.ts'
import { callCloud } from '../../cloud/call-cloud.ts'
import { workspaceActions } from '../../workspace/actions.ts'
import { isSignedIn } from '../downloads/downloads.ts'
import type { WorksList } from '../works-list.ts'
import { deleteWork } from './work-actions.ts'

type DeleteDialogProps = { work: WorksItem; account: SessionScope; list: WorksList; onClose(): void }

/** The confirmation for deleting a work; stays open until the work is deleted. */
export function DeleteDialog({ work: { id, title }, account, list, onClose }: DeleteDialogProps) {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  async function remove() {
    setBusy(true)
    setError('')
    try {
      await deleteWork(id, {
        ask: callCloud,
        forgetProject: workspaceActions.forgetProject,
        // deleteWork asks this after the cloud's answer and again after the local cleanup. On a no
        // it stops quietly and still resolves, so the dialog closes then, too.
        holds: () => isSignedIn(account),
        gone: () => void list.remove(id),
      })
      onClose()
    } catch (failure) {
      // A failed local cleanup doesn't end up here, because deleteWork turns it into a toast.
      setError(cleanBridgeError(failure, '删除失败，请重试'))
      void list.refreshQuietly()
    }
    setBusy(false)
  }
  return (
    <ConfirmDialog
      open
      title="删除此作品？"
      text={`将删除「${title}」的本机工程、云端工程和项目文件，无法恢复。已下载到下载目录的文件会保留。`}
      confirmLabel={busy ? '删除中…' : '确认删除'}
      destructive
      busy={busy}
      error={error}
      onConfirm={remove}
      onCancel={onClose}
    />
  )
}
