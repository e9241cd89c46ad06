/*
 * Keeps one set of orders for the open project and gives its `generation` to the components below
 * through a context. The orders outlive single renders, so they read session, workflow and
 * workspace through a ref at the time of each call. Effects open the orders for the current owner,
 * wake them, and pass on workflow changes. `OrderProgress` reads the same store and shows either
 * the running order or buttons for results that can still be fetched.
 */
import { useRouter } from '@tanstack/react-router'
import { type ReactNode, useEffect, useState } from 'react'
import { type GenerationKind, generationKinds } from '#common/creation/jobs.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { pageStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { useStore } from '#ui/kit/store.ts'
import { callCloud } from './cloud/call-cloud.ts'
import { cloudApi } from './cloud/cloud-api.ts'
import { assetsChanged } from './cloud/uploads.ts'
import { ownerScope, storageKeys } from './model/projects/storage.ts'
import type { ArtifactKind } from './model/workflow/state.ts'
import { checkableKinds } from './orders/ledger.ts'
import { onWake } from './orders/on-wake.ts'
import { ProgressOverlay } from './orders/progress-overlay.tsx'
import { activeKind, type CloudGeneration, shownProgress } from './orders/state.ts'
import { createGeneration } from './orders/step-orders.ts'
import { CloudGenerationContext, useLatestProject } from './orders/use-generation.ts'
import { goesOnWith, isOvertaken, mayPayForVoice } from './whole-videos/quick-video.ts'
import { QuickVideoProvider, useQuickVideo } from './whole-videos/quick-video-provider.tsx'
import { useWorkflow } from './workspace/workflow.tsx'
import './orders/orders.css'

/** The prefix that all storage keys of one kind share. */
const prefixOf = (key: string) => key.slice(0, key.indexOf(':v1:') + 4)

/**
 * `prefixOf` cuts a key after `:v1:`, so 'k:v1:a' becomes 'k:v1:', and the ids passed here don't
 * matter. Being functions, the entries open the storage when they are called, not when the module
 * loads.
 */
const storage = {
  steps: () => pageStorage(prefixOf(storageKeys.generation('', ''))),
  titles: () => pageStorage(prefixOf(storageKeys.titleRequest(''))),
  previews: () => pageStorage(prefixOf(storageKeys.voicePreview(''))),
}

/** Connects the orders of the open project (`createGeneration`) with the cloud, the workflow and the page. */
export function CloudGenerationProvider({ children }: { children: ReactNode }) {
  const latest = useLatestProject()
  const router = useRouter()
  // The initializer runs once per mounted provider. The callbacks must therefore read
  // `latest.current`: values taken from this render would stay those of the first one.
  const [orders] = useState(() =>
    createGeneration({
      ...cloudApi,
      call: callCloud,
      generate: (copy, provider, key) => cloudApi.generateText('title', copy, '', provider, key, false),
      lookup: cloudApi.textRequest,
      storage,
      snapshot: () => ({ ...latest.current.session, reason: 'login' }),
      workflow: () => latest.current.workflow,
      workspace: () => latest.current.workspace,
      speech: () => latest.current.speech,
      // Replaces the current history entry, so going back doesn't lead to the step that was just
      // left.
      show: path => void router.navigate({ to: path, replace: true }),
      assetsChanged,
    }),
  )
  const { user } = useSession()
  const { state, hydrated } = useWorkflow()
  // Stays empty until a user is signed in and the workflow is hydrated, so no orders are opened or
  // watched for a project that isn't loaded yet.
  const owner = user && hydrated ? ownerScope(user.id, state.projectId) : ''
  // What `open` returns serves as the effect's cleanup, which React runs before another owner is
  // opened and on unmount.
  useEffect(() => (owner ? orders.open(owner) : undefined), [orders, owner])
  useEffect(() => onWake(() => void orders.wake()), [orders])
  // Must stay below the effect that opens the orders: React runs effects in their order, so a new
  // owner is opened before its state is watched.
  useEffect(() => {
    if (owner) orders.watch(state)
  }, [orders, owner, state])

  return (
    <CloudGenerationContext value={orders.generation}>
      <QuickVideoProvider>
        {children}
        <OrderProgress generation={orders.generation} />
      </QuickVideoProvider>
    </CloudGenerationContext>
  )
}

const names: Record<GenerationKind, string> = {
  voice: '配音',
  avatar: '口播',
  effects: '包装',
  cover: '封面',
  outfit: '形象',
}

/**
 * What a new result of a step takes out of the project. While there is such a later one, only the step itself offers to
 * fetch the new one.
 */
const replacedResults: Partial<Record<GenerationKind, readonly ArtifactKind[]>> = {
  voice: ['avatar'],
  outfit: ['avatar'],
  avatar: ['video', 'cover'],
}

/** Over every screen: the progress of the current order, or else buttons for orders whose outcome is unknown. */
function OrderProgress({ generation }: { generation: CloudGeneration }) {
  const { state } = useWorkflow()
  const view = useStore(generation.store)
  const { waiting, start, leave } = useQuickVideo()
  const shown = shownProgress(view, state)
  if (shown) {
    const kind = activeKind(view, state)
    // Without a `kind`, the wait belongs to no single step but to the quick video, which has its
    // own way to leave. The next line looks it up as 'quick' for the same reason.
    const stopWaiting = () => (kind ? void generation.leave(kind) : leave())
    return <ProgressOverlay shown={shown} onLeave={view.leavable.includes(kind ?? 'quick') ? stopWaiting : undefined} />
  }

  // Without this button the user would have to go on step by step.
  const canGoOn =
    waiting &&
    waiting.status !== 'failed' &&
    !mayPayForVoice(waiting) &&
    goesOnWith(waiting, waiting.input.effectsMode, state) &&
    !isOvertaken(waiting, state)
  const isMade = (kind: GenerationKind) => view.made.includes(kind)
  // A step gets a button if its result is made or its kind can be checked, an original order is
  // pending, and no later result would be lost. With an avatar in the project, for example, a new
  // voice isn't offered here. The step at which the quick video waits is left out too, since the
  // quick video's own button covers it.
  const isOpen = (kind: GenerationKind) =>
    (isMade(kind) || checkableKinds.some(checkable => checkable === kind)) &&
    !replacedResults[kind]?.some(later => state.artifacts[later]) &&
    generation.hasPendingOriginal(kind, state) &&
    !(canGoOn && waiting.stage === kind)
  // While the quick video is busy, single steps aren't offered beside it.
  const open = view.quick.busy ? [] : generationKinds.filter(isOpen)
  // Past this line, `open` has an entry whenever `canGoOn` is false, so `open.every(isMade)` below
  // never speaks for an empty list.
  if (open.length === 0 && !canGoOn) return null
  return (
    <div className="toast pending-orders" role="status">
      {!canGoOn && open.every(isMade) ? '之前没等到的结果已经生成，可以取回了。' : '生成结果待确认，请先核对原任务。'}
      {open.map(kind => (
        <Button key={kind} size="sm" variant="secondary" onClick={() => generation.generate(kind)}>
          {names[kind]} · 查询本次结果
        </Button>
      ))}
      {canGoOn && (
        <Button size="sm" variant="secondary" onClick={() => start(waiting.input.effectsMode)}>
          一键成片 · 查询本次结果
        </Button>
      )}
    </div>
  )
}
