/*
 * Gives a dialog one portrait library object that lasts as long as the component using the hook.
 * The library is built once from the cloud calls and the workspace's draft operations, then
 * effects hand it the photos given by the caller and open or close it along with the dialog.
 */
import { useEffect, useState } from 'react'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { creationApi } from '#ui/creation/cloud/creation-api.ts'
import { useWorkspaceStore, useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { newHexId } from '#ui/kit/cloud/hex.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { createPortraitLibrary, type PortraitLibraryNeeds } from './portrait-library.ts'
import type { GivenPhotos } from './state.ts'

type Callers = Pick<PortraitLibraryNeeds, 'onSelect' | 'onPreset' | 'onUpload' | 'close'>

/** The portrait library of a dialog, for the project that is open below it. */
export function usePortraitLibrary(open: boolean, { photo, photos }: GivenPhotos, callers: Callers) {
  const { store, operations } = useWorkspaceStore()
  const latest = useLatest(callers)
  // The factory runs on the first render only, so the callbacks go through `latest.current`;
  // handing over `callers` directly would freeze the closures of that render.
  const [library] = useState(() =>
    createPortraitLibrary({
      api: creationApi,
      media: cloudApi.media,
      project: () => store.read().active,
      patchDraft: operations.patchDraft,
      flush: operations.flush,
      newId: newHexId,
      now: Date.now,
      onSelect: chosen => latest.current.onSelect(chosen),
      onPreset: preset => latest.current.onPreset(preset),
      onUpload: () => latest.current.onUpload(),
      close: () => latest.current.close(),
    }),
  )
  useEffect(() => library.take({ photo, photos }), [library, photo, photos])
  const projectId = useWorkspaceValue('active')?.id
  // biome-ignore lint/correctness/useExhaustiveDependencies: another project begins anew.
  useEffect(() => {
    // A closed dialog registers no cleanup, so `close` runs only after a matching `open`.
    if (!open) return
    library.open()
    return library.close
  }, [library, open, projectId])
  return library
}
