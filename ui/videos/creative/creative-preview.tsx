/*
 * Shows a project's video in a frame fitted to its dimensions, or a placeholder that tells apart
 * no video, loading and failure.
 */
import { Play } from 'lucide-react'
import type { LibraryAsset } from '#common/creation/media.ts'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import { useAssetMedia } from '#ui/creation/media/use-asset-media-url.ts'
import { shownAsset } from '#ui/creation/pieces/index.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'

/** The latest video of the project. */
export function CreativePreview({ asset }: { asset: LibraryAsset | undefined }) {
  // An asset's own `url`, if not empty, is passed as `dataUrl` and wins over what `shownAsset`
  // returns. The player below is keyed by asset id, so another video gets a fresh player.
  const { url, failed } = useAssetMedia(asset && { ...shownAsset(asset), ...(asset.url && { dataUrl: asset.url }) })
  const missing = failed ? '视频暂无法预览' : '正在加载视频…'
  return (
    <>
      <header className="beside">
        <h2>视频预览</h2>
        <span className="small quiet push">{asset ? '最近生成' : '生成后查看'}</span>
      </header>
      {asset && url ? (
        <AspectFitFrame dimensions={asset} label="创意视频预览">
          <VideoPlayer key={asset.id} label="创意视频播放" src={url} />
        </AspectFitFrame>
      ) : (
        <div className="nothing">
          <Play className="icon" />
          {asset ? missing : '暂无创意视频'}
        </div>
      )}
    </>
  )
}
