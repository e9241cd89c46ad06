/*
 * Builds one remix controller for the mounted page and hands its state to the parts of the editor.
 * The controller gets its surroundings from here: the session, the active project, the workspace
 * operations, the cloud calls, the clock and the key source. An effect opens it after mounting,
 * and the store subscription renders the page again when its state changes.
 */
import { useEffect, useState } from 'react'
import { cloudNow } from '#common/cloud/time.ts'
import { pause } from '#common/waiting.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { creationApi } from '#ui/creation/cloud/creation-api.ts'
import { takeToPackaging } from '#ui/creation/switching/take-to-packaging.ts'
import { useWorkspaceStore } from '#ui/creation/workspace/creation-workspace.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { useStore } from '#ui/kit/store.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { createRemix, isLocked, type Remix } from './flows/controller.ts'
import type { RemixState } from './flows/remix-state.ts'
import { remixFailureText } from './model/job.ts'
import { remixApi } from './remix-api.ts'

/** What all parts of the editor get. */
export type RemixView = { remix: Remix; state: RemixState; locked: boolean }

/** The remix editor of the open project; the page is remounted for every project. */
export function useRemix(): RemixView {
  const session = useSession()
  const { store, operations } = useWorkspaceStore()
  const latest = useLatest(session)
  // The initialiser runs once for each mount, so later renders keep the same controller instead of
  // starting an empty one.
  const [remix] = useState(() =>
    createRemix({
      // Read through the ref, as the controller would otherwise keep the session of the first
      // render.
      snapshot: () => latest.current,
      // Read at the time of the call, because the active project's data can change after mounting.
      project: () => store.read().active,
      workspace: operations,
      api: remixApi,
      textRequest: cloudApi.textRequest,
      upload: creationApi.upload,
      take: takeToPackaging,
      sayFailed: error => void toast.error(remixFailureText(error)),
      wait: pause,
      now: cloudNow,
      newKey: () => crypto.randomUUID(),
    }),
  )
  // A function returned by `open` serves as the effect's cleanup and runs on unmounting.
  useEffect(() => remix.open(), [remix])
  const state = useStore(remix.state)
  return { remix, state, locked: isLocked(state) }
}
