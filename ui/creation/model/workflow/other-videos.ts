import type { WorkflowState } from './state.ts'

/** What packaging, cover and publishing have set for one video. */
const settings = [
  ...(['copy', 'title', 'effectsMode', 'automaticDefaultsApplied', 'sourceMuted'] as const),
  ...(['portraitEnabled', 'portraitConfig', 'colorGrade', 'gradeEnabled', 'bigText'] as const),
  ...(['packagingTemplate', 'packagingSelectedTemplate', 'packagingContentSha256'] as const),
  ...(['packagingInputs', 'packagingInputSchema'] as const),
  ...(['effectStyle', 'styleEnabled', 'customStyleId', 'customStyleName', 'customStylePrompt'] as const),
  ...(['pip', 'pipConfig', 'pipTimelineJobId', 'pipTimelineSourceId'] as const),
  ...(['bgm', 'bgmId', 'bgmTrack', 'bgmVolume', 'videoStale', 'videoSettings', 'effectsError'] as const),
  ...(['coverStyle', 'coverDefaultsApplied', 'coverRecipe', 'coverContent', 'coverAutomatic', 'coverBrief'] as const),
  ...(['coverDocument', 'coverPhotoJobId', 'coverImageAssets', 'coverSource', 'coverInputSchema'] as const),
  ...(['coverCandidateCount', 'coverCandidateRoot'] as const),
]

/** These settings with the results and jobs that were ordered with them. */
export function packagingOf(state: WorkflowState): Partial<WorkflowState> {
  const { video, cover } = state.artifacts
  const { effects, cover: coverJob } = state.pendingJobs
  const coverError = state.orderErrors?.cover
  return {
    ...Object.fromEntries(settings.map(name => [name, state[name]])),
    artifacts: { ...(video && { video }), ...(cover && { cover }) },
    pendingJobs: { ...(effects && { effects }), ...(coverJob && { cover: coverJob }) },
    ...(coverError && { orderErrors: { cover: coverError } }),
  }
}

/**
 * The workflow after another video has become the project's source. The packaging of the one that is left is kept for
 * its return, and a video that was packaged before comes back as it was left.
 */
export function exchangePackaging(previous: WorkflowState, next: WorkflowState): WorkflowState {
  const left = previous.artifacts.source?.id
  const { [next.artifacts.source?.id ?? '']: found, ...others } = previous.otherVideos ?? {}
  return {
    ...next,
    ...found,
    otherVideos: left ? { ...others, [left]: packagingOf(previous) } : others,
    artifacts: { ...next.artifacts, ...found?.artifacts },
    pendingJobs: { ...next.pendingJobs, ...found?.pendingJobs },
    ...(found?.orderErrors && { orderErrors: { ...next.orderErrors, ...found.orderErrors } }),
  }
}
