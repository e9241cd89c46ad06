/*
 * Opens a dialog with a large photo or video for as long as it is given an asset. The inner
 * component gets a signed address, shows a loading face until there is one, and asks for recovery
 * when the media fails.
 */
import type { LibraryAsset } from '#common/creation/media.ts'
import { Dialog, DialogContent, DialogTitle, LoadingFace, useLastShown } from '#ui/kit/parts/index.ts'
import { useSignedMediaUrl } from '../../media/use-signed-media-url.ts'
import { shownAsset } from './shown-asset.ts'
import './assets.css'

type AvatarPreviewDialogProps = {
  /** The dialog is open while there is one. */
  asset: LibraryAsset | null | undefined
  /**
   * The owner has to clear `asset` here, since the dialog has no open state of its own.
   */
  onClose(): void
}

/** One avatar, as large as the window allows. */
export function AvatarPreviewDialog({ asset, onClose }: AvatarPreviewDialogProps) {
  // Keeps the content in place when `asset` turns null on closing.
  const shown = useLastShown(asset)
  return (
    <Dialog open={Boolean(asset)} onOpenChange={open => !open && onClose()}>
      <DialogContent className="avatar-preview" aria-describedby={undefined}>
        <DialogTitle className="only-spoken">数字人形象预览</DialogTitle>
        {shown && <LargeAvatar key={shown.id} asset={shown} />}
      </DialogContent>
    </Dialog>
  )
}

function LargeAvatar({ asset }: { asset: LibraryAsset }) {
  const { source, revision, recover } = useSignedMediaUrl(shownAsset(asset))
  if (!source) return <LoadingFace label="正在加载形象预览…" />
  // A new revision changes the key, which makes a fresh element load.
  const anew = () => void recover()
  if (asset.kind === 'photo') return <img key={revision} src={source} alt="形象大图" draggable={false} onError={anew} />
  return (
    <video
      key={revision}
      src={source}
      aria-label="形象大图"
      muted
      playsInline
      preload="auto"
      // The very first picture of a film is often black.
      onLoadedMetadata={({ currentTarget: video }) => {
        // Half the duration limits short clips: 10 seconds give 0.2, but 0.3 seconds give 0.15.
        video.currentTime = Math.min(0.2, video.duration / 2)
      }}
      onError={anew}
    />
  )
}
