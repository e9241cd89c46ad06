import { useEffect, useRef, useState } from 'react'
import type { LibraryAsset } from '#common/creation/media.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { ModeDrawing } from '#ui/kit/drawings/index.ts'
import { ConfirmDialog, EmptyFace, FailedFace, LoadingFace, useLastShown } from '#ui/kit/parts/index.ts'
import './assets.css'

type Named = Pick<LibraryAsset, 'id' | 'name' | 'kind'>

type AssetDeleteDialogProps<Asset> = {
  /** The dialog is open while there is one. */
  asset: Asset | null | undefined
  /** The current creation uses it. */
  linked: boolean
  onClose(): void
  onDelete(asset: Asset): Promise<void>
}

const linkedNotes = {
  photo: '当前正在选用此形象，删除后需重新选择。',
  other: '此素材已绑定当前画中画，删除后会移除对应绑定。',
}

/** Asks before an asset is deleted, and stays until it is. */
export function AssetDeleteDialog<Asset extends Named>(props: AssetDeleteDialogProps<Asset>) {
  const { asset, linked, onClose, onDelete } = props
  const [{ busy, error }, setDeletion] = useState<{ busy?: boolean; error?: string }>({})
  /** Cancel counter: raised for another asset and on unmount, so that an earlier deletion changes no state. */
  const run = useRef(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: every asset resets the state
  useEffect(() => {
    setDeletion({})
    return () => void run.current++
  }, [asset?.id])
  const shown = useLastShown(asset)
  if (!shown) return null
  const isPhoto = shown.kind === 'photo'

  async function remove(chosen: Asset) {
    const own = run.current
    setDeletion({ busy: true })
    try {
      await onDelete(chosen)
      if (own === run.current) onClose()
    } catch (failure) {
      if (own === run.current) setDeletion({ error: cleanBridgeError(failure, '删除失败，请重试') })
    }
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
      onConfirm={() => asset && void remove(asset)}
      onCancel={onClose}
    />
  )
}

type ListFaceProps = {
  list: { assets: readonly unknown[]; loading: boolean; error: string; refresh(): unknown }
  /** The texts for an empty library, and for a search without matches. */
  none: string
  noMatch: string
}

/** Replaces an empty list of a manager: loading, failed, empty or no match. */
export function ListFace({ list: { assets, loading, error, refresh }, none, noMatch }: ListFaceProps) {
  if (error) return <FailedFace title="暂时无法读取形象" text={error} onRetry={() => void refresh()} />
  if (loading) return <LoadingFace />
  return assets.length > 0 ? (
    <EmptyFace title={noMatch} />
  ) : (
    <EmptyFace drawing={<ModeDrawing name="avatar" />} title={none} />
  )
}

const uses = {
  film: '视频中的人脸和声音信息，用来制作数字人',
  photo: '照片中的人脸信息，用来制作数字人',
  voice: '录音中的声音信息，用来合成配音',
} as const

type ConsentNoteProps = {
  to: keyof typeof uses
  /** What is still missing, or the state of the upload. */
  status: string
}

/** The consent to process a face or a voice, beside the button that saves it. The user agreement requires it. */
export const ConsentNote = ({ to, status }: ConsentNoteProps) => (
  <div className="note consent">
    {status && <span role="status">{status}</span>}
    <p className="small">保存即表示你单独同意我们处理{uses[to]}；如果是别人的，你已取得本人的单独同意。</p>
  </div>
)
