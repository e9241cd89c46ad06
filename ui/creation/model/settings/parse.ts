/*
 * Checks an answer of the cloud in two stages, first its outer shape and then each value of both
 * sets of settings, and hands the same object on under its type. The two stages fail with
 * different sentences. Entries of the option lists and the contents of `overrides` and `issues`
 * aren't looked into.
 */
import { isRecord, isWhole } from '#common/checks.ts'
import type { DefaultSettings, SettingValues } from '#common/creation/default-settings.ts'

const isText = (value: unknown) => typeof value === 'string'
const isFlag = (value: unknown) => typeof value === 'boolean'

/**
 * The record type demands a check for every setting, so a new setting without one doesn't compile.
 */
const values: Record<keyof SettingValues, (value: unknown) => boolean> = {
  packaging: isText,
  cover: isText,
  // Null is a valid value and means no grading. A missing grade is undefined and fails.
  grade: value => value === null || Number.isInteger(value),
  captions: isFlag,
  style: isText,
  pip: isFlag,
  music: value => isRecord(value) && isText(value.id) && isWhole(value.volume, 10, 100),
  sound: isFlag,
}

/**
 * Goes by the keys of `values`: a missing setting arrives as undefined, which fails each check,
 * while an additional key is ignored.
 */
const isComplete = (settings: unknown) =>
  isRecord(settings) && Object.entries(values).every(([key, fits]) => fits(settings[key]))

/** The cloud's answer to every call about the default settings, or a failure with the sentence for the user. */
export function parseDefaultSettings(answer: unknown): DefaultSettings {
  // An answer that isn't an object becomes an empty one, so it fails the check below with the
  // usual sentence and not with a TypeError.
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
