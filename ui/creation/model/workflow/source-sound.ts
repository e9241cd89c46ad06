import { applyDefaultsPatch, invalidateEffects, isSilent } from './effects.ts'
import { invalidate } from './invalidation.ts'
import { packagingOf, soundKey } from './other-videos.ts'
import { sourceVideoArtifact, type WorkflowState } from './state.ts'

/**
 * Moves the defaults' wish out of `sourceMuted`, where older drafts have it, and puts the project's own switch there. The
 * finished video may become stale.
 */
export const separateSounds = (state: WorkflowState, sourceMuted: boolean): WorkflowState =>
  state.automaticDefaultsApplied && state.defaultsMuted === undefined
    ? applyDefaultsPatch(state, { ...state, sourceMuted, defaultsMuted: !sourceMuted && state.sourceMuted })
    : state

/** Whether a field was chosen for the effects; the others go with the results. */
const isOfEffects = ([name]: [string, unknown]) =>
  !['title', 'effectsError', 'artifacts', 'pendingJobs', 'orderErrors'].includes(name) && !/^(video|cover)/.test(name)

/**
 * Switches the source's own sound. What was made with the other setting is put away, and comes back with it; the
 * settings of the effects stay.
 */
export function switchSound(state: WorkflowState, sourceMuted: boolean): WorkflowState {
  if (state.sourceMuted === sourceMuted) return state
  const next = { ...state, sourceMuted }
  const keyOf = (muted: boolean) => soundKey(sourceVideoArtifact(state)?.id, muted)
  const { [keyOf(sourceMuted)]: found, ...others } = state.otherVideos ?? {}
  // Silent either way, by the defaults: it is the same film.
  if (!found && isSilent(state) === isSilent(next)) return next

  const { artifacts, pendingJobs, title } = state
  const hasResults = artifacts.video || artifacts.cover || pendingJobs.effects || pendingJobs.cover || title
  const emptied = invalidate(next, 'videoSourceChanged')
  const back: WorkflowState = {
    ...emptied,
    ...found,
    // What the clip shows, as the user has described it last.
    copy: state.copy,
    otherVideos: hasResults ? { ...others, [keyOf(state.sourceMuted)]: packagingOf(state) } : others,
    artifacts: { ...emptied.artifacts, ...found?.artifacts },
    pendingJobs: { ...emptied.pendingJobs, ...found?.pendingJobs },
    orderErrors: { ...emptied.orderErrors, ...found?.orderErrors },
  }
  // A film that is being made keeps the settings that it was ordered with: others would drop its job.
  if (back.pendingJobs.effects) return back
  const switched = invalidateEffects(back, {
    ...back,
    ...Object.fromEntries(Object.entries(packagingOf(next)).filter(isOfEffects)),
  })
  // Defaults that were changed meanwhile don't outdate a film that was made with the defaults, unless they change its sound.
  const isAutomatic = back.effectsMode === 'auto' && switched.effectsMode === 'auto'
  const isUsable = isAutomatic && !back.videoStale && isSilent(back) === isSilent(switched)
  return isUsable ? { ...switched, videoStale: false } : switched
}
