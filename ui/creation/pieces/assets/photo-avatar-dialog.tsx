import { useState } from 'react'
import { Button, Dialog, DialogContent, DialogTitle } from '#ui/kit/parts/index.ts'
import { useCloudAssets } from '../../media/queries.ts'
import { PhotoAvatarForm, usePhotoAvatarUpload } from './photo-avatar-form.tsx'
import { PhotoAvatarList } from './photo-avatar-list.tsx'
import './assets.css'

type View = 'upload' | 'list'
type PhotoAvatarDialogProps = {
  open: boolean
  onOpenChange(open: boolean): void
  /** What every opening begins with. */
  initialTab?: View
}

/** Where the user's photo avatars are uploaded, chosen and deleted. */
export function PhotoAvatarDialog({ open, onOpenChange, initialTab = 'upload' }: PhotoAvatarDialogProps) {
  const photos = useCloudAssets('photo')
  // What was filled in stays when the dialog is closed.
  const upload = usePhotoAvatarUpload(photos.refresh)
  const [search, setSearch] = useState('')
  const [view, setView] = useState<View>(initialTab)
  const [wasOpen, setWasOpen] = useState(open)
  if (open !== wasOpen) {
    setWasOpen(open)
    if (open) setView(initialTab)
  }
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="avatar-manager photos" aria-describedby={undefined}>
        <header className="beside">
          <DialogTitle>{view === 'upload' ? '上传照片形象' : '你的照片形象'}</DialogTitle>
          <Button
            variant="outline"
            size="sm"
            className="push"
            onClick={() => setView(view === 'upload' ? 'list' : 'upload')}
          >
            {view === 'upload' ? '照片列表' : '上传形象'}
          </Button>
        </header>
        {view === 'upload' ? (
          <PhotoAvatarForm {...upload} />
        ) : (
          <PhotoAvatarList photos={photos} search={search} onSearch={setSearch} onChosen={() => onOpenChange(false)} />
        )}
      </DialogContent>
    </Dialog>
  )
}
