import { cloudNow } from '#common/cloud/time.ts'
import type { DefaultSettings } from '#common/creation/default-settings.ts'
import { hasExpired } from '#common/creation/media.ts'
import type { PackagingTemplate } from '#common/creation/templates.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { issuesExcept } from '#ui/creation/model/default-settings.ts'
import { isUsablePackagingTemplate } from '#ui/creation/model/templates/catalog.ts'
import { coverSettings } from '#ui/creation/model/workflow/cover-document.ts'
import { isSilent } from '#ui/creation/model/workflow/effects.ts'
import { packagingOf } from '#ui/creation/model/workflow/other-videos.ts'
import { type EffectsTab, sourceVideoArtifact, type WorkflowState } from '#ui/creation/model/workflow/state.ts'
import type { CustomStyles } from './style/styles.ts'

export const EFFECTS_TABS: readonly { id: EffectsTab; label: string }[] = [
  { id: 'portrait', label: '人像美化' },
  { id: 'packaging', label: '网感包装模板' },
  { id: 'style', label: '风格包装' },
  { id: 'grade', label: '达芬奇调色' },
  { id: 'text', label: '网感大字' },
  { id: 'pip', label: '手动画中画' },
  { id: 'bgm', label: '背景音乐' },
]

/** Whether a tab stays open under a packaging template, which sets everything but the music. */
export const isOpenUnderTemplate = (tab: EffectsTab) => tab === 'packaging' || tab === 'bgm'

export function activeTab({ effectsMode, effectsTab, packagingTemplate }: WorkflowState): EffectsTab {
  if (effectsMode === 'auto') return 'style'
  return effectsTab === 'portrait' || (packagingTemplate && !isOpenUnderTemplate(effectsTab)) ? 'packaging' : effectsTab
}

export type Surroundings = {
  /** The outcome of an earlier order is unknown: the button looks it up, whatever has changed since. */
  pendingOriginal: boolean
  templates: readonly PackagingTemplate[]
  customStyles: CustomStyles
  defaults: DefaultSettings | undefined
}

export const isSourceExpired = (state: WorkflowState, now = cloudNow()) =>
  hasExpired(sourceVideoArtifact(state)?.expiresAt, now)

export function isCustomStyleGone(state: WorkflowState, { pendingOriginal, customStyles }: Surroundings): boolean {
  const { effectsMode, packagingTemplate, styleEnabled, customStyleId } = state
  const applies = effectsMode === 'custom' && !packagingTemplate && styleEnabled && Boolean(customStyleId)
  const { status, items } = customStyles
  return applies && !pendingOriginal && status === 'ready' && !items.some(({ id }) => id === customStyleId)
}

/** Whether a video can be ordered with the present settings. */
export function canGenerate(state: WorkflowState, around: Surroundings, now = cloudNow()): boolean {
  const { packagingTemplate, effectsMode, automaticDefaultsApplied } = state
  const { templates, defaults, pendingOriginal } = around
  if (!sourceVideoArtifact(state) || isSourceExpired(state, now) || isCustomStyleGone(state, around)) return false
  const template = templates.find(({ id }) => id === packagingTemplate)
  if (packagingTemplate && (isSilent(state) || !isUsablePackagingTemplate(template))) return false
  if (effectsMode !== 'auto' || pendingOriginal) return true
  return automaticDefaultsApplied && defaults !== undefined && issuesExcept(defaults, 'cover').length === 0
}

const coverStep = (state: WorkflowState) => [
  state.title,
  state.artifacts.cover?.id,
  ...coverSettings.map(name => state[name]),
]

/**
 * Whether default settings that were asked for at `pressed` leave "封面设计" as it is now: a cover was ordered, also one that
 * has failed since, or anything there has changed.
 */
export const keepsCover = (pressed: WorkflowState, now: WorkflowState): boolean =>
  Boolean(pressed.pendingJobs.cover || now.pendingJobs.cover) || !deepEqual(coverStep(pressed), coverStep(now))

/** The defaults for "全自动", with what they replace since the last "自定义". */
export function layDefaults(state: WorkflowState, defaults: Partial<WorkflowState>): Partial<WorkflowState> {
  const former = state.effectsMode === 'auto' ? state.laidDefaults : undefined
  const laid = { ...Object.fromEntries(former?.defaults ?? []), ...defaults }
  return { ...defaults, laidDefaults: { before: former?.before ?? packagingOf(state), defaults: Object.entries(laid) } }
}

/**
 * What the defaults have replaced: the settings of a film that was finished by hand, and a cover that was chosen. Neither
 * comes back once the user has changed it in "全自动", or has made a new one there.
 */
export function replacedSettings(now: WorkflowState): Partial<WorkflowState> {
  const { before = {}, defaults = [] } = now.laidDefaults ?? {}
  const { video, cover } = before.artifacts ?? {}
  if (now.artifacts.video?.id !== video?.id) return {}
  const valueIn = (state: Partial<WorkflowState>, name: string) => state[name as keyof WorkflowState]
  const areLaid = (part: typeof defaults) => part.every(([name, value]) => deepEqual(valueIn(now, name), value))
  const ofCover = defaults.filter(([name]) => coverSettings.some(setting => setting === name))
  const ofFilm = defaults.filter(setting => !ofCover.includes(setting))
  const isByHand = before.effectsMode === 'custom' && video && !before.videoStale
  const isCoverChosen = (before.coverDefaultsApplied || cover) && now.artifacts.cover?.id === cover?.id
  const back = [...(isByHand && areLaid(ofFilm) ? ofFilm : []), ...(isCoverChosen && areLaid(ofCover) ? ofCover : [])]
  return Object.fromEntries(back.map(([name]) => [name, valueIn(before, name)]))
}

/** Whether the music of the finished video can be replaced: it must be current, and not mixed by a template. */
export const canChangeMusic = ({ artifacts: { video }, videoStale, packagingTemplate }: WorkflowState) =>
  video !== undefined && !videoStale && !packagingTemplate && !video.snapshot.packaging_template
