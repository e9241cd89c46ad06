/*
 * Compares the kind of `dialog` with each member of the union, so at most one of those dialogs is
 * mounted, and its local state is gone once it closes. The suggestion dialog stands outside this
 * choice: it is always rendered and opens by the draft alone, so it can appear while another
 * dialog is up.
 */
import type { RemixCandidate } from '#common/creation/remix.ts'
import type { RemixAsset } from '../model/draft.ts'
import type { LibraryKind } from '../model/words.ts'
import type { RemixView } from '../use-remix.ts'
import { LibraryDialog } from './library-dialog.tsx'
import { PreviewDialog } from './preview-dialog.tsx'
import { ShotEditor } from './shot-editor.tsx'
import { SuggestionDialog } from './suggestion-dialog.tsx'
import { TranscriptDialog } from './transcript-dialog.tsx'

/** What lies over the editor. */
export type DialogKind =
  | { kind: 'library'; from: LibraryKind }
  | { kind: 'oral' | 'audio' }
  | { kind: 'picture'; asset: RemixAsset }
  | { kind: 'transcript' }
  | { kind: 'shots'; candidate: RemixCandidate }

type DialogsProps = RemixView & { dialog: DialogKind | undefined; onClose(): void }

export function RemixDialogs({ dialog, onClose, ...view }: DialogsProps) {
  // The voice and sound previews read their asset from the current draft and follow its changes,
  // while a picture or a candidate stays the object that was passed in on opening.
  const { oral, audio } = view.state.draft
  return (
    <>
      {dialog?.kind === 'library' && <LibraryDialog {...view} from={dialog.from} onClose={onClose} />}
      {dialog?.kind === 'oral' && <PreviewDialog kind="oral" asset={oral} onClose={onClose} />}
      {dialog?.kind === 'audio' && <PreviewDialog kind="audio" asset={audio} onClose={onClose} />}
      {dialog?.kind === 'picture' && <PreviewDialog kind="picture" asset={dialog.asset} onClose={onClose} />}
      {dialog?.kind === 'transcript' && <TranscriptDialog {...view} onClose={onClose} />}
      {dialog?.kind === 'shots' && <ShotEditor {...view} candidate={dialog.candidate} onClose={onClose} />}
      <SuggestionDialog {...view} />
    </>
  )
}
