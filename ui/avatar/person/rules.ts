import type { CreationProject } from '#common/creation/projects.ts'
import type { WorksPage } from '#common/creation/works.ts'
import { effectiveAvatarId, type PhotoAsset, rebuildPhotoEditChain } from '#ui/creation/model/workflow/photo-edits.ts'
import type { WorkflowArtifact, WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { isFileUsable, preferredFile } from '#ui/creation/model/works/works.ts'
import type { ImageService } from './image-service.ts'

type AvatarMode = WorkflowState['avatarMode']

/** The newest digital-human video among the user's works that the cloud still has. */
export function latestAvatarVideo({ items, server_time }: WorksPage): WorkflowArtifact | undefined {
  for (const work of items) {
    // The source videos of other works have the same kind, such as a filmed shop.
    if (work.mode !== undefined && work.mode !== 'digital') continue
    const file = preferredFile(work, 'avatar')
    if (!file || !isFileUsable(file, server_time)) continue
    const { id, created_at, expires_at, duration } = file
    return {
      id,
      kind: 'avatar',
      label: '最近生成的数字人视频',
      demo: false,
      downloadable: true,
      duration,
      snapshot: {},
      createdAt: new Date(created_at * 1000).toLocaleString('zh-CN'),
      ...(expires_at !== null && { expiresAt: expires_at }),
    }
  }
  return undefined
}

/** Whether the project is still empty, so that the user's last video can serve as a placeholder. */
export const canBorrowVideo = ({ avatarId, artifacts, pendingJobs }: WorkflowState): boolean =>
  !avatarId && !artifacts.audio && !artifacts.avatar && !pendingJobs.avatar

/**
 * Rebuilds the chain of edits behind the chosen photo. It is still the same person, so all results made with it stay.
 */
export function withEditChain(state: WorkflowState, photos: readonly PhotoAsset[]): WorkflowState {
  if (effectiveAvatarId(state) !== state.avatarId) return state
  const rebuilt = rebuildPhotoEditChain(state, photos)
  return rebuilt === state ? state : { ...rebuilt, artifacts: { ...state.artifacts, ...rebuilt.artifacts } }
}

/** Whether switching to another avatar discards results that were made with the present one. */
export const needsAvatarSwitchConfirm = (state: WorkflowState, id: string): boolean => {
  const { avatar, video, cover } = state.artifacts
  return id !== effectiveAvatarId(state) && Boolean(avatar || video || cover)
}

type WayOn = {
  /** A video is being ordered. */
  busy: boolean
  /** A video is being made. */
  pending: boolean
  artifact?: WorkflowArtifact
  playbackError: boolean
  audioReady: boolean
  mode: AvatarMode
}

/** Why the user can't go on to editing yet; undefined when they can. */
export function editingBlockedReason(way: WayOn): string | undefined {
  const { busy, pending, artifact, playbackError, audioReady, mode } = way
  if (busy || pending) return '数字人视频正在生成，请等待完成后再前往剪辑'
  if (artifact && !artifact.downloadable) return '数字人视频尚不可用，请重新生成后再前往剪辑'
  if (artifact) return playbackError ? '数字人视频无法播放，请稍后重试或重新生成' : undefined
  if (!audioReady) return '请先完成配音并生成数字人视频，再前往剪辑'
  return `尚未生成数字人视频。请先点击${generateLabel(mode)}，完成后再前往剪辑`
}

export const generateLabel = (mode: AvatarMode) => (mode === 'image' ? '生成图片数字人' : '生成数字人')

/** What is still missing for a video; undefined when nothing is. */
export function missingForVideo({ avatarId, artifacts }: WorkflowState): string | undefined {
  if (!avatarId) return '尚未选择形象'
  return artifacts.audio?.downloadable ? undefined : '尚未完成配音'
}

/** Whether a video can be ordered: nothing is missing, its project is open, and the cloud offers the resolution. */
export function canGenerate(
  state: WorkflowState,
  project: Pick<CreationProject, 'id' | 'mode'> | null,
  service: ImageService,
): boolean {
  const { avatarMode, avatarResolution, projectId } = state
  const isServed = avatarMode !== 'image' || service.resolutions.includes(avatarResolution)
  const isOpen = project?.mode === 'digital' && project.id === projectId
  return isServed && isOpen && missingForVideo(state) === undefined
}

/** Whether the cloud lists the video as this project's source. */
export const isProjectSource = (
  project: Pick<CreationProject, 'outputs'> | null,
  video: WorkflowArtifact | undefined,
) =>
  video !== undefined && (project?.outputs ?? []).some(({ role, asset }) => role === 'source' && asset.id === video.id)
