import type { ReactNode } from 'react'
import { Dialog, DialogContent, DialogTitle } from '#ui/kit/parts/index.ts'

export type MediaDialogProps = {
  title: string
  /** The picture says enough to those who see it. */
  spokenTitle?: boolean
  open: boolean
  /** Something is under way, or nobody knows what became of it: the dialog stays. */
  held: boolean
  onClose(): void
  children: ReactNode
}

/** Shows once more what is about to be sent. */
export const MediaDialog = ({ title, spokenTitle, open, held, onClose, children }: MediaDialogProps) => (
  <Dialog open={open} onOpenChange={next => !next && !held && onClose()}>
    <DialogContent closeDisabled={held} aria-describedby={undefined}>
      <DialogTitle className={spokenTitle ? 'only-spoken' : undefined}>{title}</DialogTitle>
      {children}
    </DialogContent>
  </Dialog>
)
