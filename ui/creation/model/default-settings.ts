/*
 * Turns an account's default settings into lines of text, selectable choices and workflow state.
 * Summaries and choices look the stored ids up in the `options` of the same response, so an id
 * that is no longer listed gets its own wording instead of a name. `optionsWithPictures` builds on
 * `defaultSettingChoices` and lays pictures over its result. The two `apply` functions return
 * partial states meant to be spread over an existing workflow, and they throw when the response
 * reports an issue with the settings they cover.
 */
import {
  type CoverOption,
  DEFAULT_SETTING_KEYS,
  type DefaultSettingKey,
  type DefaultSettings,
  type SettingValues,
} from '#common/creation/default-settings.ts'
import { BUILT_IN_EFFECT_STYLES, COLOR_GRADE_IDS, colorGradeLabel, gradeValue } from '#common/creation/effects.ts'
import { isUsablePackagingTemplate, templatePreviewSources } from './templates/catalog.ts'
import { coverTemplateDisplayName } from './templates/cover-names.ts'
import { initialCoverSelection } from './templates/cover-requests.ts'
import { effectivePackagingInputSchema, needsInput } from './templates/input-schema.ts'
import type { WorkflowState } from './workflow/state.ts'

/** A possible value of a default setting. */
export type SettingChoice = {
  /**
   * The type depends on the setting: null stands for no grade, an empty string for no template,
   * style or music, and captions, pip and sound use booleans. For music this is the track id
   * without the volume.
   */
  value: string | number | boolean | null
  name: string
  poster?: string
  video?: string
  description?: string
  disabled?: boolean
}

/** Settings that a packaging template overrides. */
const handled: readonly DefaultSettingKey[] = ['grade', 'captions', 'style', 'pip', 'sound']

/**
 * An empty `packaging` means that no template is chosen, and then no setting is overridden. The
 * stored values stay as they are in both cases; just their effect changes.
 */
export const isTemplateHandledSetting = ({ packaging }: SettingValues, key: DefaultSettingKey) =>
  packaging !== '' && handled.includes(key)

/**
 * Maps the stored value to the display name. The order of its entries is also the order in which
 * the built-in styles are offered.
 */
const styleNames = new Map<string, string>(Object.entries(BUILT_IN_EFFECT_STYLES))
/**
 * The prefix keeps custom ids apart from built-in values in one field: id `7` is stored as
 * `custom-7`. `applyEffectDefaults` cuts the same prefix off again, so both places have to change
 * together.
 */
const customStyleValue = (id: string) => `custom-${id}`

/** The name of a style by its value; undefined when the style was deleted. */
const styleNameOf = (value: string, { options }: DefaultSettings): string | undefined =>
  styleNames.get(value) ?? options.custom_styles.find(({ id }) => customStyleValue(id) === value)?.name

const coverName = ({ id, name }: CoverOption) => coverTemplateDisplayName(id, name)
const onOff = (on: boolean) => (on ? '开启' : '关闭')

/** The current value as a line of text. */
export function defaultSettingSummary(data: DefaultSettings, key: DefaultSettingKey): string {
  const { settings, options } = data
  const { packaging, cover, grade, style, music } = settings
  const template = options.packaging.find(({ id }) => id === packaging)?.name
  const isHandled = isTemplateHandledSetting(settings, key)
  switch (key) {
    case 'packaging':
      // A missing name has two meanings: a non-empty id that isn't listed is a template that can't
      // be used any more, while an empty id is the deliberate choice of separate effects.
      return template ?? (packaging ? '所选模板已不可用' : '独立效果组合')
    case 'cover': {
      const option = options.covers.find(({ id }) => id === cover)
      return option ? coverName(option) : '所选封面已不可用'
    }
    case 'grade':
      if (isHandled) return '不使用调色 · 保留原图'
      return grade === null ? '不使用调色' : `调色模板 ${grade}`
    case 'captions':
      // Falls back to the raw id when the template isn't in the list, so the line still says which
      // template supplies the captions.
      return isHandled ? `模板内置 · ${template ?? packaging}` : onOff(settings.captions)
    case 'style':
      if (isHandled) return '不叠加额外风格'
      // A deleted custom style still has a non-empty value but no name, which sets it apart from
      // having chosen no style.
      return styleNameOf(style, data) ?? (style ? '所选风格已不可用' : '不使用风格包装')
    case 'pip':
      return isHandled ? '关闭' : onOff(settings.pip)
    case 'music': {
      // The volume is kept without a track too, so it is shown as a preset: volume 40 gives `关闭 ·
      // 预设音量 40%`.
      if (!music.id) return `关闭 · 预设音量 ${music.volume}%`
      const track = options.music.find(({ id }) => id === music.id)?.name ?? '所选音乐已不可用'
      return `${track} · ${music.volume}%`
    }
    case 'sound':
      return isHandled ? '保留 · 模板需要原声' : onOff(settings.sound)
  }
}

/** All possible values of a setting. */
export function defaultSettingChoices({ options }: DefaultSettings, key: DefaultSettingKey): SettingChoice[] {
  switch (key) {
    case 'packaging':
      // A template with a field that needs input is disabled, because applying the defaults starts
      // with empty `packagingInputs` and nobody would have filled that field in.
      return [
        { value: '', name: '独立效果组合', description: '分别设置字幕、调色和风格包装' },
        ...options.packaging.map(template => ({
          value: template.id,
          name: `${template.name} · V${template.version}`,
          poster: template.preview?.poster_url,
          video: template.preview?.video_url,
          description: template.summary,
          disabled:
            !isUsablePackagingTemplate(template) ||
            effectivePackagingInputSchema(template)?.fields.some(needsInput) === true,
        })),
      ]
    case 'cover':
      return options.covers.map(option => ({ value: option.id, name: coverName(option), poster: option.preview_url }))
    case 'grade':
      return [
        { value: null, name: '不使用调色' },
        ...COLOR_GRADE_IDS.map(grade => ({ value: grade, name: `调色模板 ${grade}` })),
      ]
    case 'style':
      // Three kinds of values share this list: the empty string, the bare built-in values and the
      // prefixed custom ids. `styleNameOf` has to recognise the same forms.
      return [
        { value: '', name: '不使用风格包装' },
        ...Array.from(styleNames, ([value, name]) => ({ value, name })),
        ...options.custom_styles.map(({ id, name, preview_url }) => ({
          value: customStyleValue(id),
          name,
          poster: preview_url,
          description: '我的自定义风格',
        })),
      ]
    case 'music':
      return [{ value: '', name: '不使用背景音乐' }, ...options.music.map(({ id, name }) => ({ value: id, name }))]
    case 'pip':
      // Off is the single choice, in line with `applyEffectDefaults`, which sets `pip` to false
      // whatever is stored.
      return [
        {
          value: false,
          name: '关闭',
          description: '手动画中画需在自定义模式中，为当前原片绑定时间轴和素材。',
        },
      ]
    case 'captions':
    case 'sound':
      return [true, false].map(value => ({ value, name: onOff(value) }))
  }
}

/** The shipped example pictures of the choices. */
export type SettingPictures = {
  /** By the number of an older cover style. */
  styleCovers: ReadonlyMap<number, string>
  /** By the id of a cover template. */
  templateCovers: ReadonlyMap<string, string>
  /** By the number of a grade. */
  grades: ReadonlyMap<number, string>
  /**
   * Serves both the choice without a grade and grades that have no picture of their own.
   */
  ungraded?: string
  /** By the name of a built-in style. */
  styles: ReadonlyMap<string, { poster: string; video: string }>
}

/** The choices with their example pictures. */
export function optionsWithPictures(
  data: DefaultSettings,
  key: DefaultSettingKey,
  pictures: SettingPictures,
): SettingChoice[] {
  const { settings, options } = data
  // Gives undefined for an id that isn't among the options, so callers have to allow for a missing
  // preview.
  const previewOf = (id: string) => {
    const template = options.packaging.find(option => option.id === id)
    return template && templatePreviewSources(template)
  }
  // Returns just the fields to lay over a choice, or undefined to leave it alone. A field that is
  // present but undefined still overwrites the one from the choice.
  const dress = (choice: SettingChoice): Partial<SettingChoice> | undefined => {
    const { value, name, poster } = choice
    // Both caption choices get the poster of the chosen template; without a template there is
    // nothing to show.
    if (key === 'captions')
      return settings.packaging ? { poster: previewOf(settings.packaging)?.poster_url } : undefined
    // The empty value, which means no template, falls through to the last line and stays
    // undressed.
    if (key === 'packaging' && value) {
      const preview = previewOf(String(value))
      return preview && { poster: preview.poster_url, video: preview.video_url }
    }
    // A poster that came with the cover wins; the shipped pictures just fill the gap.
    if (key === 'cover' && !poster) {
      const style = options.covers.find(({ id }) => id === value)?.legacy_template
      // Covers with a number are looked up by it and the others by id. `style-10` with
      // `legacy_template` 10 therefore takes `styleCovers.get(10)`, not an entry under its id.
      const picture = style === undefined ? pictures.templateCovers.get(String(value)) : pictures.styleCovers.get(style)
      return { poster: picture }
    }
    if (key === 'grade')
      return typeof value === 'number'
        ? { name: colorGradeLabel(gradeValue(value)), poster: pictures.grades.get(value) ?? pictures.ungraded }
        : { poster: pictures.ungraded }
    // Pictures are keyed by name, but the check goes by value. A custom style that shares its name
    // with a built-in one thus keeps its own poster.
    return key === 'style' && styleNames.has(String(value)) ? pictures.styles.get(name) : undefined
  }
  // The dressing is spread last so that it can replace the name and poster; spreading undefined
  // changes nothing.
  return defaultSettingChoices(data, key).map(choice => ({ ...choice, ...dress(choice) }))
}

/** The current value, as it appears among the choices. */
export const chosenSetting = ({ settings }: DefaultSettings, key: DefaultSettingKey): SettingChoice['value'] =>
  key === 'music' ? settings.music.id : settings[key]

/** The cloud's error messages about the settings, except for these categories. */
export const issuesExcept = ({ issues }: DefaultSettings, ...except: readonly DefaultSettingKey[]): string[] =>
  DEFAULT_SETTING_KEYS.flatMap(key => (except.includes(key) ? [] : (issues[key] ?? [])))

/** The workflow's effects settings from the account's defaults. */
export function applyEffectDefaults(data: DefaultSettings): Partial<WorkflowState> {
  // Cover issues are left to `applyCoverDefaults`. Any other issue stops the whole group, so that
  // effects are never applied in part, and all messages are reported at once.
  const issues = issuesExcept(data, 'cover')
  if (issues.length > 0) throw new Error(issues.join('；'))
  const { settings, options } = data
  const { packaging, style, grade, music } = settings
  // Undefined when no template is chosen or its id isn't listed; the content hash is then
  // undefined as well.
  const template = options.packaging.find(({ id }) => id === packaging)
  // The stored grade, style and captions are passed on even when a template is set; just the sound
  // depends on it here. A deleted style such as `custom-gone` gives an enabled style with an empty
  // `effectStyle` and the `customStyleId` `gone`. The fields set to undefined are listed on
  // purpose: spread over a workflow, they clear its old values.
  return {
    effectsMode: 'auto',
    automaticDefaultsApplied: true,
    packagingTemplate: packaging,
    packagingInputSchema: effectivePackagingInputSchema(template),
    packagingContentSha256: template?.standard?.content_sha256,
    packagingInputs: {},
    portraitEnabled: false,
    bigText: settings.captions,
    styleEnabled: style !== '',
    effectStyle: styleNameOf(style, data) ?? '',
    customStyleId: style.startsWith('custom-') ? style.slice('custom-'.length) : undefined,
    gradeEnabled: grade !== null,
    colorGrade: grade === null ? '' : gradeValue(grade),
    // `pipConfig` stays: the user has bound the segments by hand and may switch back to "自定义".
    pip: false,
    styleReplacesPip: undefined,
    bgm: music.id !== '',
    bgmId: music.id,
    bgmVolume: music.volume,
    bgmTrack: options.music.find(({ id }) => id === music.id)?.name ?? '',
    // A packaging template needs the speech, so it always keeps the sound.
    defaultsMuted: !settings.sound && packaging === '',
  }
}

/** The workflow's cover settings from the account's defaults. */
export function applyCoverDefaults({ issues, settings, options }: DefaultSettings): Partial<WorkflowState> {
  if (issues.cover) throw new Error(issues.cover)
  const option = options.covers.find(({ id }) => id === settings.cover)
  // A cover that has left the list is an error rather than a reason to pick another one, so the
  // user has to choose.
  if (!option) throw new Error('请选择可用的默认封面模板')
  // Clears what belonged to an earlier cover, whichever kind of cover follows. The undefined
  // fields must be present to overwrite old values when the result is spread over a workflow.
  const fresh = {
    coverDefaultsApplied: true,
    coverAutomatic: true,
    coverImageAssets: {},
    coverDocument: undefined,
    coverPhotoJobId: undefined,
  }
  // Without static data the recipe is empty and the number picks the style. For a cover without a
  // number the `coverStyle` key is left out altogether, since an undefined one would wipe the
  // workflow's style when spread.
  if (!option.static)
    return {
      ...fresh,
      coverRecipe: '',
      coverInputSchema: undefined,
      coverContent: {},
      ...(option.legacy_template !== undefined && { coverStyle: option.legacy_template }),
    }
  // A static cover brings its recipe, schema, content and source from one selection, so the four
  // always match. `coverStyle` isn't touched here.
  const { recipe, schema, content, source } = initialCoverSelection(option.static)
  return { ...fresh, coverRecipe: recipe, coverInputSchema: schema, coverContent: content, coverSource: source }
}
