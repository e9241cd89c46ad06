import { coverSettings } from './cover-document.ts'
import { invalidate } from './invalidation.ts'
import type { WorkflowState } from './state.ts'

/** The settings of packaging, cover and publishing, which belong to one source video. */
const settings = [
  ...(['copy', 'title', 'effectsMode', 'automaticDefaultsApplied', 'defaultsMuted', 'sourceMuted'] as const),
  ...(['portraitEnabled', 'portraitConfig', 'colorGrade', 'gradeEnabled', 'bigText'] as const),
  ...(['packagingTemplate', 'packagingSelectedTemplate', 'packagingContentSha256'] as const),
  ...(['packagingInputs', 'packagingInputSchema'] as const),
  ...(['effectStyle', 'styleEnabled', 'customStyleId', 'customStyleName', 'customStylePrompt'] as const),
  ...(['pip', 'styleReplacesPip', 'pipConfig', 'pipTimelineJobId', 'pipTimelineSourceId'] as const),
  ...(['bgm', 'bgmId', 'bgmTrack', 'bgmVolume', 'videoStale', 'videoSettings', 'effectsError'] as const),
  ...(['laidDefaults', 'unsought'] as const),
  ...coverSettings,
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
 * Exchanges the packaging when another video has become the project's source: stores that of the old source, and
 * restores that of the new one if it was packaged before.
 */
export function exchangePackaging(previous: WorkflowState, next: WorkflowState): WorkflowState {
  const left = previous.artifacts.source?.id
  const { [next.artifacts.source?.id ?? '']: found, ...others } = previous.otherVideos ?? {}
  return {
    ...(left && !found ? invalidate(next, 'contentReplaced') : next),
    ...found,
    otherVideos: left ? { ...others, [left]: packagingOf(previous) } : others,
    artifacts: { ...next.artifacts, ...found?.artifacts },
    pendingJobs: { ...next.pendingJobs, ...found?.pendingJobs },
    ...(found?.orderErrors && { orderErrors: { ...next.orderErrors, ...found.orderErrors } }),
  }
}

/** The key in `otherVideos` of what was made from a source video while its own sound was on, or off. */
export const soundKey = (sourceId: string | undefined, muted: boolean) => `${sourceId}:${muted ? 'silent' : 'sounding'}`

/** The source video in a key of `otherVideos`, with a sound or without. */
export const sourceOfKey = (key: string): string => key.replace(/:.*/, '')

/** The source videos that the workflow has packaging of; the present one comes last. */
export const packagedSources = ({ otherVideos = {}, artifacts: { source } }: WorkflowState): string[] => [
  ...Object.keys(otherVideos).map(sourceOfKey),
  ...(source ? [source.id] : []),
]

/** The workflow after a source has got another id. The id also stands in keys and fingerprints. */
export const withSourceRenamed = (state: WorkflowState, before: string, now: string): WorkflowState =>
  JSON.parse(JSON.stringify(state).replaceAll(before, now))
