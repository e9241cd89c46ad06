import { Trash2 } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import type { LibraryAsset, MediaAsset } from '#common/creation/media.ts'
import {
  Button,
  Dialog,
  DialogContent,
  DialogTitle,
  LoadingFace,
  Tooltip,
  TooltipContent,
  TooltipTrigger,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { useSignedMediaUrl } from '../../media/media-url.ts'
import { useNear } from '../../media/use-near.ts'
import { timeText, type WorkflowArtifact } from '../../model/workflow/state.ts'
import './assets.css'

/** Converts an asset of the library to the artifact that `useSignedMediaUrl` takes. */
export const shownAsset = ({ id, name, kind, created_at, expires_at }: MediaAsset): WorkflowArtifact => ({
  id,
  label: name,
  kind: kind === 'photo' ? 'cover' : 'avatar',
  demo: false,
  downloadable: true,
  snapshot: {},
  createdAt: timeText(created_at),
  ...(expires_at && { expiresAt: expires_at }),
})

type AvatarThumbnailProps = {
  asset: LibraryAsset
  /** A low strip. */
  compact?: boolean
  /** Upright, like the video in which the person will speak. */
  portrait?: boolean
}

const PATIENCE = 15_000

/** The loading state of a cover. After a failure or timeout it is retried once, with a new URL. */
function useLoading(source: string | undefined, retry: number, tryAgain: () => void) {
  const attempt = `${retry}:${source}`
  const [ended, setEnded] = useState<{ attempt: string; status: 'loaded' | 'failed' }>()
  const status = ended?.attempt === attempt ? ended.status : 'loading'
  const fail = () => (retry === 0 ? tryAgain() : setEnded({ attempt, status: 'failed' }))

  const giveUp = useEffectEvent(fail)
  // biome-ignore lint/correctness/useExhaustiveDependencies: every attempt restarts the timeout
  useEffect(() => {
    if (status !== 'loading') return
    const timer = setTimeout(giveUp, PATIENCE)
    return () => clearTimeout(timer)
  }, [attempt, status])
  return { attempt, status, fail, loaded: () => setEnded({ attempt, status: 'loaded' }) }
}

/** The cover of one of the user's avatars: the photo, or the first picture of the video. */
export function AvatarThumbnail({ asset, compact, portrait }: AvatarThumbnailProps) {
  const { id, kind, duration } = asset
  // Lazy: in a long library, covers outside the view would delay the visible ones.
  const { near, watch } = useNear()
  const form = (compact && 'strip') || (portrait && 'portrait') || undefined
  return (
    <span ref={watch} className="avatar-cover" data-form={form}>
      {near && <Cover key={id} asset={asset} />}
      {kind !== 'photo' && !compact && <span className="length small">{(duration ?? 0).toFixed(1)}秒</span>}
    </span>
  )
}

function Cover({ asset }: { asset: LibraryAsset }) {
  const [retry, setRetry] = useState(0)
  const { source } = useSignedMediaUrl(shownAsset(asset), retry)
  const { attempt, status, fail, loaded } = useLoading(source, retry, () => setRetry(1))
  const label = `${asset.name}形象封面`
  if (status === 'failed') return <span className="small">封面加载失败</span>
  return (
    <>
      {status === 'loading' && <span className="small waiting">正在加载封面…</span>}
      <span className="shown" role="img" aria-label={label} aria-hidden={status === 'loading'}>
        {source && asset.kind === 'photo' && (
          <img key={attempt} src={source} alt={label} draggable={false} onLoad={loaded} onError={fail} />
        )}
        {source && asset.kind !== 'photo' && (
          <video
            key={attempt}
            src={source}
            aria-label={`${asset.name}首帧封面`}
            muted
            playsInline
            preload="metadata"
            onLoadedData={loaded}
            onError={fail}
          />
        )}
      </span>
    </>
  )
}

/** The picture of a photo avatar. */
export function PhotoAvatarImage({ id, name }: { id: string; name: string }) {
  const { near, watch } = useNear()
  const photo = shownAsset({ id, name, kind: 'photo', created_at: 0 })
  const { source, revision, recover } = useSignedMediaUrl(near ? photo : null)
  return (
    <span ref={watch} className="picture">
      {source && <img key={revision} src={source} alt={name} draggable={false} onError={() => void recover()} />}
    </span>
  )
}

type AvatarCardProps = {
  asset: LibraryAsset
  onDelete?(): void
  /** A deletion is running, of this avatar or another. */
  deleting?: boolean
}

/** A card for one of the user's avatars in the manager, with a button to delete it. */
export const AvatarCard = ({ asset, onDelete, deleting }: AvatarCardProps) => (
  <article className="media-card avatar-card">
    <span className="media">
      <AvatarThumbnail asset={asset} />
    </span>
    {onDelete && (
      <div className="tools">
        <Tooltip>
          <TooltipTrigger asChild>
            <Button variant="ghost" size="icon" aria-label={`删除${asset.name}`} disabled={deleting} onClick={onDelete}>
              <Trash2 className="icon" />
            </Button>
          </TooltipTrigger>
          <TooltipContent>删除形象</TooltipContent>
        </Tooltip>
      </div>
    )}
    <p title={asset.name}>
      {asset.name}
      {asset.camera_mode === 'dual' && '（双镜头）'}
    </p>
  </article>
)

type AvatarPreviewDialogProps = {
  /** The dialog is open while there is one. */
  asset: LibraryAsset | null | undefined
  onClose(): void
}

/** A dialog with a large preview of an avatar. */
export function AvatarPreviewDialog({ asset, onClose }: AvatarPreviewDialogProps) {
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
      // The first frame of a video is often black.
      onLoadedMetadata={({ currentTarget: video }) => {
        video.currentTime = Math.min(0.2, video.duration / 2)
      }}
      onError={anew}
    />
  )
}
