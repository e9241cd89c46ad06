/*
 * Shows a topic in a dialog that is rendered open for as long as the parent keeps it, so closing
 * only reports through `onClose`. The topic's text is collapsed by a component that measures its
 * own paragraph and offers the expand button only if something is cut. Below it, each creation
 * target gets one button, which either views an existing result or starts a new one. The parent
 * does the actual work and hands `busy` and `errorText` back down.
 */
import { useId, useLayoutEffect, useRef, useState } from 'react'
import type { CompanionTopic } from '#common/companion/state.ts'
import { CREATION_TARGETS, type CreationTarget, type CreationTargetId } from '#common/companion/targets.ts'
import { Button, Dialog, DialogBody, DialogContent, DialogTitle, Failure } from '#ui/kit/parts/index.ts'
import { TargetIcon } from './creation-type-picker.tsx'
import './topics.css'

const LINES = 3

/** A text collapsed to three lines, with a button to expand it. */
export function TopicOverviewText({ content }: { content: string }) {
  // The key remounts `Cut` when the text changes. That collapses the new text again and reruns the
  // measuring effect, which has no dependencies and would otherwise stay with the old text's
  // state.
  return <Cut key={content} content={content} />
}

function Cut({ content }: { content: string }) {
  const text = useRef<HTMLParagraphElement>(null)
  const id = useId()
  const [isLong, setLong] = useState(false)
  const [isOpen, setOpen] = useState(false)
  useLayoutEffect(() => {
    const element = text.current
    if (!element) return
    // The extra pixel absorbs rounding, as `scrollHeight` is a whole number. With a line height of
    // 22.4px the limit is 3 × 22.4 + 1 = 68.2, so three lines (67) count as short and four (90) as
    // long. The style must give a line height in numbers: `normal` parses to NaN, and the button
    // would not appear.
    const measure = () =>
      setLong(element.scrollHeight > LINES * Number.parseFloat(getComputedStyle(element).lineHeight) + 1)
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    // Measuring at once, inside the layout effect, lets the button appear in the first paint; the
    // observer covers later changes of width.
    measure()
    return () => observer.disconnect()
  }, [])
  return (
    <div className="overview-text">
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for controls */}
      <p ref={text} id={id} role="group" aria-label="选题文案" data-cut={!isOpen || undefined}>
        {content}
      </p>
      {isLong && (
        <Button variant="link" aria-expanded={isOpen} aria-controls={id} onClick={() => setOpen(!isOpen)}>
          {isOpen ? '收起文案' : '展开全文'}
        </Button>
      )}
    </div>
  )
}

type TopicOverviewDialogProps = {
  topic: CompanionTopic
  busy?: boolean
  errorText?: string
  onClose(): void
  onOpen(target: CreationTargetId): void
  onViewOutput?(target: CreationTargetId, projectId: string): void
}

/** A topic of the calendar, with a button for each kind of content. */
export function TopicOverviewDialog(props: TopicOverviewDialogProps) {
  const { topic, busy = false, errorText, onClose, onOpen, onViewOutput } = props
  const [pressed, setPressed] = useState<CreationTargetId>()
  const { title, copy, referenceText, angle, prompt, outputs, targets } = topic
  // The first text that isn't blank wins, in this order. If all four are blank the result is
  // undefined and only the title is shown.
  const content = [copy, referenceText, angle, prompt].find(text => text.trim())
  // The last matching output in the list counts, and only if it has a project to open. Without
  // `onViewOutput` nothing counts as finished, so the buttons offer to create instead.
  const finished = (id: CreationTargetId) =>
    onViewOutput &&
    outputs.findLast(output => output.target === id && output.status === 'succeeded' && output.projectId)
  const isWanted = ({ id, planned }: CreationTarget) => targets.includes(id) && !planned
  // The first wanted target without a result gets the prominent button. If a topic wants two
  // targets and the first is finished, the second is prominent and the first secondary; targets it
  // doesn't want are outlined. Once all wanted ones are finished, none is prominent.
  const next = CREATION_TARGETS.find(target => isWanted(target) && !finished(target.id))
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="topic-overview" aria-describedby={undefined}>
        <DialogBody className="stack">
          <section aria-label="选题内容" className="stack">
            <p className="small quiet">选题概述</p>
            <DialogTitle title={title}>{title}</DialogTitle>
            {content && <TopicOverviewText content={content} />}
          </section>
          <ul className="makings">
            {CREATION_TARGETS.map(target => {
              const { id, name, planned } = target
              const output = finished(id)
              const label = output ? '查看成果' : '去生成'
              return (
                <li key={id}>
                  <TargetIcon type={id} />
                  <span className="name">{name}</span>
                  {planned && <span className="badge">规划中</span>}
                  <Button
                    variant={target === next ? 'default' : isWanted(target) ? 'secondary' : 'outline'}
                    size="sm"
                    aria-label={`${name}：${label}`}
                    busy={busy && pressed === id}
                    disabled={busy && pressed !== id}
                    onClick={() => {
                      // Remembered so that `busy` shows on the pressed button while the others are
                      // disabled.
                      setPressed(id)
                      if (output) onViewOutput?.(id, output.projectId)
                      else onOpen(id)
                    }}
                  >
                    {label}
                  </Button>
                </li>
              )
            })}
          </ul>
        </DialogBody>
        {errorText && <Failure title="没有打开" cause={errorText} />}
      </DialogContent>
    </Dialog>
  )
}
