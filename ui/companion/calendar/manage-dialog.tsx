/*
 * Shows the whole list of topics in a dialog and passes changes on to the page's shared
 * operations. Topics, the busy flag and the error come from the store, so a failed change appears
 * above the list while the dialog stays open. Editing instead closes the dialog and hands the
 * topic over as `edited`. Only the publication checkbox keeps local state, to bridge the time
 * until its change is stored.
 */
import { useState } from 'react'
import type { CompanionTopic, TopicOutput } from '#common/companion/state.ts'
import { findTarget } from '#common/companion/targets.ts'
import { useNear } from '#ui/creation/media/use-near.ts'
import {
  Button,
  Checkbox,
  Dialog,
  DialogBody,
  DialogContent,
  DialogHeader,
  DialogTitle,
  EmptyFace,
  Failure,
} from '#ui/kit/parts/index.ts'
import { useCompanion, useCompanionPage } from '../page/context.ts'

/** "管理选题": lists all topics, including unscheduled ones, to edit, remove or mark them as published. */
export function ManageDialog() {
  const { set } = useCompanionPage()
  const topics = useCompanion(({ companion }) => companion.topics)
  const error = useCompanion(state => state.error)
  // `open` is fixed, so a requested change can only mean closing. The error is cleared with it, as
  // other parts of the page share that field.
  return (
    <Dialog open onOpenChange={() => set({ managing: false, error: '' })}>
      <DialogContent className="manage-topics" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>管理选题</DialogTitle>
        </DialogHeader>
        {error && <Failure title="没有保存" cause={error} />}
        <DialogBody>
          {topics.length === 0 ? (
            <EmptyFace title="还没有选题" text="添加的选题都会列在这里。" />
          ) : (
            <ul>
              <Rows topics={topics} from={0} />
            </ul>
          )}
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

const AT_ONCE = 60

/** Renders rows in batches while the user scrolls, since a calendar can hold thousands of topics. */
function Rows({ topics, from }: { topics: readonly CompanionTopic[]; from: number }) {
  // Until the marker at the end of the list comes near, no further rows are rendered. Then the
  // next batch takes its place with a marker of its own: 150 topics appear as 0–59, 60–119 and
  // 120–149, and the last batch has no marker.
  const { near, watch } = useNear()
  const next = from + AT_ONCE
  return (
    <>
      {topics.slice(from, next).map(topic => (
        <Row key={topic.id} topic={topic} />
      ))}
      {next < topics.length && near && <Rows topics={topics} from={next} />}
      {next < topics.length && !near && (
        <li aria-hidden="true">
          <span ref={watch} />
        </li>
      )}
    </>
  )
}

function Row({ topic }: { topic: CompanionTopic }) {
  const { set, removeTopic } = useCompanionPage()
  // Shared by the whole page, so one running operation disables removal in every row.
  const busy = useCompanion(state => state.busy)
  const { id, title, date, scheduled, outputs } = topic
  return (
    <li>
      <div className="words">
        <b className="cut" title={title}>
          {title}
        </b>
        <div className="beside">
          <span className="small quiet">{scheduled ? date : '未排期'}</span>
          {outputs.map(output => (
            <Published key={output.id} topicId={id} output={output} />
          ))}
        </div>
      </div>
      <Button variant="ghost" size="sm" onClick={() => set({ managing: false, edited: topic, error: '' })}>
        编辑／改期
      </Button>
      {/* Ignores the second click of a double click, which would remove the row that has moved up. */}
      <Button variant="ghost" size="sm" disabled={busy} onClick={event => event.detail < 2 && void removeTopic(topic)}>
        移出日历
      </Button>
    </li>
  )
}

/**
 * `wanted` has three states: null follows the stored value, while true or false overrides it. An
 * output without a `published` value counts as unpublished.
 */
function Published({ topicId, output }: { topicId: string; output: TopicOutput }) {
  const { set, markPublished } = useCompanionPage()
  /** The optimistic value, shown until the store has answered. */
  const [wanted, setWanted] = useState<boolean | null>(null)
  async function mark(isPublished: boolean) {
    setWanted(isPublished)
    set({ error: '' })
    await markPublished(topicId, output.id, isPublished)
    // Back to the stored value, whatever it is now. If the change wasn't stored, the checkbox
    // returns to its earlier state.
    setWanted(null)
  }
  return (
    <Checkbox
      label={`记录已发布 · ${findTarget(output.target)?.short ?? output.target}`}
      checked={wanted ?? output.published === true}
      onChange={value => void mark(value)}
    />
  )
}
