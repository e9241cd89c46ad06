import {
  DEFAULT_SETTING_LABELS,
  type DefaultSettingKey,
  type DefaultSettings,
} from '#common/creation/default-settings.ts'
import {
  applyCoverDefaults,
  applyEffectDefaults,
  chosenSetting,
  defaultSettingSummary,
  isTemplateHandledSetting,
  optionsWithPictures,
  type SettingChoice,
  type SettingPictures,
} from '../model/default-settings.ts'
import { hasOwnCover } from '../model/requests/bodies.ts'
import { isSilent } from '../model/workflow/effects.ts'
import type { WorkflowState } from '../model/workflow/state.ts'

/** The values of settings that a packaging template overrides. */
const underTemplate = new Map<DefaultSettingKey, SettingChoice['value']>([
  ['grade', null],
  ['style', ''],
])

/** The content of a setting's card. */
export function settingCard(data: DefaultSettings, key: DefaultSettingKey, pictures: SettingPictures) {
  const isHandled = isTemplateHandledSetting(data.settings, key)
  const handled = isHandled ? underTemplate.get(key) : undefined
  const value = handled === undefined ? chosenSetting(data, key) : handled
  const choice = optionsWithPictures(data, key, pictures).find(option => option.value === value)
  const isNumbered = key === 'grade' && value !== null
  return {
    label: DEFAULT_SETTING_LABELS[key],
    text: isNumbered && choice ? choice.name : defaultSettingSummary(data, key),
    poster: choice?.poster,
    issue: data.issues[key],
  }
}

/**
 * The defaults with the sound that the video is ordered with: its project may have switched it off, and it follows the
 * defaults of the time when they were applied.
 */
export function withOrderedSound(data: DefaultSettings, state: WorkflowState): DefaultSettings {
  if (!state.automaticDefaultsApplied && !state.sourceMuted) return data
  const sound = !isSilent(state)
  return { ...data, settings: { ...data.settings, sound, packaging: sound ? state.packagingTemplate : '' } }
}

/** A setting that is being changed. */
export type Adjustment = { key: DefaultSettingKey; value: SettingChoice['value']; volume: number }

export const beginAdjustment = (data: DefaultSettings, key: DefaultSettingKey): Adjustment => ({
  key,
  value: chosenSetting(data, key),
  volume: data.settings.music.volume,
})

/** The value to save as the new default. */
export const adjustedValue = ({ key, value, volume }: Adjustment) => (key === 'music' ? { id: value, volume } : value)

/** The defaults for a video in automatic mode; null once they were applied or the effects are ordered. */
export function automaticSettings(state: WorkflowState, data: DefaultSettings): Partial<WorkflowState> | null {
  const { effectsMode, automaticDefaultsApplied, pendingJobs } = state
  if (effectsMode !== 'auto' || automaticDefaultsApplied || pendingJobs.effects) return null
  try {
    return { ...applyEffectDefaults(data), ...(!hasOwnCover(state) && applyCoverDefaults(data)) }
  } catch {
    // A default is invalid at the moment; its card shows the error.
    return null
  }
}

/**
 * The video as it will be ordered in automatic mode: with the defaults that are shown now, which may have changed since it
 * took them over. It keeps its sound, unless a template needs that.
 */
export function orderedState(state: WorkflowState, data: DefaultSettings | undefined): WorkflowState {
  const { effectsMode, automaticDefaultsApplied, defaultsMuted } = state
  if (!data || effectsMode !== 'auto' || !automaticDefaultsApplied) return state
  try {
    const settings = applyEffectDefaults(data)
    return { ...state, ...settings, defaultsMuted: !settings.packagingTemplate && defaultsMuted }
  } catch {
    // Nothing can be ordered while a default is invalid.
    return state
  }
}
