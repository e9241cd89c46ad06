/*
 * Turns the account's default settings into partial workflow states, one for the effects and one
 * for the cover. Both functions throw a sentence for the user when the settings have issues,
 * before they build anything. They return patches and change no state themselves, so the caller
 * has to merge them.
 */
import type { DefaultSettings } from '#common/creation/default-settings.ts'
import { gradeValue } from '#common/creation/effects.ts'
import { initialCoverSelection } from '../templates/cover-requests.ts'
import { effectivePackagingInputSchema } from '../templates/input-schema.ts'
import type { WorkflowState } from '../workflow/state.ts'
import { issuesExcept, styleNameOf } from './choices.ts'

/** The effects that the account's default settings give a video. */
export function applyEffectDefaults(data: DefaultSettings): Partial<WorkflowState> {
  // Issues of the cover are left to `applyCoverDefaults`, so a broken cover doesn't block the
  // effects.
  const issues = issuesExcept(data, 'cover')
  if (issues.length > 0) throw new Error(issues.join('；'))
  const { settings, options } = data
  const { packaging, style, grade, music } = settings
  // Nothing is found when no template is chosen, and the hash is then undefined.
  const template = options.packaging.find(({ id }) => id === packaging)
  // Old values are named even where they are only cleared, so that spreading the patch over a
  // state replaces them. A style 'custom-ab12' gives the `customStyleId` 'ab12'. The grade is
  // compared with null, so a grade of 0 still counts as chosen.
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
    // The bindings stay for "自定义": they were made by hand, segment by segment.
    pip: false,
    bgm: music.id !== '',
    bgmId: music.id,
    bgmVolume: music.volume,
    bgmTrack: options.music.find(({ id }) => id === music.id)?.name ?? '',
    // A template works on what is said, so it keeps the sound whatever the setting.
    sourceMuted: !settings.sound && packaging === '',
  }
}

/** The cover that they give it. */
export function applyCoverDefaults({ issues, settings, options }: DefaultSettings): Partial<WorkflowState> {
  if (issues.cover) throw new Error(issues.cover)
  const option = options.covers.find(({ id }) => id === settings.cover)
  if (!option) throw new Error('请选择可用的默认封面模板')
  // Both kinds of cover start from these values: assets, document and photo job of an earlier
  // cover must not show up in the new one.
  const fresh = {
    coverDefaultsApplied: true,
    coverAutomatic: true,
    coverImageAssets: {},
    coverDocument: undefined,
    coverPhotoJobId: undefined,
  }
  // An option without `static` data has no recipe, so recipe, schema and content are emptied.
  // `coverStyle` is left out of the patch when there is no `legacy_template`, which keeps the
  // style the state already has.
  if (!option.static)
    return {
      ...fresh,
      coverRecipe: '',
      coverInputSchema: undefined,
      coverContent: {},
      ...(option.legacy_template !== undefined && { coverStyle: option.legacy_template }),
    }
  const { recipe, schema, content, source } = initialCoverSelection(option.static)
  return { ...fresh, coverRecipe: recipe, coverInputSchema: schema, coverContent: content, coverSource: source }
}
