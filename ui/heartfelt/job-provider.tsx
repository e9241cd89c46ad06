/*
 * Provides the job of the open heartfelt project to all screens below it. The job is created once
 * per mount; effects then follow a known job id, and search for a lost job at the start and on
 * each wake. When the provider goes, the job is closed, and what is still running passes to the
 * module-level `leftJobs`, which survives the remount.
 */
import { useRouter } from '@tanstack/react-router'
import { createContext, type ReactNode, useContext, useEffect, useState } from 'react'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { onWake } from '#ui/creation/orders/on-wake.ts'
import { useWorkspaceStore } from '#ui/creation/workspace/creation-workspace.tsx'
import { heartfeltDraftOf } from '#ui/creation/workspace/heartfelt.ts'
import { useWorkflowStore } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import { PROJECTS } from '#ui/kit/session/before-update-saves.ts'
import { askAtEnd } from '#ui/kit/session/question-at-end.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { useAccountWork } from '#ui/kit/session/use-account-work.ts'
import { usePicked } from '#ui/kit/store.ts'
import { createHeartfeltJob, type HeartfeltJob } from './make/job.ts'
import { createLeftJobs } from './make/left-jobs.ts'
import { useHeldHeartfeltDraft } from './use-heartfelt-draft.ts'

const sayFailed = (reason: string) => void toast.error('走心视频未完成', { description: reason })

/** Module-level, because another project remounts the page. */
const leftJobs = createLeftJobs({ job: cloudApi.job, sayFailed })

const JobContext = createContext<HeartfeltJob | null>(null)

/** The job of the open heartfelt project. */
export function useHeartfeltJob(): HeartfeltJob {
  // Null without a provider, but also inside one that was mounted for a project of another mode,
  // so this hook belongs on heartfelt screens only.
  const job = useContext(JobContext)
  if (!job) throw new Error('HeartfeltJobProvider missing')
  return job
}

/**
 * Follows the job of the open heartfelt project on every screen. Another project remounts it, and leaves a running job
 * to `leftJobs`.
 */
export function HeartfeltJobProvider({ children }: { children: ReactNode }) {
  const draft = useHeldHeartfeltDraft()
  const { store, operations } = useWorkspaceStore()
  const { update } = useWorkflowStore().operations
  const { isStill } = useAccountWork(draft.projectId)
  const { user, hasEnded } = useSession()
  const router = useRouter()
  // The initializer runs once per mount, so a later change of mode or user neither creates nor
  // drops the job. With a user signed in, a project of another mode gives `false`.
  const [job] = useState(
    () =>
      (!user || store.read().active?.mode === 'heartfelt') &&
      createHeartfeltJob({
        draft,
        workspace: operations,
        cloud: { ...cloudApi, order: cloudApi.create },
        updateWorkflow: update,
        isStill,
        sayDone: sentence => void toast.success(sentence),
        sayFailed(reason, jobId = '') {
          // No toast on the making page, nor for a failure that `leftJobs` has already reported.
          const isTold = router.state.location.pathname === '/heartfelt-make' || leftJobs.hasTold(jobId)
          if (!isTold) sayFailed(reason)
        },
        uuid: () => crypto.randomUUID(),
      }),
  )
  // Undefined before an order has an id and again once it has ended, so a finished job isn't
  // followed anew.
  const open = usePicked(store, ({ active }) => {
    const intent = active?.mode === 'heartfelt' ? heartfeltDraftOf(active).intent : undefined
    return intent?.terminal ? undefined : intent?.jobId
  })
  useEffect(() => {
    if (!job || !open) return
    // An earlier mount may have left this same job to `leftJobs`, so it is handed over before it
    // is followed here.
    leftJobs.handOver(open)
    job.follow()
  }, [job, open])
  useEffect(() => {
    if (!job) return
    void job.findLost()
    const stop = onWake(() => void job.findLost())
    const stopAsking = askAtEnd(
      job.isUnsent,
      '走心视频的素材还在上传，视频还没有提交，请稍候',
      undefined,
      // The projects would refuse the update, too, but without these words.
      PROJECTS - 1,
    )
    return () => {
      stop()
      stopAsking()
      // `close` returns something only if there is a job left to follow.
      const left = job.close()
      if (left) void leftJobs.follow(left, hasEnded)
    }
  }, [job, hasEnded])
  return <JobContext value={job || null}>{children}</JobContext>
}
