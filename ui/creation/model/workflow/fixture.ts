/*
 * Builds the workflow and the project that the tests start from. Ids are derived from the position
 * of a kind in its list, so a test can name a result or a job of `fullState` without looking it
 * up. `projectOf` uses the same project id, source revision and avatar video as `fullState`, and
 * the two must stay in step.
 */
import { type GenerationKind, generationKinds } from '#common/creation/jobs.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import {
  type ArtifactKind,
  artifactKinds,
  signedInWorkflowState,
  type WorkflowArtifact,
  type WorkflowState,
} from './state.ts'

/** An id of a cloud record that begins with `start`, a few hexadecimal digits. */
export const idOf = (start: string) => start.padEnd(32, '0')

/**
 * The duration and the time are fixed, so two artifacts from the same arguments are equal.
 */
export const artifact = (kind: ArtifactKind, id: string, snapshot = {}): WorkflowArtifact => ({
  id,
  kind,
  label: kind,
  demo: false,
  downloadable: true,
  duration: 12,
  snapshot,
  createdAt: '2026-10-14T01:05:03.000Z',
})

/**
 * `fullState` has it both as `avatarId` and as the `root_photo_id` of the outfit, which ties the
 * edited photo to the chosen one.
 */
export const photoId = idOf('f0')
/**
 * The letter keeps these ids apart from those of jobs. Positions 1 and 10 would be padded to the
 * same id, so this holds for up to ten kinds.
 */
export const artifactId = (kind: ArtifactKind) => idOf(`a${artifactKinds.indexOf(kind)}`)
export const jobId = (kind: GenerationKind) => idOf(`b${generationKinds.indexOf(kind)}`)

/** A digital-human video with every result made and a job of every kind under way. */
export const fullState = (more: Partial<WorkflowState> = {}): WorkflowState => ({
  ...signedInWorkflowState,
  copy: '今天聊聊厨房。先收纳，再清洁。',
  copyTitle: '厨房',
  copyLabel: '选题仿写',
  copyGeneration: { id: 'g', action: 'rewrite', source: { kind: 'library', id: idOf('e0'), version: 1 } },
  copyIntent: { path: '/v1/text/generate', kind: 'copy', body: { kind: 'copy', text: '厨房' } },
  title: '厨房 #清洁',
  voiceId: idOf('c0'),
  voicePreview: artifact('audio', idOf('c1')),
  avatarMode: 'image',
  avatarId: photoId,
  projectId: idOf('d0'),
  creationMode: 'digital',
  sourceRevision: 2,
  coverBrief: '厨房',
  coverContent: { headline: '厨房' },
  effectsError: '生成失败，请重试',
  pipConfig: { sourceId: artifactId('avatar'), timelineId: 't', expiresAt: 9e9, segments: [], bindings: [] },
  artifacts: Object.fromEntries(
    artifactKinds.map(kind => [
      kind,
      artifact(kind, artifactId(kind), kind === 'outfit' ? { root_photo_id: photoId } : {}),
    ]),
  ),
  pendingJobs: Object.fromEntries(generationKinds.map(kind => [kind, jobId(kind)])),
  ...more,
})

/** The project of that video. */
export const projectOf = (more: Partial<CreationProject> = {}): CreationProject => ({
  id: idOf('d0'),
  mode: 'digital',
  name: '免训练数字人',
  version: 1,
  source_revision: 2,
  outputs: [],
  draft: {},
  source: { id: artifactId('avatar'), kind: 'avatar', name: '视频原片', created_at: 1_791_000_000, duration: 12 },
  ...more,
})
