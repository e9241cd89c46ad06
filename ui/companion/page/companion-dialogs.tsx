/*
 * Renders the dialogs over the calendar from the page's store, where each has its own field: a
 * selected topic, an edited draft, the managing flag or a topic awaiting its copy variant. Closing
 * one clears its field, and actions go to the page, which changes the store in turn. Choosing copy
 * in the overview, for instance, makes page.create clear selected and set copyTopic, which swaps
 * that dialog for the choice of variants.
 */
import { useState } from 'react'
import type { CopyVariant } from '#common/companion/state.ts'
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  Failure,
} from '#ui/kit/parts/index.ts'
import { ManageDialog } from '../calendar/manage-dialog.tsx'
import { TopicBriefEditor } from '../topics/topic-brief-editor.tsx'
import { TopicOverviewDialog } from '../topics/topic-overview.tsx'
import { useCompanion, useCompanionPage } from './context.ts'

/** What comes up over the calendar. */
export function CompanionDialogs() {
  const page = useCompanionPage()
  // Holds the draft as it was when the editor opened. onSave passes the opened values along with
  // the new ones, so that the page can tell which fields the user changed.
  const edited = useCompanion(state => state.edited)
  const isManaging = useCompanion(state => state.managing)
  const busy = useCompanion(state => state.busy)
  const error = useCompanion(state => state.error)
  return (
    <>
      <Overview />
      {edited && (
        <TopicBriefEditor
          initial={edited}
          busy={busy}
          errorText={error}
          onClose={() => page.set({ edited: null, error: '' })}
          onSave={(draft, opened) => void page.saveTopic(draft, opened)}
        />
      )}
      {isManaging && <ManageDialog />}
      <CopyVariantDialog />
    </>
  )
}

function Overview() {
  const page = useCompanionPage()
  const selected = useCompanion(state => state.selected)
  // Looks the topic up by id in the current state, so an open dialog follows changes made
  // meanwhile. If the state no longer lists it, the copy in selected keeps the dialog standing.
  const stored = useCompanion(({ companion }) => companion.topics.find(({ id }) => id === selected?.id))
  const busy = useCompanion(state => state.busy)
  const error = useCompanion(state => state.error)
  const topic = stored ?? selected
  if (!topic) return null
  return (
    <TopicOverviewDialog
      topic={topic}
      busy={busy}
      errorText={error}
      onClose={() => page.set({ selected: null, error: '' })}
      onOpen={target => void page.create(target, topic)}
      onViewOutput={(target, projectId) => void page.openOutput(target, projectId)}
    />
  )
}

const variants: readonly [CopyVariant, string][] = [
  ['original', '原创'],
  ['rewrite', '仿写'],
  ['secondary', '结构二创'],
]

/**
 * Stays mounted while it shows nothing, so the hooks have to come before the early return.
 */
function CopyVariantDialog() {
  const page = useCompanionPage()
  const topic = useCompanion(state => state.copyTopic)
  // Tells which button shows the progress, since busy is shared by the whole page. An old value
  // does no harm: it counts only while busy is true.
  const [pressed, setPressed] = useState<CopyVariant>()
  const busy = useCompanion(state => state.busy)
  const error = useCompanion(state => state.error)
  if (!topic) return null
  return (
    <Dialog open onOpenChange={() => page.set({ copyTopic: null, error: '' })}>
      <DialogContent className="copy-variants">
        <DialogHeader>
          <DialogTitle>选择文案创作方式</DialogTitle>
          <DialogDescription className="cut" title={topic.title}>
            {topic.title}
          </DialogDescription>
        </DialogHeader>
        <div className="beside">
          {variants.map(([variant, name]) => (
            <Button
              key={variant}
              variant={variant === 'original' ? 'default' : 'secondary'}
              busy={busy && pressed === variant}
              disabled={busy && pressed !== variant}
              onClick={() => {
                setPressed(variant)
                // The variant must be passed: without one, page.create would just set copyTopic
                // again and open nothing.
                void page.create('copy', topic, variant)
              }}
            >
              {name}
            </Button>
          ))}
        </div>
        {error && <Failure title="没有打开" cause={error} />}
      </DialogContent>
    </Dialog>
  )
}
