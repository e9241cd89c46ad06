/*
 * Draws one avatar as a card with thumbnail, name, a mark for two cameras and, if wanted, a delete
 * button. It keeps no state: the owner deletes and passes `deleting` back to block the button
 * meanwhile.
 */
import { Trash2 } from 'lucide-react'
import type { LibraryAsset } from '#common/creation/media.ts'
import { Button, Tooltip, TooltipContent, TooltipTrigger } from '#ui/kit/parts/index.ts'
import { AvatarThumbnail } from './avatar-thumbnail.tsx'
import './assets.css'

type AvatarCardProps = {
  asset: LibraryAsset
  /**
   * Without it there is no button at all. It runs directly on the click, so any confirmation is up
   * to the owner.
   */
  onDelete?(): void
  /** A deletion runs, of this one or of another. */
  deleting?: boolean
}

/** One of the user's avatars where they are kept in order. */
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
