/*
 * Shows one asset in a dialog, as sound alone or as an image or video in a fitted frame. The
 * `kind` prop picks the description and the sound player, while the asset's own kind decides
 * between image and video. The frame follows the stored size until the loaded medium reports its
 * own.
 */
import { useState } from 'react'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import { SourceAudioPreview } from '#ui/creation/pieces/index.ts'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle, Failure } from '#ui/kit/parts/index.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import type { RemixAsset } from '../model/draft.ts'
import { isPicture } from '../model/words.ts'
import { useRemixAssetUrl } from '../use-remix-asset-url.ts'

const texts = {
  oral: '预览口播人物与原声',
  picture: '查看画面素材；生成时不使用辅助视频的音轨',
  audio: '仅试听声音；画面需单独添加到素材池',
}

type PreviewDialogProps = { kind: keyof typeof texts; asset: RemixAsset | null; onClose(): void }

/** One of the media that a remix is made from. */
export function PreviewDialog({ kind, asset, onClose }: PreviewDialogProps) {
  const { url, error } = useRemixAssetUrl(asset)
  const [own, setOwn] = useState<{ width: number; height: number }>()
  // An asset stored as 1920 by 1080 is framed in landscape at once; one without sizes, or a null
  // asset, gets 9 by 16 until something is measured.
  const { name = '声音来源', width = 9, height = 16 } = asset ?? {}

  function medium() {
    // Tested before the kind, so a failed lookup takes the place of the sound player as well as
    // the frame.
    if (error) return <Failure title="无法预览" cause={error} />
    // This is the role the asset was opened in, not its media type: whatever its own kind, only
    // the sound player is shown here.
    if (kind === 'audio') return <SourceAudioPreview source={url} kind={asset?.kind ?? 'audio'} />
    return (
      <div className="remix-preview">
        <AspectFitFrame dimensions={own ?? { width, height }}>
          {isPicture(asset?.kind ?? '') ? (
            url && (
              <img
                src={url}
                alt={asset?.name || '画面素材'}
                onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) =>
                  setOwn({ width: naturalWidth, height: naturalHeight })
                }
              />
            )
          ) : (
            <VideoPlayer label={name} src={url} times onSize={setOwn} />
          )}
        </AspectFitFrame>
      </div>
    )
  }
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle className="cut" title={name}>
            {name}
          </DialogTitle>
          <DialogDescription>{texts[kind]}</DialogDescription>
        </DialogHeader>
        {medium()}
      </DialogContent>
    </Dialog>
  )
}
