import { isRecord, isWhole } from '../checks.ts'
import { withoutNulls } from '../cloud/answers/shapes.ts'
import type { LegacyCoverTemplate, PackagingTemplate, StaticCoverTemplate } from './templates.ts'

/** The settings that new videos start with, in display order. */
export const DEFAULT_SETTING_LABELS = {
  packaging: '包装模板',
  cover: '封面模板',
  grade: '达芬奇调色',
  captions: '特效字幕',
  style: '风格包装',
  pip: '手动画中画',
  music: '背景音乐',
  sound: '视频原声',
} as const
export type DefaultSettingKey = keyof typeof DEFAULT_SETTING_LABELS
export const DEFAULT_SETTING_KEYS = Object.keys(DEFAULT_SETTING_LABELS) as readonly DefaultSettingKey[]

export type SettingValues = {
  /** If empty, captions, grade and style are set separately. */
  packaging: string
  cover: string
  /** Null: no grading. */
  grade: number | null
  captions: boolean
  /** The id of a built-in style, `custom-` and the id of a user's own style, or empty. */
  style: string
  pip: boolean
  /** `volume` is a percentage from 10 to 100. */
  music: { id: string; volume: number }
  sound: boolean
}

type Picked<Id> = { id: Id; name: string }
export type CoverOption = Picked<string> & {
  preview_url?: string
  static?: StaticCoverTemplate
  legacy_template?: LegacyCoverTemplate['id']
}

/** The account's default settings, and the available options. */
export type DefaultSettings = {
  /** Optimistic locking: changes must name the current revision. */
  revision: number
  global_revision: number
  settings: SettingValues
  /** The defaults for everything that the user hasn't set. */
  global_settings: SettingValues
  overrides: unknown
  /** The reasons why some settings are unavailable at present. */
  issues: Partial<Record<DefaultSettingKey, string>>
  options: {
    packaging: readonly PackagingTemplate[]
    covers: readonly CoverOption[]
    music: readonly Picked<string>[]
    custom_styles: readonly (Picked<string> & { preview_url?: string })[]
  }
}

const isText = (value: unknown) => typeof value === 'string'
const isFlag = (value: unknown) => typeof value === 'boolean'

const values: Record<keyof SettingValues, (value: unknown) => boolean> = {
  packaging: isText,
  cover: isText,
  grade: value => value === null || Number.isInteger(value),
  captions: isFlag,
  style: isText,
  pip: isFlag,
  music: value => isRecord(value) && isText(value.id) && isWhole(value.volume, 10, 100),
  sound: isFlag,
}

const isComplete = (settings: unknown) =>
  isRecord(settings) && Object.entries(values).every(([key, fits]) => fits(settings[key]))

/** Validates the cloud's answer; throws with a message for the user. */
export function parseDefaultSettings(answer: unknown): DefaultSettings {
  const { revision, global_revision, settings, global_settings, overrides, issues, options } = isRecord(answer)
    ? answer
    : {}
  const isAnswer =
    isWhole(revision) &&
    Number.isInteger(global_revision) &&
    [settings, global_settings, overrides, issues].every(Boolean) &&
    isRecord(options) &&
    [options.packaging, options.covers, options.music, options.custom_styles].every(Array.isArray)
  if (!isAnswer) throw new Error('默认设置响应无效，请重新查询')
  if (!isComplete(settings) || !isComplete(global_settings)) throw new Error('默认设置不完整，请重新查询')
  // Null stays in the settings, where it means "no grade".
  const whole = answer as DefaultSettings
  return { ...whole, options: withoutNulls(whole.options) }
}
