/*
 * Puts the emoji list, the colour picker and the picture form into modal dialogs. The parent owns
 * the open state: a wish to close goes out through onClose, and a result goes out through onPick
 * or the form's own callback without closing anything here. Once a dialog has closed, onClosed
 * handles where the focus goes.
 */
import { lazy, Suspense, useState } from 'react'
import { Button, Dialog, DialogContent, DialogFooter, DialogTitle, LoadingFace } from '#ui/kit/parts/index.ts'
import { HsvColorPicker, isHexColor } from './colors/hsv-color-picker.tsx'
import { RichImageDialog, type RichImageDialogProps } from './rich-image-dialog.tsx'

/**
 * The list and its emoji rows load when the dialog first renders them. lazy expects a default
 * export, so the named one is wrapped as such.
 */
const EmojiList = lazy(async () => ({ default: (await import('./emoji/emoji-list.tsx')).EmojiList }))

type ModalProps = {
  open: boolean
  onClose(): void
  /** The dialog has closed: the text may take the focus again. */
  onClosed(event: Event): void
}

export const EmojiDialog = ({ open, onClose, onClosed, onPick }: ModalProps & { onPick(emoji: string): void }) => (
  <Dialog open={open} onOpenChange={next => !next && onClose()}>
    <DialogContent className="emoji-dialog" closeLabel="关闭" onCloseAutoFocus={onClosed}>
      <DialogTitle>Emojis</DialogTitle>
      <Suspense fallback={<LoadingFace />}>
        <EmojiList onPick={onPick} />
      </Suspense>
      <DialogFooter>
        <Button variant="outline" onClick={onClose}>
          关闭
        </Button>
      </DialogFooter>
    </DialogContent>
  </Dialog>
)

type CustomColorProps = ModalProps & { color: string; onPick(color: string): void }

export const CustomColorDialog = ({ open, color, onClose, onClosed, onPick }: CustomColorProps) => (
  <Dialog open={open} onOpenChange={next => !next && onClose()}>
    <DialogContent onCloseAutoFocus={onClosed}>
      <DialogTitle>选色器</DialogTitle>
      <CustomColor color={color} onClose={onClose} onPick={onPick} />
    </DialogContent>
  </Dialog>
)

function CustomColor({ color, onClose, onPick }: Pick<CustomColorProps, 'color' | 'onClose' | 'onPick'>) {
  // Read only on mount, so a later change of the color prop doesn't reach the picker. The # is cut
  // off because picker and check work on bare digits; saving puts it back.
  const [hex, setHex] = useState(color.slice(1))
  return (
    <>
      <HsvColorPicker value={hex} onChange={setHex} />
      <DialogFooter>
        <Button variant="outline" onClick={onClose}>
          取消
        </Button>
        <Button disabled={!isHexColor(hex)} onClick={() => onPick(`#${hex}`)}>
          保存
        </Button>
      </DialogFooter>
    </>
  )
}

/**
 * onCancel is left out because the modal passes its own close, which the busy flag can block.
 */
type RichImageModalProps = ModalProps & Omit<RichImageDialogProps, 'onCancel'> & { busy: boolean }

export const RichImageModal = ({ open, busy, onClose, onClosed, ...rest }: RichImageModalProps) => {
  const close = () => {
    // Escape, a click outside and the form's cancel button all end here, so none of them can close
    // the dialog during an upload or a save.
    if (!busy) onClose()
  }
  return (
    <Dialog open={open} onOpenChange={next => !next && close()}>
      <DialogContent closeDisabled={busy} onCloseAutoFocus={onClosed}>
        <DialogTitle>插入/编辑图片</DialogTitle>
        <RichImageDialog {...rest} onCancel={close} />
      </DialogContent>
    </Dialog>
  )
}
