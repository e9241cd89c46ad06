import { RefreshCw } from 'lucide-react'
import type { Ref } from 'react'
import { Button } from '#ui/kit/parts/index.ts'
import { isInProgress } from '../social/client.ts'
import { platformName, SOCIAL_STATUS_LABELS } from '../social/platforms.ts'
import { EmptyList } from './empty-list.tsx'
import { StatusBadge } from './status-badge.tsx'
import type { Publishing } from './use-publish-controller.ts'

/** What became of each publish, as of the last reading. */
export const Jobs = ({ state, controller, ref }: Publishing & { ref: Ref<HTMLElement> }) => (
  <section ref={ref} className="stack jobs" aria-label="发布任务">
    <header className="beside">
      <h2>发布任务</h2>
      <Button variant="ghost" size="sm" className="push" aria-disabled={state.busy} onClick={controller.reload}>
        <RefreshCw className="icon" />
        刷新结果
      </Button>
    </header>
    {state.jobs.length === 0 && <EmptyList state={state}>还没有发布任务。</EmptyList>}
    <ul>
      {state.jobs.map(job => (
        <li key={job.id}>
          <b>
            {platformName(job.platform)} · {job.title}
          </b>
          <div className="beside small">
            <StatusBadge word={job.stage && SOCIAL_STATUS_LABELS.has(job.stage) ? job.stage : job.status} />{' '}
            <span className="quiet">{job.message}</span>
            {isInProgress(job) && job.stage !== 'submitting' && (
              <Button variant="link" className="push" disabled={state.busy} onClick={() => controller.cancel(job.id)}>
                取消
              </Button>
            )}
          </div>
        </li>
      ))}
    </ul>
  </section>
)
