import { useEffect, useRef } from 'react'
import { callCloud } from '#ui/creation/cloud/call-cloud.ts'
import type { useCloudAssets } from '#ui/creation/media/queries.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { useSession } from '#ui/kit/session/session-context.ts'
import { canBorrowVideo, isProjectSource, latestAvatarVideo, withEditChain } from './rules.ts'

/** Brings the workflow to what this page works on. */
export function useArrival({ assets, loading, error }: ReturnType<typeof useCloudAssets>) {
  const { state, hydrated, update, setArtifact } = useWorkflow()
  const { user } = useSession()
  const { advancedAvatar, avatarMode, avatarId } = state

  useEffect(() => {
    if (hydrated && advancedAvatar) update({ advancedAvatar: false })
  }, [hydrated, advancedAvatar, update])

  const borrows = hydrated && user !== null && canBorrowVideo(state)
  useEffect(() => {
    if (!borrows) return
    let waits = true
    callCloud('GET', '/v1/projects?limit=20&offset=0&status=available')
      .then(latestAvatarVideo)
      .then(video => video && waits && setArtifact('avatar', video))
      .catch(() => {}) // It is only something to look at.
    return () => {
      waits = false
    }
  }, [borrows, setArtifact])

  // A list that couldn't be read again may hold photos that were deleted.
  const isListed = hydrated && !loading && !error
  const isEdit = avatarMode === 'image' && assets.some(({ id, photo_edit }) => id === avatarId && photo_edit)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another edit has a chain of its own
  useEffect(() => {
    if (isListed && isEdit) update(now => withEditChain(now, assets))
  }, [isListed, isEdit, avatarId, assets, update])

  useSourceRefresh()
}

/** Reads the project again when it doesn't tell of its newest video yet: once, for a borrowed one never joins it. */
function useSourceRefresh() {
  const { active, refresh } = useCreationWorkspace()
  const { projectId, artifacts } = useWorkflow().state
  const video = artifacts.avatar
  const asked = useRef(new Set<string>())
  const isMissing = active !== null && active.id === projectId && video !== undefined && !isProjectSource(active, video)
  const pair = isMissing && `${active.id}:${video.id}`
  useEffect(() => {
    if (!pair || asked.current.has(pair)) return
    asked.current.add(pair)
    refresh().catch(() => {}) // Only the way to end the project here stays hidden.
  }, [pair, refresh])
}
