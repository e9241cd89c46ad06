import type { GenerationKind } from '#common/creation/jobs.ts'
import { withoutCoverPerson, withoutHighlights } from './cover-document.ts'
import type { ArtifactKind, WorkflowState } from './state.ts'

type Kept<Kind> = { only: readonly Kind[] } | { without: readonly Kind[] }

/** Which results and jobs a change keeps; all by default. Errors of dropped jobs are dropped, too. */
type Consequence = {
  artifacts?: Kept<ArtifactKind>
  jobs?: Kept<GenerationKind>
  /** Fields that are reset. */
  reset?: Partial<WorkflowState>
  /** The cover's person belongs to the old video and goes with it. The look of the cover stays. */
  dropsCoverPerson?: true
}

const origin = { copyTitle: undefined, copyLabel: undefined, copyGeneration: undefined }
const timeline = { pipConfig: undefined, pipTimelineJobId: undefined, pipTimelineSourceId: undefined }
const trial = { voicePreview: undefined, pendingVoicePreview: undefined, voicePreviewFingerprint: undefined }
/**
 * The cover's texts, typed or written by AI, which fall when the video says something else. Without a candidate count
 * the next cover is ordered with free candidates again.
 */
const words = { coverBrief: undefined, coverContent: {}, coverAutomatic: true, coverCandidateCount: undefined }
const design = { coverDocument: undefined, ...words }

const fitting = { videoStale: false, videoSettings: undefined }

const spoken = ['avatar', 'video', 'cover'] as const
const finished = ['video', 'cover'] as const

/**
 * The consequences of each change for results and jobs that were made from the old state. They depend on each other in
 * this order: copy, voice, digital human, finished video, cover and title.
 */
export const consequences = {
  /** With a voice design the dubbing stays: its marks are shifted, and the user orders a new one when needed. */
  copyEditedWithDesign: { reset: origin },
  copyEdited: {
    artifacts: { only: ['outfit'] },
    jobs: { only: ['outfit'] },
    reset: { ...origin, ...words, title: '' },
  },
  copyRelabelled: { reset: { ...origin, copyIntent: undefined } },
  copyReplaced: {
    artifacts: { only: ['source', 'outfit'] },
    jobs: { only: ['outfit'] },
    reset: { ...origin, ...trial, ...timeline, ...design, copyIntent: undefined, title: '', ...fitting },
  },
  /** The video will say or show something else than the one that the cover was made for. */
  contentReplaced: { reset: words },
  speechProfileChanged: {
    artifacts: { only: ['outfit'] },
    jobs: { only: ['outfit'] },
    reset: { ...timeline, title: '' },
  },

  musicChanged: { reset: { effectsError: undefined } },
  effectsChanged: { jobs: { without: ['effects'] }, reset: { effectsError: undefined } },
  videoSourceChanged: {
    artifacts: { without: finished },
    jobs: { without: ['effects', 'cover'] },
    reset: { effectsError: undefined, ...fitting, title: '' },
  },
  /** A video that there was, not only its sound or its project. */
  videoSourceReplaced: { dropsCoverPerson: true },
  digitalProjectSourceChanged: {
    artifacts: { only: ['audio'] },
    jobs: { only: [] },
    reset: { ...timeline, ...fitting, title: '' },
  },
  projectSourceChanged: {
    artifacts: { only: [] },
    jobs: { only: [] },
    reset: { ...timeline, ...fitting, title: '' },
  },

  clearedFromCopy: { artifacts: { only: [] } },
  clearedFromLaterStep: { artifacts: { without: spoken } },

  avatarChosen: {
    artifacts: { without: [...spoken, 'outfit'] },
    jobs: { without: ['avatar', 'effects', 'cover', 'outfit'] },
    reset: { ...timeline, photoEditPrevious: undefined },
    dropsCoverPerson: true,
  },
  photoEdited: {
    artifacts: { without: spoken },
    jobs: { without: ['avatar', 'effects', 'cover'] },
    reset: { title: '' },
  },
  photoEditsRebuilt: { artifacts: { without: spoken } },
  photoEditUndone: {
    artifacts: { without: [...spoken, 'outfit'] },
    jobs: { only: [] },
    reset: { photoEditPrevious: undefined, title: '' },
  },

  voiceOrdered: {
    artifacts: { only: ['audio', 'outfit'] },
    jobs: { only: [] },
    reset: { title: '', coverBrief: undefined },
  },
  avatarOrdered: {
    artifacts: { without: finished },
    jobs: { without: ['effects', 'cover'] },
    reset: { ...fitting, title: '', coverBrief: undefined },
  },
  /** A whole video of the copy: everything is made anew, with the settings that there are. */
  quickVideoOrdered: {
    artifacts: { only: [] },
    jobs: { only: [] },
    reset: { ...timeline, ...fitting, ...words, effectsError: undefined, title: '' },
    dropsCoverPerson: true,
  },
  effectsOrdered: { reset: { effectsError: undefined } },

  designedVoiceFinished: {
    artifacts: { only: ['outfit'] },
    jobs: { only: ['outfit'] },
    reset: { ...timeline, title: '' },
  },
  effectsFinished: {
    artifacts: { without: ['cover'] },
    jobs: { without: ['effects', 'cover'] },
    reset: { ...fitting, effectsError: undefined, title: '' },
  },
  /** A heartfelt video is judged by its own draft: only what is published with it follows from here. */
  heartfeltCopyReplaced: { jobs: { without: ['cover'] }, reset: { ...words, title: '' } },
  heartfeltClipReplaced: {
    artifacts: { without: ['cover'] },
    jobs: { without: ['effects', 'cover'] },
    reset: { ...fitting, effectsError: undefined },
    dropsCoverPerson: true,
  },
  /** Only the music of the finished video was replaced. */
  remixFinished: { jobs: { without: ['effects'] }, reset: { ...fitting, effectsError: undefined } },
} as const satisfies Record<string, Consequence>

function keep<Values extends object>(values: Values, kept: Kept<string> | undefined): Values {
  if (!kept) return values
  const stays = (kind: string) => ('only' in kept ? kept.only.includes(kind) : !kept.without.includes(kind))
  return Object.fromEntries(Object.entries(values).filter(([kind]) => stays(kind))) as Values
}

/** Applies the consequences of a change. */
export function invalidate(state: WorkflowState, change: keyof typeof consequences): WorkflowState {
  const { artifacts, jobs, reset, dropsCoverPerson }: Consequence = consequences[change]
  const worded = reset && 'coverContent' in reset ? withoutHighlights(state) : state
  return {
    ...(dropsCoverPerson ? withoutCoverPerson(worded) : worded),
    ...reset,
    artifacts: keep(state.artifacts, artifacts),
    pendingJobs: keep(state.pendingJobs, jobs),
    ...(state.orderErrors && { orderErrors: keep(state.orderErrors, jobs) }),
  }
}
