/*
 * Ties one long-lived controller for the video form to React. The controller reads the session and
 * workspace through getters at the moment it needs them, and its store feeds form and progress
 * back into each render. Effects open it, wake it and tell it about a changed catalogue, while
 * callers get the store's values together with the controller's own methods.
 */
import { useRouter } from '@tanstack/react-router'
import { useEffect, useMemo, useState } from 'react'
import { toast } from '#ui/kit/notices/toasts.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { useStore } from '#ui/kit/store.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { creationApi } from '../cloud/creation-api.ts'
import { onWake } from '../orders/on-wake.ts'
import { useCreationWorkspace } from '../workspace/creation-workspace.tsx'
import { createCreationGeneration, creationChoices } from './video-form.ts'

/** The video form of the open project, and its orders. The screen is remounted for every project. */
export function useCreationGeneration() {
  const session = useSession()
  const workspace = useCreationWorkspace()
  const router = useRouter()
  const latest = useLatest({ session, workspace })
  // The initializer runs on mount only, so later renders keep this controller and its form. That
  // is why the getters below go through `latest`: values captured here directly would stay those
  // of the first render.
  const [controller] = useState(() =>
    createCreationGeneration({
      snapshot: () => ({ ...latest.current.session, reason: 'login' }),
      project: () => latest.current.workspace.active,
      mode: () => latest.current.workspace.mode,
      catalog: () => latest.current.workspace.catalog,
      workspace,
      cloud: cloudApi,
      api: creationApi,
      notices: toast,
      navigate: path => void router.navigate({ to: path }),
      saved: () => window.dispatchEvent(new Event('morvia-generated-saved')),
      uuid: () => crypto.randomUUID(),
    }),
  )
  // Whatever `open` returns is handed to React as the cleanup, which runs on unmount.
  useEffect(() => controller.open(), [controller])
  useEffect(() => onWake(() => void controller.wake()), [controller])
  const { active, catalog, mode } = workspace
  // biome-ignore lint/correctness/useExhaustiveDependencies: the controller reads the catalogue itself.
  useEffect(() => controller.takeModels(), [controller, catalog])

  const { form, status, progress, running, optimizing, candidate } = useStore(controller.state)
  // Depends on catalogue and mode, so `model` below is undefined whenever the form's `modelId`
  // isn't among the present choices.
  const choices = useMemo(() => creationChoices(catalog, mode), [catalog, mode])
  return {
    form,
    status,
    progress,
    running,
    optimizing,
    candidate,
    choices,
    model: choices.find(({ id }) => id === form.modelId),
    /** The project has an open order: the button looks it up instead of ordering. */
    pending: Boolean(active?.draft.videoIntent),
    /** The current form, for callbacks that have waited. */
    readForm: () => controller.state.read().form,
    update: controller.update,
    upload: controller.upload,
    generate: controller.generate,
    queryOriginal: controller.queryOriginal,
    optimize: controller.optimize,
    acceptCandidate: controller.acceptCandidate,
  }
}

export type CreationGeneration = ReturnType<typeof useCreationGeneration>
