/*
 * Shows one picture in a dialog that is open exactly while `picture` is not null. The parent owns
 * that state: closing only calls `onClose`, and the dialog goes away once the parent passes null.
 */
import type { CSSProperties } from 'react'
import { aspectOf } from '#ui/creation/media/aspect.ts'
import { Dialog, DialogContent, DialogTitle, LazyPicture, useLastShown } from '#ui/kit/parts/index.ts'
import type { PortraitPhoto } from '../../persons/index.ts'

/** A picture as large as the window allows. */
export function PictureDialog({ picture, onClose }: { picture: PortraitPhoto | null; onClose(): void }) {
  // Openness follows `picture` but the content follows `shown`, so the two may differ; nothing is
  // rendered inside while `shown` is empty.
  const shown = useLastShown(picture)
  return (
    <Dialog open={picture !== null} onOpenChange={onClose}>
      {shown && (
        <DialogContent
          className="whole-media"
          style={{ '--ratio': aspectOf(shown, 1) } as CSSProperties}
          aria-describedby={undefined}
        >
          <DialogTitle className="only-spoken">图片预览</DialogTitle>
          <LazyPicture className="whole" src={shown.url} alt={shown.name} />
        </DialogContent>
      )}
    </Dialog>
  )
}
