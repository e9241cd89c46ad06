import { isNumberWithin, isRecord } from '../checks.ts'
import { type PortraitConfig, type PortraitControl, portraitBeautySchema } from '../portrait/catalog.ts'

const { defaults, presets, earlierPresets } = portraitBeautySchema
const controls = portraitBeautySchema.groups.flatMap(group => group.controls)

/** Portrait beautification is withdrawn; what was set and ordered before stays readable. */
const portraitBeautyAvailable = false

/** Whether a request may carry portrait settings. */
export const portraitBeautyEnabled = (wanted: unknown) => portraitBeautyAvailable && wanted === true

type PresetName = keyof typeof presets
const isPresetName = (name: unknown): name is PresetName => typeof name === 'string' && Object.hasOwn(presets, name)

const withPreset = (name: PresetName, values: Readonly<Partial<PortraitConfig>>): PortraitConfig => ({
  ...defaults,
  ...values,
  preset: name,
})

export const defaultPortraitConfig = () => withPreset('natural', presets.natural)

const allows = ({ options, min = 0, max = 100 }: PortraitControl, value: unknown) =>
  options ? options.some(([option]) => option === value) : isNumberWithin(value, min, max)

/** Complete and valid settings made of anything: what doesn't fit takes its default. */
export function restorePortraitConfig(value: unknown): PortraitConfig {
  if (!isRecord(value)) return defaultPortraitConfig()
  const fitting = controls.filter(control => Object.hasOwn(value, control.key) && allows(control, value[control.key]))
  return { ...defaults, ...Object.fromEntries(fitting.map(({ key }) => [key, value[key]])) }
}

/** Whether these are complete and valid settings already. */
export function isNormalizedPortraitConfig(value: unknown): value is PortraitConfig {
  if (!isRecord(value)) return false
  const restored = Object.entries(restorePortraitConfig(value))
  return Object.keys(value).length === restored.length && restored.every(([key, setting]) => value[key] === setting)
}

/**
 * Settings of a draft. A preset that the user hasn't touched takes the values it has today,
 * unless effects are being made with the earlier ones.
 */
export function restoreDraftPortraitConfig(value: unknown, pendingEffects = false): PortraitConfig {
  const config = restorePortraitConfig(value)
  const { preset } = config
  if (pendingEffects || !isPresetName(preset)) return config
  const earlier = Object.entries(withPreset(preset, earlierPresets[preset]))
  const untouched = earlier.every(([key, setting]) => config[key as keyof PortraitConfig] === setting)
  return untouched ? withPreset(preset, presets[preset]) : config
}
