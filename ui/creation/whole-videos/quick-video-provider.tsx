/*
 * Connects the runner of one-click videos to React. Each signed-in user's hydrated project gets a
 * runner of its own, which is disposed of before the next takes its place. The runner reaches the
 * open project through the `latest` ref and reports progress into the generation store; from there
 * `busy` flows into the context value, beside the unfinished run read from storage. Components
 * call `start` and `leave` on that value, and both act on whichever runner the ref holds at that
 * moment.
 */
import { useRouter } from '@tanstack/react-router'
import { createContext, type ReactNode, useContext, useEffect, useMemo, useRef, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { pageStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { useStore } from '#ui/kit/store.ts'
import { callCloud } from '../cloud/call-cloud.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { ownerScope, storageKeys } from '../model/projects/storage.ts'
import { layOver, type QuickVideoRun, quickVideoStore } from '../model/requests/quick-video-run.ts'
import type { CloudGeneration } from '../orders/state.ts'
import { recoverPicture, saveCopy } from '../orders/step-orders.ts'
import { useGeneration, useLatestProject } from '../orders/use-generation.ts'
import { useWorkflow } from '../workspace/workflow.tsx'
import { createQuickVideoRunner, hasPendingJob, isUnfinished } from './quick-video.ts'

type QuickVideo = {
  /** True when a run was started or resumed. `auto`: with the effects of the account's default settings. */
  start(mode: 'auto' | 'custom'): Promise<boolean>
  busy: boolean
  /** Stops waiting for the present step. The video goes on only at the next `start`. */
  leave(): void
  /** An interrupted or failed run that `start` can go on with. */
  waiting?: QuickVideoRun
}

const QuickVideoContext = createContext<QuickVideo | null>(null)

export function useQuickVideo(): QuickVideo {
  const quick = useContext(QuickVideoContext)
  if (!quick) throw new Error('useQuickVideo must be used within CloudGenerationProvider')
  return quick
}

const storeOf = (owner: string) => quickVideoStore(pageStorage(storageKeys.quickVideo('')), owner)

const runnerFor = (
  owner: string,
  latest: ReturnType<typeof useLatestProject>,
  generation: CloudGeneration,
  navigate: (path: string) => void,
) =>
  createQuickVideoRunner({
    ...cloudApi,
    ...storeOf(owner),
    // This and the callbacks below read `latest.current` when they are called, because the runner
    // outlives many renders and would otherwise work on the project as it was at its creation.
    snapshot: () => ({ ...latest.current.session, reason: 'login' }),
    speech: () => latest.current.speech,
    draft: () => latest.current.workflow.read(),
    async apply(run) {
      const { workflow, workspace } = latest.current
      layOver(workflow.update, run)
      // `apply` settles only after the flush, and a flush that fails makes it fail too.
      await workspace.flush()
    },
    create: generation.create,
    findPaid: generation.findPaid,
    dropOrder: generation.dropOrder,
    keepOrder: generation.keepOrder,
    keepTitle: generation.keepTitle,
    offerToLeave: generation.offerToLeaveQuick,
    recoverPicture: jobId => recoverPicture(callCloud, jobId),
    title: (copy, provider, key) => cloudApi.generateText('title', copy, '', provider, key, false),
    titleRequest: cloudApi.textRequest,
    navigate,
    change: (busy, stage, message, progress) => generation.setQuick({ busy, stage, message, progress }),
    complete: () => void toast.success('视频生成完成，可在我的作品中查看视频和封面'),
    failure: message => void toast.error(message),
    uuid: () => crypto.randomUUID(),
  })

/** The stored run if it is unfinished; read again whenever no order is running any more. */
function useWaitingRun(owner: string, busy: boolean) {
  // The owner is kept with the run: after a switch of project the first render still holds the old
  // record, which the comparison at the end discards.
  const [stored, setStored] = useState<{ owner: string; run?: QuickVideoRun }>()
  useEffect(() => {
    if (!owner || busy) return
    let isWanted = true
    storeOf(owner)
      .load()
      .then(run => isWanted && setStored({ owner, run }))
      .catch(() => {}) // The runner reports a record that can't be read.
    // A load that ends after the cleanup is ignored; otherwise it could bring back a run that has
    // gone on since.
    return () => {
      isWanted = false
      setStored(undefined)
    }
  }, [owner, busy])
  return stored?.owner === owner && stored.run && isUnfinished(stored.run) ? stored.run : undefined
}

/** Makes one-click videos for the open project. `CloudGenerationProvider` renders it around its children. */
export function QuickVideoProvider({ children }: { children: ReactNode }) {
  const generation = useGeneration()
  if (!generation) throw new Error('useQuickVideo must be used within CloudGenerationProvider')
  const latest = useLatestProject()
  const router = useRouter()
  const { user } = useSession()
  const { state, hydrated } = useWorkflow()
  const runner = useRef<ReturnType<typeof createQuickVideoRunner>>(null)
  // Empty until the user is known and the workflow hydrated; the effects below then create no
  // runner and read no record.
  const owner = user && hydrated ? ownerScope(user.id, state.projectId) : ''
  useEffect(() => {
    if (!owner) return
    const created = runnerFor(owner, latest, generation, path => void router.navigate({ to: path }))
    runner.current = created
    created.resume().catch(error => toast.error(cleanBridgeError(error, '无法读取一键生成记录，请检查本地存储')))
    // Resets the shared progress as well, since a disposed runner may have left `busy` set.
    return () => {
      created.dispose()
      runner.current = null
      generation.setQuick({ busy: false, stage: 'voice', message: '' })
    }
  }, [owner, latest, generation, router])

  const isOrderedByHand = hasPendingJob(state)
  // Stands after the effect that creates the runner, as effects run in order and this one needs
  // the ref filled on the first mount.
  useEffect(() => {
    // The order of the single step reports a storage that fails.
    if (isOrderedByHand) runner.current?.giveWay().catch(() => {})
  }, [isOrderedByHand])

  const { busy } = useStore(generation.store).quick
  const waiting = useWaitingRun(owner, busy || isOrderedByHand)
  const quick = useMemo<QuickVideo>(
    () => ({
      busy,
      waiting,
      leave: () => runner.current?.leave(),
      async start(mode) {
        const { workflow } = latest.current
        if (workflow.isTextTaskBusy() || generation.isOrdering()) {
          toast.error('请等待当前生成任务完成')
          return false
        }
        // The ref is null as long as there is no owner.
        if (!runner.current) {
          toast.error('请登录桌面客户端后生成')
          return false
        }
        // Read before the start, which may change the workflow; `saveCopy` then runs unawaited and
        // only if the start succeeded.
        const before = workflow.read()
        const started = await runner.current.start(mode)
        if (started) void saveCopy(cloudApi, before)
        return started
      },
    }),
    [busy, waiting, latest, generation],
  )
  return <QuickVideoContext value={quick}>{children}</QuickVideoContext>
}
