import { type CaptionRecipe, captionRecipes, stylePackagingIds } from '#common/creation/effects.ts'
import { restorePortraitConfig } from '#common/creation/portrait.ts'
import { packagingInputsFingerprint } from '../templates/inputs.ts'
import { invalidate } from './invalidation.ts'
import { sourceVideoArtifact, type WorkflowState } from './state.ts'

/** Whether the video gets a style; automatic effects have one until the account's defaults say otherwise. */
export const wantsStyle = ({ styleEnabled, effectsMode, automaticDefaultsApplied }: WorkflowState) =>
  styleEnabled || (effectsMode === 'auto' && !automaticDefaultsApplied)

/** The caption recipe of an effects request; empty where captions are off or drawn by a style. */
export function captionRecipeFor(state: WorkflowState, remix = false): Partial<CaptionRecipe> {
  const { packagingTemplate, bigText, effectStyle, customStyleId } = state
  const code = stylePackagingIds.get(effectStyle)
  const drawn = wantsStyle(state) && (code === 'mg' || (!code && Boolean(customStyleId)))
  const newest = captionRecipes.at(-1)
  return newest && !remix && !packagingTemplate && bigText && !drawn ? { ...newest } : {}
}

/** The known recipe that a request carries. */
export const matchCaptionRecipe = (body: Record<string, unknown>) =>
  captionRecipes.find(
    recipe =>
      recipe.emphasis_recipe === body.emphasis_recipe &&
      recipe.emphasis_planning_policy === body.emphasis_planning_policy,
  )

/** Changes with every setting that shapes the finished video. */
export const effectsFingerprint = (state: WorkflowState): string =>
  JSON.stringify([
    restorePortraitConfig(state.portraitConfig),
    state.portraitEnabled,
    state.effectsMode,
    state.styleEnabled,
    state.effectStyle,
    state.customStyleId,
    state.gradeEnabled,
    state.colorGrade,
    state.bigText,
    state.pip,
    // Bindings that are kept while picture-in-picture is off show in no video.
    state.pip ? state.pipConfig : undefined,
    state.bgm,
    state.bgmId,
    state.bgmVolume,
    state.projectId ?? '',
    sourceVideoArtifact(state)?.id ?? '',
    state.sourceMuted,
    ...(state.packagingTemplate
      ? [packagingInputsFingerprint(state.packagingTemplate, state.packagingInputs), state.packagingContentSha256]
      : []),
    ...Object.values(captionRecipeFor(state)),
  ])

const withoutMusic = (state: WorkflowState) => effectsFingerprint({ ...state, bgm: false, bgmId: '', bgmVolume: 0 })

/** What a finished video shows of the settings: music alone can be replaced in it, but not under a template. */
const shownSettings = (state: WorkflowState) =>
  state.packagingTemplate ? effectsFingerprint(state) : withoutMusic(state)

/** A finished video is stale while it doesn't show what is set. */
function judgeVideo(previous: WorkflowState, next: WorkflowState): WorkflowState {
  const hasVideo = next.artifacts.video !== undefined
  const videoSettings = previous.videoStale ? previous.videoSettings : shownSettings(previous)
  if (hasVideo && videoSettings === shownSettings(next)) return { ...next, videoStale: false, videoSettings: undefined }
  return { ...next, videoStale: next.videoStale || hasVideo, videoSettings }
}

/** What a change of the effects settings, of the source or of the project costs. */
export function invalidateEffects(previous: WorkflowState, next: WorkflowState): WorkflowState {
  if (effectsFingerprint(previous) === effectsFingerprint(next)) return next
  const isPackaged = Boolean(previous.packagingTemplate || next.packagingTemplate)
  if (!isPackaged && withoutMusic(previous) === withoutMusic(next)) return invalidate(next, 'musicChanged')
  const sourceChanged =
    previous.projectId !== next.projectId ||
    sourceVideoArtifact(previous)?.id !== sourceVideoArtifact(next)?.id ||
    previous.sourceMuted !== next.sourceMuted
  return sourceChanged
    ? invalidate(next, 'videoSourceChanged')
    : judgeVideo(previous, invalidate(next, 'effectsChanged'))
}

/** Takes over default settings: results, jobs and title stay, only a finished video may no longer fit. */
export function applyDefaultsPatch(previous: WorkflowState, next: WorkflowState): WorkflowState {
  const { artifacts, pendingJobs, title, videoStale } = previous
  const merged = { ...next, artifacts, pendingJobs, title, videoStale }
  return effectsFingerprint(previous) === effectsFingerprint(merged) ? merged : judgeVideo(previous, merged)
}

/** What the button that makes the finished video says. */
export const videoButtonLabel = ({ artifacts, videoStale }: Pick<WorkflowState, 'artifacts' | 'videoStale'>) =>
  artifacts.video && !videoStale ? '重新生成' : '生成成片'
