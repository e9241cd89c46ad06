/*
 * Shows the chosen sound source with its name and length, or an upload button if there is none; it
 * holds no state and reports each action to its parent through callbacks.
 */
import { Plus, X } from 'lucide-react'
import { Button, Tool } from '#ui/kit/parts/index.ts'
import { RemixAssetThumbnail } from '../asset-thumbnail.tsx'
import type { RemixAsset } from '../model/draft.ts'
import { lengthText } from '../model/words.ts'

type SoundSourceCardProps = {
  asset: RemixAsset | null
  label: string
  /**
   * Blocks replacing and removing, but not the preview, which stays usable while the settings are
   * locked.
   */
  disabled: boolean
  /**
   * Serves the empty card as well as the filled one: the upload button calls it to pick the first
   * source.
   */
  replace(): void
  preview(): void
  remove(): void
}

/** Where the sound comes from, or the place for it. */
export function SoundSourceCard({ asset, label, disabled, replace, preview, remove }: SoundSourceCardProps) {
  // Past this return `asset` is known to be set, so the lines below read its name and duration
  // without checks.
  if (!asset)
    return (
      <button type="button" className="upload" disabled={disabled} onClick={replace}>
        <Plus className="icon" />
        <b>{label}</b>
      </button>
    )
  return (
    <div className="remix-medium">
      <button type="button" aria-label="预览声音来源" onClick={preview}>
        <RemixAssetThumbnail asset={asset} />
      </button>
      <div className="words">
        <small className="quiet">{label}</small>
        <p className="cut" title={asset.name}>
          {asset.name}
        </p>
        <small className="quiet">{lengthText(asset.duration)}</small>
      </div>
      <Button variant="outline" size="sm" disabled={disabled} onClick={replace}>
        替换
      </Button>
      <Tool label="移除声音来源" disabled={disabled} onClick={remove}>
        <X className="icon" />
      </Tool>
    </div>
  )
}
