import { useEffect, useState } from 'react'
import type { SessionScope } from '#common/account.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { useStore } from '#ui/kit/store.ts'
import { callCloud } from '../cloud/call-cloud.ts'
import { localCoverOverride } from '../model/works/thumbnails.ts'
import { workspaceActions } from '../workspace/actions.ts'
import { draftStorage } from '../workspace/projects/crash-safe-storage.ts'
import { GENERATED_SAVED } from './downloads/downloads.ts'
import { createWorksList, type WorksList } from './works-list.ts'

const listOf = ({ ownerId }: SessionScope): WorksList =>
  createWorksList({
    ask: path => callCloud('GET', path),
    savedFiles: ids => getDesktopBridge().getSavedArtifacts({ ownerId, ids }),
    saveDraft: workspaceActions.flush,
    withDraftCover: work => localCoverOverride(work, ownerId, draftStorage()),
  })

/** Opening or deleting a project may mount the page anew. The fresh page goes on with the list that is on screen. */
let shown: (SessionScope & { list: WorksList }) | null = null

const changes = ['focus', GENERATED_SAVED, 'morvia-project-cover-changed']

/** The works of an account, read again whenever something may have changed. */
export function useWorksList({ ownerId, generation }: SessionScope) {
  const [list] = useState(() =>
    shown?.ownerId === ownerId && shown.generation === generation ? shown.list : listOf({ ownerId, generation }),
  )
  const state = useStore(list.store)
  useEffect(() => {
    shown = { ownerId, generation, list }
    const stop = list.start()
    for (const change of changes) window.addEventListener(change, list.refreshQuietly)
    return () => {
      shown = null
      stop()
      for (const change of changes) window.removeEventListener(change, list.refreshQuietly)
    }
  }, [ownerId, generation, list])
  return { list, state }
}
