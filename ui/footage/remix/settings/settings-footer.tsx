/*
 * Shows what the draft lacks and how the service stands, and offers the button that orders the
 * remix. Everything is derived from the shared state on each render, and a click calls
 * `remix.start` directly, with no question in between.
 */
import { Button } from '#ui/kit/parts/index.ts'
import { validateRemix } from '../model/draft.ts'
import { isJobRunning, shownCandidate, UNKNOWN_OUTCOME, usableVideo } from '../model/job.ts'
import { serviceTrouble } from '../model/words.ts'
import type { RemixView } from '../use-remix.ts'

/** What still lacks, whether the service is there, and the order. */
export function SettingsFooter({ remix, state }: RemixView) {
  const { draft, job, working, recovering, capability, capabilityError } = state
  const problem = validateRemix(draft)
  const running = isJobRunning(job)
  const trouble = serviceTrouble(state)
  // Work in progress blocks the order unless it is the order itself, which has `working` at
  // 'start' and shows as busy.
  const isFree =
    !running &&
    job?.error !== UNKNOWN_OUTCOME &&
    !recovering &&
    !draft.derivedIntent &&
    (!working || working === 'start')
  // With `pending` set, the click looks up an earlier order, so neither a draft problem nor
  // service trouble holds it back.
  const ready = isFree && (draft.pending !== undefined || (problem === undefined && !trouble))
  const hint = draft.mode === 'oral' ? '人物画面与原声一起保留' : '根据声音安排画面'
  const isAsked = capability !== null || capabilityError !== ''
  // The first non-empty text wins: trouble, then the reason given by the service, then the general
  // note.
  const service = isAsked ? trouble || capability?.reason || '文案及配音沿用公共服务规则' : '正在查询服务状态…'
  const isUnavailable = isAsked && trouble !== ''
  // With a video to take on, that is the next step.
  const isNext = !usableVideo(shownCandidate(job, draft))

  return (
    <footer>
      <div className="words">
        <p>
          <b>{draft.count} 条视频</b> · {problem ?? hint}
        </p>
        <p className={isUnavailable ? 'small trouble' : 'small quiet'} role={isUnavailable ? 'alert' : undefined}>
          {service}{' '}
          {isUnavailable && (
            <Button variant="link" onClick={() => void remix.readCapability()}>
              重新查询
            </Button>
          )}
        </p>
      </div>
      <Button
        size="lg"
        variant={isNext ? 'default' : 'secondary'}
        busy={running || working === 'start'}
        disabled={!ready && !running}
        onClick={() => void remix.start()}
      >
        {running ? '正在混剪…' : draft.pending ? '查询原任务' : '开始混剪'}
      </Button>
    </footer>
  )
}
