/*
 * Offers a written script for adoption. It keeps no open state: it shows while the draft holds
 * `aiSuggestion`, and its ways out call `answerSuggestion`, with true to adopt and false on
 * closing.
 */
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import type { RemixView } from '../use-remix.ts'

/** The script that was written; it waits here, also over a restart, until the user has decided. */
export function SuggestionDialog({ remix, state }: RemixView) {
  const { aiSuggestion } = state.draft
  // Rendered in place of `aiSuggestion`, which is already undefined when the dialog is told to
  // close.
  const shown = useLastShown(aiSuggestion)
  return (
    <Dialog open={aiSuggestion !== undefined} onOpenChange={() => remix.answerSuggestion(false)}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>文案建议</DialogTitle>
          <DialogDescription>采用后可继续编辑朗读文案。</DialogDescription>
        </DialogHeader>
        <DialogBody>
          <p className="remix-suggestion">{shown}</p>
        </DialogBody>
        <DialogFooter>
          <Button onClick={() => remix.answerSuggestion(true)}>采用文案</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
