/*
 * Defines the controls of portrait beautification with their limits and presets, and repairs
 * stored settings against them. `groups` is the single source of what is allowed: its controls are
 * flattened into one list, by which `restorePortraitConfig` filters a stored value before it fills
 * the gaps from `defaults`. The validity check and the draft update both build on that repair, so
 * they see a complete set of known keys.
 */
import { isNumberWithin, isRecord } from '../checks.ts'

/** The user's settings, by control. */
export type PortraitConfig = typeof defaults

type PortraitControl = {
  key: keyof PortraitConfig
  label: string
  /** The selectable values with their labels. Without options the control is a number. */
  options?: readonly (readonly [value: string, label: string])[]
  /** Default: 0. */
  min?: number
  /** Default: 100. */
  max?: number
}

export type PortraitGroup = { id: string; label: string; controls: readonly PortraitControl[] }

/** Ready-made settings, which override the defaults. */
type PortraitPresets = Readonly<Record<'natural' | 'clear' | 'texture', Readonly<Partial<PortraitConfig>>>>

/**
 * The neutral state, which differs from what `defaultPortraitConfig` returns. A key without a
 * control in `groups` would lose its stored value on every repair, because only values with a
 * control are kept.
 */
const defaults = {
  preset: 'none',
  makeupTone: 'rose',
  lipstick: 0,
  blush: 0,
  eyeshadow: 0,
  brows: 0,
  eyeliner: 0,
  texture: 'none',
  textureAmount: 0,
  skinTone: 'original',
  whiten: 0,
  temperature: 0,
  clarity: 0,
  smoothMode: 'texture',
  smooth: 0,
  bodySmooth: 0,
  bags: 0,
  oil: 0,
  head: 0,
  teeth: 0,
}

/**
 * Narrowing a range or removing an option resets stored values outside it to neutral at the next
 * repair. Only `temperature` and `head` go below 0.
 */
const groups: readonly PortraitGroup[] = [
  {
    id: 'preset',
    label: '一键美颜',
    controls: [
      {
        key: 'preset',
        label: '风格',
        options: [
          ['none', '自定义'],
          ['natural', '自然'],
          ['clear', '清透'],
          ['texture', '质感'],
        ],
      },
    ],
  },
  {
    id: 'makeup',
    label: '美妆',
    controls: [
      {
        key: 'makeupTone',
        label: '色系',
        options: [
          ['rose', '玫瑰'],
          ['coral', '珊瑚'],
          ['brown', '暖棕'],
        ],
      },
      { key: 'lipstick', label: '口红' },
      { key: 'blush', label: '腮红' },
      { key: 'eyeshadow', label: '眼影' },
      { key: 'brows', label: '眉毛' },
      { key: 'eyeliner', label: '眼线' },
    ],
  },
  {
    id: 'texture',
    label: '皮肤质感',
    controls: [
      {
        key: 'texture',
        label: '肤质',
        options: [
          ['none', '无'],
          ['original', '原肤质'],
          ['cream', '奶油肌'],
          ['dewy', '水光肌'],
          ['matte', '雾面肌'],
        ],
      },
      { key: 'textureAmount', label: '强度' },
    ],
  },
  {
    id: 'white',
    label: '美白',
    controls: [
      {
        key: 'skinTone',
        label: '肤色',
        options: [
          ['original', '原肤色'],
          ['cool', '冷调白'],
          ['pink', '粉瓷白'],
          ['warm', '暖调白'],
          ['tan', '小麦色'],
        ],
      },
      { key: 'whiten', label: '程度' },
      { key: 'temperature', label: '冷暖', min: -50, max: 50 },
    ],
  },
  { id: 'clarity', label: '清晰度', controls: [{ key: 'clarity', label: '程度' }] },
  {
    id: 'smooth',
    label: '磨皮',
    controls: [
      {
        key: 'smoothMode',
        label: '方式',
        options: [
          ['normal', '普通'],
          ['texture', '保纹理'],
        ],
      },
      { key: 'smooth', label: '脸部' },
      { key: 'bodySmooth', label: '身体皮肤' },
    ],
  },
  { id: 'bags', label: '去眼袋', controls: [{ key: 'bags', label: '程度' }] },
  { id: 'oil', label: '去油光', controls: [{ key: 'oil', label: '脸部' }] },
  { id: 'head', label: '小头', controls: [{ key: 'head', label: '程度', min: -100, max: 100 }] },
  { id: 'teeth', label: '美牙', controls: [{ key: 'teeth', label: '白牙' }] },
]

/**
 * Controls that a preset doesn't name are neutral. After a change here, untouched drafts with the
 * former numbers are updated only if `earlierPresets` contains those numbers.
 */
const presets: PortraitPresets = {
  natural: { smooth: 34, whiten: 25, clarity: 10, oil: 22, teeth: 16, skinTone: 'warm' },
  clear: { smooth: 42, whiten: 35, clarity: 18, oil: 26, teeth: 28, skinTone: 'cool', lipstick: 16, blush: 12 },
  texture: { smooth: 18, texture: 'original', textureAmount: 40, clarity: 25, oil: 16, teeth: 12 },
}

/** The presets of earlier versions. Stored drafts may still contain these values. */
const earlierPresets: PortraitPresets = {
  natural: { smooth: 22, whiten: 12, clarity: 8, oil: 15, teeth: 16, skinTone: 'warm' },
  clear: { smooth: 30, whiten: 24, clarity: 16, oil: 22, teeth: 28, skinTone: 'cool', lipstick: 12, blush: 10 },
  texture: { smooth: 12, texture: 'original', textureAmount: 35, clarity: 24, oil: 12, teeth: 12 },
}

/** The catalogue of portrait beautification: controls, limits and presets. */
export const portraitBeautySchema = {
  version: 'local-v2',
  groups,
  defaults: defaults as Readonly<PortraitConfig>,
  presets,
  earlierPresets,
} as const

const controls = groups.flatMap(group => group.controls)

/** The feature is withdrawn. Settings and orders from before remain readable. */
const portraitBeautyAvailable = false

/** Whether a request may contain portrait settings. */
export const portraitBeautyEnabled = (wanted: unknown) => portraitBeautyAvailable && wanted === true

type PresetName = keyof typeof presets
/**
 * Own keys only, so 'none' and inherited names such as 'toString' are no presets.
 */
const isPresetName = (name: unknown): name is PresetName => typeof name === 'string' && Object.hasOwn(presets, name)

/**
 * `preset` comes last so that the name always matches the values that were applied.
 */
const withPreset = (name: PresetName, values: Readonly<Partial<PortraitConfig>>): PortraitConfig => ({
  ...defaults,
  ...values,
  preset: name,
})

/**
 * Returns a new object on each call, so a caller's changes don't reach the shared constants.
 */
export const defaultPortraitConfig = () => withPreset('natural', presets.natural)

/**
 * A control with options needs an exact match and ignores the limits. Otherwise the value must be
 * a number in range: 50 fits `temperature`, 51 doesn't.
 */
const allows = ({ options, min = 0, max = 100 }: PortraitControl, value: unknown) =>
  options ? options.some(([option]) => option === value) : isNumberWithin(value, min, max)

/** Repairs settings: invalid or missing values get their defaults. */
export function restorePortraitConfig(value: unknown): PortraitConfig {
  // Without a record there is nothing to repair, so the result is the natural preset. An empty
  // record instead gives the neutral settings, with `preset` 'none'.
  if (!isRecord(value)) return defaultPortraitConfig()
  // Going through the controls, not the stored keys, drops unknown keys.
  const fitting = controls.filter(control => Object.hasOwn(value, control.key) && allows(control, value[control.key]))
  return { ...defaults, ...Object.fromEntries(fitting.map(({ key }) => [key, value[key]])) }
}

/** Whether the settings are complete and valid. */
export function isNormalizedPortraitConfig(value: unknown): value is PortraitConfig {
  if (!isRecord(value)) return false
  const restored = Object.entries(restorePortraitConfig(value))
  // Both tests are needed: the count finds extra keys, and the comparison finds missing or
  // repaired values. A record with `preset` replaced by an unknown key has the right count but
  // fails the comparison.
  return Object.keys(value).length === restored.length && restored.every(([key, setting]) => value[key] === setting)
}

/**
 * Repairs a draft's settings, and updates presets that the user hasn't changed. While effects are in progress, their
 * settings stay as ordered.
 */
export function restoreDraftPortraitConfig(value: unknown, pendingEffects = false): PortraitConfig {
  const config = restorePortraitConfig(value)
  const { preset } = config
  // 'none' means custom settings, which have no newer numbers to move to.
  if (pendingEffects || !isPresetName(preset)) return config
  const earlier = Object.entries(withPreset(preset, earlierPresets[preset]))
  // All settings must match, including the neutral ones. A draft with the earlier natural values
  // moves from `smooth` 22 to 34, but with `smooth` 23 or `blush` 1 it stays as it is.
  const untouched = earlier.every(([key, setting]) => config[key as keyof PortraitConfig] === setting)
  return untouched ? withPreset(preset, presets[preset]) : config
}
