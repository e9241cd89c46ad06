import { isRecord } from '#common/checks.ts'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type { MediaAsset } from '#common/creation/media.ts'
import type { CreationProject } from '#common/creation/projects.ts'

/** Whether a job makes the video of this heartfelt project from its present source. */
export const isHeartfeltEffectsJob = (project: CreationProject, { kind, snapshot }: GenerationJob): boolean =>
  project.mode === 'heartfelt' &&
  kind === 'effects' &&
  snapshot.project_id === project.id &&
  snapshot.source_revision === project.source_revision &&
  typeof snapshot.reference_id === 'string' &&
  isRecord(snapshot.heartfelt_options)

// The workspace and the shell call the two below. They do nothing until heartfelt videos can be made.

/** The project with a heartfelt draft that follows the job. */
export const recoverHeartfeltIntent = (project: CreationProject, _job: GenerationJob, _source?: MediaAsset) => project

/** Hands a finished heartfelt video to the workflow. */
export function useHeartfeltOutputSync(): void {}
