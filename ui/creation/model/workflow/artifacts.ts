import type { GenerationKind } from '#common/creation/jobs.ts'
import type { MediaLink } from '#common/creation/media.ts'
import type { ArtifactKind, WorkflowArtifact, WorkflowState } from './state.ts'

/** What the result of each step is in the workflow. */
export const resultKinds = {
  voice: 'audio',
  avatar: 'avatar',
  effects: 'video',
  cover: 'cover',
  outfit: 'outfit',
} as const satisfies Record<GenerationKind, ArtifactKind>

/** Unix seconds as the workflow keeps a time. */
export const timeText = (seconds: number | undefined) => new Date((seconds || 0) * 1000).toISOString()

/** A result made of what the cloud tells about its media. */
export function artifactFromMedia(
  kind: ArtifactKind,
  { asset, url, expires_at: expiresAt }: MediaLink,
  snapshot: WorkflowArtifact['snapshot'],
): WorkflowArtifact {
  return {
    id: asset.id,
    kind,
    label: asset.name,
    demo: false,
    downloadable: true,
    createdAt: timeText(asset.created_at),
    ...(asset.duration !== undefined && { duration: asset.duration }),
    dataUrl: url,
    ...(expiresAt && { expiresAt }),
    snapshot,
  }
}

/** The video that effects, cover and publishing work on. */
export const sourceVideoArtifact = ({ creationMode = 'digital', artifacts }: WorkflowState) =>
  creationMode === 'digital' ? artifacts.avatar : artifacts.source

/** How requests name the workflow's project. */
export const projectRef = ({ projectId, sourceRevision = 0 }: Pick<WorkflowState, 'projectId' | 'sourceRevision'>) =>
  projectId ? { project_id: projectId, source_revision: sourceRevision } : {}
