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
