/*
 * Keeps one runner of whole videos per user and project, and offers `start` and `busy` to the
 * components below. The runner reads the page through a ref and reports its progress into the
 * generation store with `setQuick`; `busy` comes back out of that same store. Changing the project
 * disposes the runner and clears that progress. `start` first refuses if other work is under way,
 * then hands over to the runner and saves the copy to the history if it began.
 */
import { useRouter } from '@tanstack/react-router'
import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import { toast } from '#ui/frame/notices/toasts.ts'
import { useSession } from '#ui/frame/session/session-context.ts'
import { useStore } from '#ui/frame/session/store.ts'
import { pageStorage } from '#ui/frame/storage/mirrored-storage.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { ownerScope, storageKeys } from '../model/projects/storage.ts'
import { cleanBridgeError } from '../model/requests/failures.ts'
import type { WorkflowState } from '../model/workflow/state.ts'
import { type CloudGeneration, useGeneration } from '../orders/generation-context.ts'
import { useCreationWorkspace } from '../workspace/creation-workspace.tsx'
import { useSpeechCapabilities } from '../workspace/speech-capabilities.tsx'
import { useWorkflow } from '../workspace/workflow.tsx'
import { createQuickVideoRunner } from './quick-video.ts'
import { layOver, quickVideoStore } from './quick-video-store.ts'
import { type QuickVideo, QuickVideoContext } from './use-quick-video.ts'

/** What the runner needs of the page around it, as it is when it asks. */
function useSurroundings() {
  const session = useSession()
  const workflow = useWorkflow()
  const workspace = useCreationWorkspace()
  const speech = useSpeechCapabilities().state
  const now = { session, workflow, workspace, speech }
  // The ref object stays the same between renders, so it can be a dependency of effects without
  // restarting them; only its `current` changes.
  const latest = useRef(now)
  // Without a dependency list this runs after every commit, and as a layout effect before the
  // ordinary effects, so those already find the new values.
  useLayoutEffect(() => {
    latest.current = now
  })
  return latest
}
type Surroundings = ReturnType<typeof useSurroundings>['current']

/**
 * The spreads come first, so the members written out below win over members of the same name in
 * `cloudApi` or the store. Everything about the page is read from `around.current` at the time of
 * the call, not when the runner is made.
 */
const runnerFor = (
  owner: string,
  around: { readonly current: Surroundings },
  generation: CloudGeneration,
  navigate: (path: string) => void,
) =>
  createQuickVideoRunner({
    ...cloudApi,
    ...quickVideoStore(pageStorage(storageKeys.quickVideo('')), owner),
    snapshot: () => ({ ...around.current.session, reason: 'login' }),
    speech: () => around.current.speech,
    draft: () => around.current.workflow.read(),
    async apply(run) {
      const { workflow, workspace } = around.current
      // The update comes before the flush, and the flush is awaited, so `apply` resolves only
      // after it is through; if it fails, the runner gets the rejection.
      layOver(workflow.update, run)
      await workspace.flush()
    },
    create: generation.create,
    title: (copy, provider, key) => cloudApi.generateText('title', copy, '', provider, key, false),
    titleRequest: cloudApi.textRequest,
    navigate,
    change: (busy, stage, message, progress) => generation.setQuick({ busy, stage, message, progress }),
    complete: () => void toast.success('视频生成完成，可在我的作品查看视频和封面'),
    failure: message => void toast.error(message),
    uuid: () => crypto.randomUUID(),
  })

/**
 * Catches its own failures, so the caller need not wait for it, and a failed history entry does
 * not affect the video that has begun. The title is cut to its first 160 UTF-16 units, and a
 * missing one becomes an empty string.
 */
async function saveCopy({ copy, copyTitle = '' }: WorkflowState) {
  try {
    await cloudApi.saveCopyHistory(copy, copyTitle.slice(0, 160))
  } catch (error) {
    const why = cleanBridgeError(error, '')
    toast.error(why ? `文案历史保存失败：${why}` : '文案历史保存失败')
  }
}

/** Makes whole videos for the open project. Stands inside `CloudGenerationProvider`, right around its children. */
export function QuickVideoProvider({ children }: { children: ReactNode }) {
  const generation = useGeneration()
  if (!generation) throw new Error('useQuickVideo must be used within CloudGenerationProvider')
  const around = useSurroundings()
  const router = useRouter()
  const { user } = useSession()
  const { state, hydrated } = useWorkflow()
  const runner = useRef<ReturnType<typeof createQuickVideoRunner>>(null)
  // An empty owner means no runner: `start` then answers with the message about signing in.
  const owner = user && hydrated ? ownerScope(user.id, state.projectId) : ''
  useEffect(() => {
    if (!owner) return
    const created = runnerFor(owner, around, generation, path => void router.navigate({ to: path }))
    runner.current = created
    // A run is taken up again as soon as the runner exists; if that fails, there is a message, but
    // the runner stays in place for `start`.
    created.resume().catch(error => toast.error(cleanBridgeError(error, '无法读取一键生成记录，请检查本地存储')))
    return () => {
      created.dispose()
      runner.current = null
      // The store outlives the runner. Without this reset, a project left in the middle of a run
      // would leave `busy` set for the next one.
      generation.setQuick({ busy: false, stage: 'voice', message: '' })
    }
  }, [owner, around, generation, router])

  const { busy } = useStore(generation.store).quick
  // Progress messages change the store often, but the context value changes only with `busy` or a
  // new generation, so users of the context are not drawn again for each message.
  const quick = useMemo<QuickVideo>(
    () => ({
      busy,
      async start(mode) {
        const { workflow } = around.current
        if (workflow.isTextTaskBusy() || generation.isOrdering()) {
          toast.error('请等待当前生成任务完成')
          return false
        }
        if (!runner.current) {
          toast.error('请登录桌面客户端后生成')
          return false
        }
        // Read before the start, because the runner can change the workflow through `apply`; the
        // history gets the copy as it was when the user pressed the button.
        const before = workflow.read()
        const started = await runner.current.start(mode)
        if (started) void saveCopy(before)
        return started
      },
    }),
    [busy, around, generation],
  )
  return <QuickVideoContext value={quick}>{children}</QuickVideoContext>
}
