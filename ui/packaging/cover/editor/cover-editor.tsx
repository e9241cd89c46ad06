/*
 * Offers the actions on a finished cover: edit it, change its photo, or draw another style at
 * random. Each ends in `make`, which checks the new settings, writes them to the workflow and sets
 * `confirmed`; an effect then places the order as soon as nothing else is running. While the
 * dialog is open, an editing session draws previews without touching the workflow.
 */
import { Pencil, Shuffle, WandSparkles } from 'lucide-react'
import { useEffect, useState } from 'react'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useCoverCatalog } from '#ui/creation/media/queries.ts'
import { coverEditorDocument } from '#ui/creation/model/workflow/cover-document.ts'
import { noticeOf } from '#ui/creation/orders/results.ts'
import { useCloudGeneration } from '#ui/creation/orders/use-generation.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Dialog, useLastShown } from '#ui/kit/parts/index.ts'
import { coverStanding } from '../rules.ts'
import { type CoverEntry, entryFields, firstEntry, inRandomStyle, ownTemplateFields, photoJobOf } from './document.ts'
import { type CoverEditing, createCoverEditing } from './editing.ts'
import { EditorDialog, type EditorMode } from './editor-dialog.tsx'
import './editor.css'

/** Edits a finished cover. Every confirmed change orders a new one. */
export function CoverEditor() {
  const { state, textBusy, read, update } = useWorkflow()
  const { generate, busy } = useCloudGeneration('cover')
  const { items } = useCoverCatalog()
  // `opened` decides whether the dialog is open and its previews run, while `shown` supplies what
  // it renders and the last visit number.
  const [opened, setOpened] = useState<{ mode: EditorMode; editing: CoverEditing; visit: number }>()
  const [confirmed, setConfirmed] = useState(false)
  const shown = useLastShown(opened)
  const { cover } = state.artifacts

  // biome-ignore lint/correctness/useExhaustiveDependencies: another cover needs another preview
  useEffect(() => opened?.editing.start(), [opened, cover?.id])
  // No cover can be ordered while a title is being written.
  useEffect(() => {
    // The flag is cleared before the order is placed, so that one confirmation gives one order
    // although the effect runs again when `busy` changes.
    if (!confirmed || busy || textBusy) return
    setConfirmed(false)
    void generate()
  }, [confirmed, busy, textBusy, generate])

  const editor = cover && coverEditorDocument(cover.snapshot)
  if (!cover || !editor) return null
  const first = firstEntry(editor)
  const photoJob = photoJobOf(cover.snapshot)
  // Empty while the workflow still has the shown cover's template. Otherwise these fields put that
  // template back, for the previews as well as for the order.
  const own = ownTemplateFields(state, items)

  function open(mode: EditorMode) {
    const editing = createCoverEditing(first, { cloud: cloudApi, read: () => ({ ...read(), ...own }) })
    // The visit number is the dialog's key: raising it from 1 to 2 mounts a fresh editor instead
    // of reusing the state of the last visit.
    setOpened({ mode, editing, visit: (shown?.visit ?? 0) + 1 })
  }
  function make(entry: CoverEntry, photoJob: string | undefined) {
    const fields = { ...own, ...entryFields(entry, photoJob) }
    // Checked before the editor closes: reopened, it would start from the old cover, without the edits.
    const { missing } = coverStanding({ ...state, ...fields })
    // Returns with the dialog still open and the workflow unchanged.
    if (missing) return void toast.error(missing, noticeOf('cover'))
    update(fields)
    setOpened(undefined)
    setConfirmed(true)
  }
  function shuffle() {
    // Unsigned, because `inRandomStyle` uses the remainder as an index. With four other styles, a
    // lot of 6 gives 6 % 4 = 2, the third of them.
    const [lot = 0] = crypto.getRandomValues(new Uint32Array(1))
    make(inRandomStyle(first, lot), photoJob)
  }
  // Starts from the finished cover, not from the dialog's current entry, so changes not yet
  // confirmed are dropped. Clearing both the photo settings and the job id orders the cover
  // without the generated person.
  const restore = () => make({ ...first, document: { ...first.document, photo: {} } }, undefined)

  return (
    <div className="cover-actions">
      <Button variant="outline" size="sm" disabled={busy} onClick={() => open('edit')}>
        <Pencil className="icon" />
        编辑
      </Button>
      <Button variant="outline" size="sm" disabled={busy} onClick={() => open('smart')}>
        <WandSparkles className="icon" />
        智能改图
      </Button>
      <Button variant="outline" size="sm" disabled={busy} onClick={shuffle}>
        <Shuffle className="icon" />
        随机样式
      </Button>
      <Dialog open={opened !== undefined} onOpenChange={() => setOpened(undefined)}>
        {shown && (
          <EditorDialog
            key={shown.visit}
            cover={cover}
            editor={editor}
            busy={busy}
            mode={shown.mode}
            editing={shown.editing}
            schema={own.coverInputSchema ?? state.coverInputSchema}
            onConfirm={entry => opened && make(entry, photoJob)}
            onRestore={photoJob ? restore : undefined}
          />
        )}
      </Dialog>
    </div>
  )
}
