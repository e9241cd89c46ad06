import { type CaptionRecipe, captionRecipes, stylePackagingIds } from '#common/creation/effects.ts'
import { restorePortraitConfig } from '#common/creation/portrait.ts'
import { packagingInputsFingerprint } from '../templates/inputs.ts'
import { invalidate } from './invalidation.ts'
import { sourceVideoArtifact, type WorkflowState } from './state.ts'

/** Whether a style is applied. In automatic mode it is, until the account's defaults are applied. */
export const wantsStyle = ({ styleEnabled, effectsMode, automaticDefaultsApplied }: WorkflowState) =>
  styleEnabled || (effectsMode === 'auto' && !automaticDefaultsApplied)

/** Switches picture-in-picture off. Given up without a material, it leaves the style on that it has replaced. */
export const withoutPip = ({ pipReplacesStyle }: WorkflowState): Partial<WorkflowState> => ({
  pip: false,
  ...(pipReplacesStyle && { styleEnabled: true, pipReplacesStyle: undefined }),
})

/** Whether the finished video is ordered without the source's sound: by the project, or in automatic mode by the defaults. */
export const isSilent = ({ sourceMuted, effectsMode, defaultsMuted }: WorkflowState) =>
  sourceMuted || (effectsMode === 'auto' && defaultsMuted === true)

/** The caption recipe of an effects request; empty where captions are off or drawn by a style. */
export function captionRecipeFor(state: WorkflowState, remix = false): Partial<CaptionRecipe> {
  const { packagingTemplate, bigText, effectStyle, customStyleId } = state
  const drawn = wantsStyle(state) && (Boolean(customStyleId) || stylePackagingIds.get(effectStyle) === 'mg')
  const newest = captionRecipes.at(-1)
  return newest && !remix && !packagingTemplate && bigText && !drawn ? { ...newest } : {}
}

/** The known caption recipe in a request, if there is one. */
export const matchCaptionRecipe = (body: Record<string, unknown>) =>
  captionRecipes.find(
    recipe =>
      recipe.emphasis_recipe === body.emphasis_recipe &&
      recipe.emphasis_planning_policy === body.emphasis_planning_policy,
  )

/** The workflow without the effects that the film doesn't show: those that are off, and those that a template overrides. */
export function inEffect(state: WorkflowState): WorkflowState {
  const isPackaged = state.packagingTemplate !== ''
  const styleEnabled = !isPackaged && wantsStyle(state)
  const gradeEnabled = !isPackaged && state.gradeEnabled
  return {
    ...state,
    styleEnabled,
    ...(!styleEnabled && { effectStyle: '', customStyleId: undefined }),
    gradeEnabled,
    ...(!gradeEnabled && { colorGrade: '' }),
    ...(isPackaged && { bigText: false, pip: false }),
    ...(!state.bgm && { bgmId: '', bgmVolume: 0 }),
  }
}

/** All settings of the finished video as they stand, also those that it doesn't show. */
const settingsOf = (state: WorkflowState): string =>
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
    // Stored bindings have no effect while picture-in-picture is off.
    state.pip ? state.pipConfig : undefined,
    state.bgm,
    state.bgmId,
    state.bgmVolume,
    state.projectId ?? '',
    sourceVideoArtifact(state)?.id ?? '',
    isSilent(state),
    ...(state.packagingTemplate
      ? [packagingInputsFingerprint(state.packagingTemplate, state.packagingInputs), state.packagingContentSha256]
      : []),
    ...Object.values(captionRecipeFor(state)),
  ])

/** The fingerprint of all settings that affect the finished video. */
export const effectsFingerprint = (state: WorkflowState): string => settingsOf(inEffect(state))

const withoutMusic = (state: WorkflowState): WorkflowState => ({ ...state, bgm: false, bgmId: '', bgmVolume: 0 })

/** The settings for `videoStale`. Without a template, music is left out: it can be replaced in the finished video. */
const shownSettings = (state: WorkflowState) => settingsOf(state.packagingTemplate ? state : withoutMusic(state))

/** Marks a finished video as stale while the settings differ from those that it was made with. */
function judgeVideo(previous: WorkflowState, next: WorkflowState): WorkflowState {
  if (!next.artifacts.video) return next
  const videoSettings = previous.videoSettings ?? (previous.videoStale ? undefined : shownSettings(inEffect(previous)))
  // Earlier versions stored the settings as they stood.
  return [inEffect(next), next].some(state => shownSettings(state) === videoSettings)
    ? { ...next, videoStale: false, videoSettings: undefined }
    : { ...next, videoStale: true, videoSettings }
}

/**
 * The same after a change of what the video doesn't show. It counts only for one that an earlier version has marked: that
 * compared such settings, too.
 */
const judgeMarked = (previous: WorkflowState, next: WorkflowState) =>
  next.videoStale && next.videoSettings ? judgeVideo(previous, next) : next

/** Invalidates results after a change of effects settings, source or project. */
export function invalidateEffects(previous: WorkflowState, next: WorkflowState): WorkflowState {
  if (effectsFingerprint(previous) === effectsFingerprint(next)) return judgeMarked(previous, next)
  const isPackaged = Boolean(previous.packagingTemplate || next.packagingTemplate)
  const [before, after] = [previous, next].map(state => effectsFingerprint(withoutMusic(state)))
  if (!isPackaged && before === after) return invalidate(next, 'musicChanged')
  const source = sourceVideoArtifact(previous)
  const isOtherVideo = source?.id !== sourceVideoArtifact(next)?.id
  const sourceChanged =
    previous.projectId !== next.projectId || isOtherVideo || previous.sourceMuted !== next.sourceMuted
  if (!sourceChanged) return judgeVideo(previous, invalidate(next, 'effectsChanged'))
  const changed = invalidate(next, 'videoSourceChanged')
  return source && isOtherVideo ? invalidate(changed, 'videoSourceReplaced') : changed
}

/** Applies default settings: results, jobs and title stay, a finished video may become stale. */
export function applyDefaultsPatch(previous: WorkflowState, next: WorkflowState): WorkflowState {
  const { artifacts, pendingJobs, title, videoStale } = previous
  const merged = { ...next, artifacts, pendingJobs, title, videoStale }
  const judge = effectsFingerprint(previous) === effectsFingerprint(merged) ? judgeMarked : judgeVideo
  return judge(previous, merged)
}

/** The label of the button that generates the finished video. */
export const videoButtonLabel = ({ artifacts, videoStale }: Pick<WorkflowState, 'artifacts' | 'videoStale'>) =>
  artifacts.video && !videoStale ? '重新生成' : '生成成片'
