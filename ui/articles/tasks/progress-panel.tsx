/*
 * Shows how a generation is going, either as a foldable list of steps or as one line with a bar.
 * Both views derive their figures from the task on each render through `deriveTaskProgress`, so a
 * newly polled task is enough to update them. State is kept just for the folding and for whether
 * the list follows its end.
 */
import { Check, ChevronDown, CircleDashed, ExternalLink } from 'lucide-react'
import { type UIEvent, useEffect, useId, useLayoutEffect, useRef, useState } from 'react'
import type { PublicTask } from '#common/articles/tasks.ts'
import { Button, Progress, Spinner } from '#ui/kit/parts/index.ts'
import { useAct } from '../page/context.ts'
import { deriveTaskProgress, progressSummary, stepDetail } from './progress.ts'
import './tasks.css'

type FollowedTask = Pick<PublicTask, 'key' | 'status' | 'stages' | 'plannedStages' | 'mediaFailures'>

/** Placeholder for a requested generation that has no task yet. */
export const askedTask: FollowedTask = { key: '', status: 'prepared', stages: [], plannedStages: [], mediaFailures: 0 }

type PanelProps = { task: FollowedTask; onCancel?(): Promise<unknown> }

/** "研究进度": the steps of a generation, unfolded while it runs. */
export function TaskProgressPanel({ task, onCancel }: PanelProps) {
  const { busy } = deriveTaskProgress(task)
  const list = useId()
  const [open, setOpen] = useState(busy)
  // The task and busy state for which `open` was last set by itself.
  const [seen, setSeen] = useState({ key: task.key, busy })
  // Adjusts the state during render, so React renders again before the old folding is shown. A
  // press by the user survives new polls of the same running task; when `busy` turns from true to
  // false, the list folds. `seen` must be updated here too, or the condition would stay true and
  // the render would loop.
  if (seen.key !== task.key || seen.busy !== busy) {
    setSeen({ key: task.key, busy })
    setOpen(busy)
  }
  // The header gets its check only for `succeeded` without media failures: with `mediaFailures: 2`
  // it shows the dashed circle. `Steps` is mounted only while unfolded, so each unfolding starts
  // following the end afresh.
  return (
    <section className="task-progress" aria-label="研究进度">
      <header className="beside">
        <button type="button" aria-expanded={open} aria-controls={list} onClick={() => setOpen(!open)}>
          <Mark
            state={busy ? 'running' : task.status === 'succeeded' && !task.mediaFailures ? 'succeeded' : 'failed'}
          />
          <b>研究进度</b>
          <span className="small quiet">{progressSummary(task)}</span>
          <ChevronDown className="icon arrow" />
        </button>
        {busy && onCancel && <Stop onCancel={onCancel} />}
      </header>
      <div id={list} hidden={!open}>
        {open && <Steps task={task} />}
      </div>
    </section>
  )
}

/**
 * A component of its own, since the button comes and goes while the hook in it must run on every
 * render of its owner.
 */
function Stop({ onCancel }: { onCancel(): Promise<unknown> }) {
  const [stop, stopping] = useAct(onCancel)
  return (
    <Button variant="outline" size="sm" busy={stopping} onClick={stop}>
      停止
    </Button>
  )
}

function Steps({ task }: { task: FollowedTask }) {
  const { busy, steps, current } = deriveTaskProgress(task)
  const follow = useFollowEnd<HTMLOListElement>()
  // A step that has neither succeeded nor failed spins while the task is busy and takes the failed
  // mark afterwards.
  return (
    <>
      <ol {...follow}>
        {steps.length === 0 && (
          <li>
            <Mark state="running" />
            <span>正在读取本轮需求与账号上下文…</span>
          </li>
        )}
        {steps.map(step => (
          <li key={step.id ?? step.label}>
            <Mark
              state={step.state === 'succeeded' || step.state === 'failed' ? step.state : busy ? 'running' : 'failed'}
            />
            <span>
              {step.label}
              <small className="quiet">{stepDetail(step, busy)}</small>
              {step.url && <OutsideLink url={step.url}>{step.url}</OutsideLink>}
            </span>
          </li>
        ))}
      </ol>
      {busy && (
        <p className="now small" role="status">
          <i />
          {current}
          <span aria-hidden="true">•••</span>
        </p>
      )}
    </>
  )
}

function Mark({ state }: { state: 'running' | 'succeeded' | 'failed' }) {
  if (state === 'running') return <Spinner />
  return state === 'succeeded' ? <Check className="icon done" /> : <CircleDashed className="icon quiet" />
}

type BarProps = { task: FollowedTask | null; onCancel?(key: string): Promise<unknown> }

/** The progress of the running generation in one line. */
export function TaskProgressBar({ task, onCancel }: BarProps) {
  if (!task) return null
  const { busy, done, total, current } = deriveTaskProgress(task)
  if (!busy) return null
  const share = `${done}/${total}`
  // With 3 of 4 steps done the bar gets the value 75 and the text "3/4".
  return (
    <div className="task-bar small">
      <span>{share}</span>
      <Progress value={(done / total) * 100} label="文章生成进度" text={share} />
      <span className="cut" title={current}>
        {current}
      </span>
      {onCancel && <Stop onCancel={() => onCancel(task.key)} />}
    </div>
  )
}

/** A link that opens in the user's browser. */
export const OutsideLink = ({ url, children }: { url: string; children: string }) => (
  <a className="small outside" href={url} target="_blank" rel="noreferrer" title={url}>
    <span className="cut">{children}</span>
    <ExternalLink className="icon" />
  </a>
)

/**
 * The distance from the end, in pixels, below which the list still counts as scrolled to its end.
 */
const NEAR_END = 36

const toEnd = (place: HTMLElement) => {
  place.scrollTop = place.scrollHeight
}

/** Auto-scroll: keeps the end of a growing list in view, unless the user has scrolled up. */
export function useFollowEnd<Place extends HTMLElement>() {
  const ref = useRef<Place>(null)
  // A ref, so scrolling causes no render. It starts as true, which puts a newly mounted list at
  // its end.
  const follows = useRef(true)
  // Has no dependency list on purpose of coverage: it runs after every render and before painting,
  // so an added step is in view at once.
  useLayoutEffect(() => {
    if (ref.current && follows.current) toEnd(ref.current)
  })
  useEffect(() => {
    const { current: place } = ref
    if (!place) return
    // Covers changes of the element's own box, which can happen without a render here.
    const sizes = new ResizeObserver(() => follows.current && toEnd(place))
    sizes.observe(place)
    return () => sizes.disconnect()
  }, [])
  const onScroll = ({ currentTarget: place }: UIEvent<Place>) => {
    // With a height of 1000 and 300 visible, `scrollTop` 670 leaves 30 and keeps following, while
    // 600 leaves 100 and stops it. Scrolling back near the end resumes it.
    follows.current = place.scrollHeight - place.scrollTop - place.clientHeight < NEAR_END
  }
  return { ref, onScroll }
}
