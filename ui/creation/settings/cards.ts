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
import type { WorkflowState } from '../model/workflow/state.ts'

/** What a packaging template makes of the settings that it decides, whatever is stored. */
const underTemplate = new Map<DefaultSettingKey, SettingChoice['value']>([
  ['grade', null],
  ['style', ''],
])

/** One setting as it applies at present. */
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

/** A setting that is being changed. */
export type Adjustment = { key: DefaultSettingKey; value: SettingChoice['value']; volume: number }

export const beginAdjustment = (data: DefaultSettings, key: DefaultSettingKey): Adjustment => ({
  key,
  value: chosenSetting(data, key),
  volume: data.settings.music.volume,
})

/** What is sent as the new default. */
export const adjustedValue = ({ key, value, volume }: Adjustment) => (key === 'music' ? { id: value, volume } : value)

/** What the settings make of a video that is still to be finished automatically; nothing once they have. */
export function automaticSettings(state: WorkflowState, data: DefaultSettings): Partial<WorkflowState> | null {
  const { effectsMode, automaticDefaultsApplied, coverDefaultsApplied, artifacts, pendingJobs } = state
  if (effectsMode !== 'auto' || automaticDefaultsApplied || pendingJobs.effects) return null
  const keepsCover = coverDefaultsApplied || artifacts.cover || pendingJobs.cover
  try {
    return { ...applyEffectDefaults(data), ...(!keepsCover && applyCoverDefaults(data)) }
  } catch {
    // A setting can't be used at present. Its card says so.
    return null
  }
}
