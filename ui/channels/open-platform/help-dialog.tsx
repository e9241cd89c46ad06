/*
 * Shows titled paragraphs in a dialog whose open state belongs to the owner; closing it only calls
 * onClose. The paragraphs must differ, because their text is also their React key.
 */
import { Dialog, DialogContent, DialogTitle } from '#ui/kit/parts/index.ts'

type HelpDialogProps = { open: boolean; title: string; paragraphs: readonly string[]; onClose(): void }

/** Instructions for the developers of the connected system. */
export const HelpDialog = ({ open, title, paragraphs, onClose }: HelpDialogProps) => (
  <Dialog open={open} onOpenChange={next => !next && onClose()}>
    <DialogContent aria-describedby={undefined}>
      <DialogTitle>{title}</DialogTitle>
      <div className="stack">
        {paragraphs.map(paragraph => (
          <p key={paragraph}>{paragraph}</p>
        ))}
      </div>
    </DialogContent>
  </Dialog>
)
