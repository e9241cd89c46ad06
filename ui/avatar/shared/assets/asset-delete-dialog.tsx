/*
 * Asks for confirmation and runs the deletion its parent passes in. Confirming awaits `onDelete`
 * and then calls `onClose`; a rejected `onDelete` leaves the dialog open with a message, ready for
 * another try. The parent owns `asset` and thereby decides when the dialog is open.
 */
import { useState } from 'react'
import type { LibraryAsset } from '#ui/creation/cloud/records.ts'
import { cleanBridgeError } from '#ui/creation/model/requests/failures.ts'
import { ConfirmDialog } from '#ui/frame/parts/index.ts'
import { useLastShown } from './use-last-shown.ts'

type AssetDeleteDialogProps = {
  /** The dialog is open while there is one. */
  asset: LibraryAsset | null | undefined
  /** The current creation uses it. */
  linked: boolean
  onClose(): void
  onDelete(asset: LibraryAsset): Promise<void>
}

const linkedNotes = {
  photo: '当前正在选用此形象，删除后需重新选择。',
  other: '此素材已绑定当前画中画，删除后会移除对应绑定。',
}

/** Asks before an asset is deleted, and stays until it is. */
export function AssetDeleteDialog({ asset, linked, onClose, onDelete }: AssetDeleteDialogProps) {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const shown = useLastShown(asset)
  if (!shown) return null
  const isPhoto = shown.kind === 'photo'

  async function remove(chosen: LibraryAsset) {
    setBusy(true)
    setError('')
    try {
      await onDelete(chosen)
      onClose()
    } catch (failure) {
      setError(cleanBridgeError(failure, '删除失败，请重试'))
    }
    // Reached after success and failure alike, as the `catch` handles the error.
    setBusy(false)
  }
  return (
    <ConfirmDialog
      open={Boolean(asset)}
      title={`删除${isPhoto ? '照片形象' : '素材'}？`}
      text={`确定删除“${shown.name}”吗？${linked ? linkedNotes[isPhoto ? 'photo' : 'other'] : ''}已生成的作品文件会保留。`}
      confirmLabel={busy ? '正在删除…' : '确认删除'}
      destructive
      busy={busy}
      error={error}
      onConfirm={() => void remove(shown)}
      onCancel={() => {
        // The state here outlives a closed dialog, so an old error would show again for the next
        // asset.
        setError('')
        onClose()
      }}
    />
  )
}
