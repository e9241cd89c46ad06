/*
 * Turns what the cloud says about running jobs into changes of the workflow, of the shared
 * generation store and of the stored orders. `follow` compares the jobs that the workflow waits
 * for with those already polled, stops the outdated polls and starts new ones. A poll writes its
 * progress and status lines to the store; its end goes into the workflow first, then the stored
 * order is settled and a toast tells the user. The workflow and the ledger are fetched through
 * functions at the moment of use, because a poll can outlast the ones it began with.
 */
import type { GenerationJob, GenerationKind } from '#common/creation/jobs.ts'
import type { MediaLink } from '#common/creation/media.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import type { Store } from '#ui/kit/store.ts'
import { settleJob } from '../model/requests/jobs.ts'
import { isUnclearJobOutcome } from '../model/requests/settling.ts'
import { artifactFromMedia, type PendingJobs, resultKinds, type WorkflowArtifact } from '../model/workflow/state.ts'
import type { Workflow } from '../workspace/workflow-store.ts'
import { pollJob } from './follow-job.ts'
import type { PendingGenerationLedger } from './ledger.ts'
import { noticeOf } from './place-order.ts'
import type { GenerationState, TrackedJob } from './state.ts'

export type JobResultNeeds = {
  workflow(): Workflow
  job(id: string): Promise<GenerationJob>
  media(id: string): Promise<MediaLink>
  /** Shows the screen in the place of the present one. */
  show(path: string): void
  /** The user's library has something new. */
  assetsChanged(): void
}

/**
 * Shown instead of the job's own progress once it has succeeded: `pollJob` reports progress before
 * it fetches the link to the result, so the wait isn't over yet.
 */
const reading = { stage: 'retrieving', percent: 99, label: '正在读取成品' }

function successOf(kind: GenerationKind, job: GenerationJob): string {
  if (kind === 'cover') return '生成成功，封面可在我的作品中下载'
  if (kind === 'avatar' || kind === 'effects') return '生成完成，可在我的作品中查看和下载'
  return kind === 'outfit' && job.library_asset_id ? '新形象已保存到我的形象' : '生成完成'
}

/** Follows the jobs that the workflow waits for, and hands it their results. */
export function createJobResults(
  needs: JobResultNeeds,
  store: Store<GenerationState>,
  ledger: () => PendingGenerationLedger | undefined,
) {
  // Holds one poll for each kind. A poll that has ended keeps its entry until `follow` hears that
  // its id is no longer pending, so the same job isn't polled twice.
  const followed = new Map<GenerationKind, { id: string; stop(): void }>()

  const note = (kind: GenerationKind, job: TrackedJob) => store.set({ jobs: { ...store.read().jobs, [kind]: job } })

  /** The order has its definite end. A notice about a cover would only hide the one about its result. */
  async function settle(kind: GenerationKind, id: string, trouble: string) {
    try {
      await ledger()?.settled(kind, id)
    } catch {
      if (kind !== 'cover') toast.error(trouble)
    }
  }

  function followJob(kind: GenerationKind, id: string): () => void {
    // The user may have stopped waiting, or another job may have taken the place of this one. Its
    // end must then change neither the workflow nor the stored orders.
    const isAwaited = () => needs.workflow().read().pendingJobs[kind] === id
    const end = (result?: WorkflowArtifact, message?: string) =>
      needs.workflow().update(state => settleJob(state, kind, id, result, message))
    // Trouble with the previous job of this kind says nothing about the new one.
    store.set({ unreachable: { ...store.read().unreachable, [kind]: false } })
    return pollJob(id, {
      job: needs.job,
      media: needs.media,
      status(text, trouble) {
        // Both maps are copied with one kind replaced, so the lines of other kinds stay. A call
        // without `trouble` also clears the flag that an earlier failed read had set.
        const { status, unreachable, jobs } = store.read()
        store.set({ status: { ...status, [kind]: text }, unreachable: { ...unreachable, [kind]: Boolean(trouble) } })
        const job = jobs[kind]
        // What the job said last isn't news any more, and would hide the trouble.
        if (trouble && job?.progress) note(kind, { ...job, progress: { ...job.progress, label: text } })
      },
      progress({ status, snapshot, progress }) {
        if (kind === 'effects') store.set({ remix: snapshot.remix === true })
        note(kind, { id, snapshot, progress: status === 'succeeded' ? reading : progress })
      },
      complete(job, media) {
        if (!isAwaited()) return
        end(artifactFromMedia(resultKinds[kind], media, job.snapshot))
        void settle(kind, id, '任务已完成，但本地请求记录未能清理')
        if (kind === 'outfit') needs.assetsChanged()
        toast.success(successOf(kind, job), noticeOf(kind))
        if (kind === 'effects') needs.show('/effects')
      },
      // An unknown submission ends the wait without a message in the workflow, though the toast
      // still tells of it. If the outcome is unclear, the order stays stored, so that the next
      // press can find it instead of paying again. Without `job` nothing is left to find, and the
      // order is settled.
      failed(message, job) {
        if (!isAwaited()) return
        end(undefined, job?.error === 'PROVIDER_SUBMISSION_UNKNOWN' ? undefined : message)
        if (!job || !isUnclearJobOutcome(kind, job)) void settle(kind, id, '本地请求记录未能清理，请检查本地存储')
        toast.error(message, noticeOf(kind))
      },
    })
  }

  return {
    /** Follows these jobs and no others. */
    follow(pending: PendingJobs) {
      // Has to run before the loop below, which skips kinds that have an entry. If voice changes
      // from job a to job b, a is stopped and removed here, and only then can b be started.
      for (const [kind, { id, stop }] of followed) {
        if (pending[kind] === id) continue
        stop()
        followed.delete(kind)
      }
      for (const [name, id] of Object.entries(pending)) {
        const kind = name as GenerationKind
        if (id && !followed.has(kind)) followed.set(kind, { id, stop: followJob(kind, id) })
      }
    },
  }
}
