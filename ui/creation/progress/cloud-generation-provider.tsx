/*
 * Creates one generation controller for as long as the provider is mounted and hands its
 * `generation` to everything below through context. The controller reads session, workflow,
 * workspace and speech through a ref, so one long-lived object still sees current values. Effects
 * open it for the present user and project, wake it, and show it each new workflow state.
 * `OrderProgress` calls `useQuickVideo`, so it has to stand inside `QuickVideoProvider`.
 */
import { useRouter } from '@tanstack/react-router'
import { type ReactNode, useEffect, useState } from 'react'
import { useSession } from '#ui/kit/session/session-context.ts'
import { pageStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { assetsChanged } from '../cloud/asset-events.ts'
import { callCloud } from '../cloud/call-cloud.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { ownerScope, storageKeys } from '../model/projects/storage.ts'
import { CloudGenerationContext } from '../orders/generation-context.ts'
import { onWake } from '../orders/on-wake.ts'
import { createGeneration } from '../orders/step-orders.ts'
import { useSurroundings } from '../orders/surroundings.ts'
import { QuickVideoProvider } from '../whole-videos/quick-video-provider.tsx'
import { useWorkflow } from '../workspace/workflow.tsx'
import { OrderProgress } from './order-progress.tsx'

/** What all keys like this one begin with. */
const prefixOf = (key: string) => key.slice(0, key.indexOf(':v1:') + 4)

/**
 * The empty arguments serve only to obtain a sample key, which is cut right after `:v1:`:
 * `x:v1:abc` becomes `x:v1:`. A key without that marker would be cut to its first three
 * characters, so these keys must contain it.
 */
const storage = {
  steps: () => pageStorage(prefixOf(storageKeys.generation('', ''))),
  titles: () => pageStorage(prefixOf(storageKeys.titleRequest(''))),
  previews: () => pageStorage(prefixOf(storageKeys.voicePreview(''))),
}

/** Orders the steps of the open project and follows them; shows how far they are, over everything else. */
export function CloudGenerationProvider({ children }: { children: ReactNode }) {
  const around = useSurroundings()
  const router = useRouter()
  const [orders] = useState(() =>
    createGeneration({
      ...cloudApi,
      call: callCloud,
      generate: (copy, provider, key) => cloudApi.generateText('title', copy, '', provider, key, false),
      lookup: cloudApi.textRequest,
      storage,
      // Comes after the spread, so `login` replaces any `reason` that the session carries.
      snapshot: () => ({ ...around.current.session, reason: 'login' }),
      workflow: () => around.current.workflow,
      workspace: () => around.current.workspace,
      speech: () => around.current.speech,
      show: path => void router.navigate({ to: path, replace: true }),
      assetsChanged,
    }),
  )
  const { user } = useSession()
  const { state, hydrated } = useWorkflow()
  // Empty until a user is signed in and the workflow is hydrated; while it is empty, nothing is
  // opened or watched.
  const owner = user && hydrated ? ownerScope(user.id, state.projectId) : ''
  // What `open` returns becomes the cleanup, so the old project is closed before another one is
  // opened.
  useEffect(() => (owner ? orders.open(owner) : undefined), [orders, owner])
  useEffect(() => onWake(() => void orders.wake()), [orders])
  // Declared after the opening effect because effects run in order: when the owner changes, the
  // controller is opened before it gets the state.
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
