import { isRecord, isWhole } from '../checks.ts'
import type { LegacyCoverTemplate, PackagingTemplate, StaticCoverTemplate } from './templates.ts'

/** What a new video gets without asking, in the order in which the screens show it. */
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
  /** Empty: captions, grade and style are set one by one. */
  packaging: string
  cover: string
  /** Null: no grading. */
  grade: number | null
  captions: boolean
  /** A built-in style, `custom-` and the id of one of the user's own, or empty. */
  style: string
  pip: boolean
  /** `volume` in percent, 10 to 100. */
  music: { id: string; volume: number }
  sound: boolean
}

type Picked<Id> = { id: Id; name: string }
export type CoverOption = Picked<string> & {
  preview_url?: string
  static?: StaticCoverTemplate
  legacy_template?: LegacyCoverTemplate['id']
}

/** The account's settings with everything that can be chosen. */
export type DefaultSettings = {
  /** Sent back with every change; the cloud refuses an old one. */
  revision: number
  global_revision: number
  settings: SettingValues
  /** What applies where the user has chosen nothing. */
  global_settings: SettingValues
  overrides: unknown
  /** Why a setting can't be used at present. */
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

/** The cloud's answer to every call about the default settings, or a failure with the sentence for the user. */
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
  return answer as DefaultSettings
}
