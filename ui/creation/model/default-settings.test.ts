/*
 * Checks how an account's default settings are parsed, summarised, offered as choices and turned
 * into workflow state. Each test starts from `answer()`, which builds one complete response, so a
 * case spells out just the setting it is about. The last test spreads the results of both `apply`
 * functions over a full workflow and commits them, which shows what the defaults replace and what
 * they leave alone.
 */
import { expect, test } from 'vitest'
import { validateRequest } from '#common/cloud/allow-list/index.ts'
import {
  DEFAULT_SETTING_KEYS,
  type DefaultSettings,
  parseDefaultSettings,
  type SettingValues,
} from '#common/creation/default-settings.ts'
import type { PackagingTemplate } from '#common/creation/templates.ts'
import {
  applyCoverDefaults,
  applyEffectDefaults,
  defaultSettingChoices,
  defaultSettingSummary,
} from './default-settings.ts'
import { commitWorkflow } from './workflow/changes.ts'
import { fullState } from './workflow/fixture.ts'

/**
 * `custom-gone` matches no entry in the empty `custom_styles` of `answer`, so these values also
 * cover a style that was deleted.
 */
const values: SettingValues = {
  packaging: '',
  cover: 'style-10',
  grade: 21,
  captions: true,
  style: 'custom-gone',
  pip: false,
  sound: false,
  music: { id: '', volume: 40 },
}
const template: PackagingTemplate = {
  id: 'morvia-news-1',
  version: 2,
  name: '新闻',
  available: true,
  supported_aspects: ['9:16'],
  summary: '快讯',
  requires_speech: true,
  client_supported: true,
  input_schema: { schema_version: 1, fields: [] },
}
/**
 * `settings` is merged over `values`, but `more` replaces whole top-level fields. A caller that
 * changes one option has to spread the remaining options itself, as the cover test does.
 */
const answer = (settings: Partial<SettingValues> = {}, more: Partial<DefaultSettings> = {}): DefaultSettings => ({
  revision: 3,
  global_revision: 1,
  settings: { ...values, ...settings },
  global_settings: values,
  overrides: {},
  issues: {},
  options: {
    packaging: [template],
    music: [],
    custom_styles: [],
    covers: [{ id: 'style-10', name: '风格 10', legacy_template: 10 }],
  },
  ...more,
})

test('an answer with a hole is refused before a video is made from it', () => {
  expect(parseDefaultSettings(answer())).toEqual(answer())
  const { custom_styles: _, ...options } = answer().options
  for (const bad of [null, { ...answer(), revision: -1 }, { ...answer(), options }])
    expect(() => parseDefaultSettings(bad)).toThrow('默认设置响应无效，请重新查询')
  // The shape is intact here, and the volume of 5 alone leads to the other message.
  expect(() => parseDefaultSettings(answer({ music: { id: '', volume: 5 } }))).toThrow('默认设置不完整，请重新查询')
})

// `applyCoverDefaults` compares `legacy_template` with undefined alone, so a null that got through
// parsing would end up in `coverStyle`. A null grade is a real value, meaning no grading, and has
// to survive.
test('a cover without a number may say so by null, which is never taken for a number', () => {
  const covers = [{ id: 'style-10', name: '风格 10', legacy_template: null as never }]
  const data = parseDefaultSettings(answer({ grade: null }, { options: { ...answer().options, covers } }))
  expect(applyCoverDefaults(data)).not.toHaveProperty('coverStyle')
  expect(data.settings.grade).toBeNull()
})

const summaries = (data: DefaultSettings) => DEFAULT_SETTING_KEYS.map(key => defaultSettingSummary(data, key))

test('the summary tells what applies: a template decides the rest', () => {
  expect(summaries(answer())).toEqual([
    ...['独立效果组合', '风格 10', '调色模板 21', '开启', '所选风格已不可用', '关闭', '关闭 · 预设音量 40%', '关闭'],
  ])
  // The stored values are the same as above. Just the packaging differs, yet grade, captions,
  // style, pip and sound read differently, while cover and music keep their own lines.
  expect(summaries(answer({ packaging: template.id }))).toEqual([
    ...['新闻', '风格 10', '不使用调色 · 保留原图', '模板内置 · 新闻', '不叠加额外风格', '关闭'],
    ...['关闭 · 预设音量 40%', '保留 · 模板需要原声'],
  ])
})

test('every choice can be sent as the new default', () => {
  for (const key of DEFAULT_SETTING_KEYS)
    for (const { value } of defaultSettingChoices(answer(), key)) {
      // A music choice carries the track id alone, but the request takes it together with a
      // volume.
      const sent = key === 'music' ? { id: value, volume: 40 } : value
      const body = { expected_revision: 3, category: key, value: sent }
      validateRequest({ method: 'PUT', path: '/v1/me/default-settings', body })
    }
  expect(defaultSettingChoices(answer(), 'packaging')).toMatchObject([
    { value: '' },
    { disabled: false, name: '新闻 · V2' },
  ])
})

test('defaults leave what was made and only mark it; a setting that the cloud complains of stops them', () => {
  // Both picture-in-picture fields start out set, so that their reset by the defaults is visible
  // after the commit.
  const before = fullState({ pip: true, styleReplacesPip: true })
  const after = commitWorkflow(
    before,
    { ...before, ...applyEffectDefaults(answer()), ...applyCoverDefaults(answer()) },
    true,
  )
  expect(after).toMatchObject({
    artifacts: before.artifacts,
    pendingJobs: before.pendingJobs,
    title: before.title,
    videoStale: true,
    pip: false,
    styleReplacesPip: undefined,
    pipConfig: before.pipConfig,
    colorGrade: '达芬奇模版21',
    effectStyle: '',
    customStyleId: 'gone',
    bgm: false,
    bgmVolume: 40,
    defaultsMuted: true,
    coverRecipe: '',
    coverStyle: 10,
    coverAutomatic: true,
  })
  // The stored sound is off, but a template overrules that.
  expect(applyEffectDefaults(answer({ packaging: template.id })).defaultsMuted).toBe(false)
  const issues = { grade: '调色不可用', style: '风格不可用', cover: '封面不可用' }
  expect(() => applyEffectDefaults(answer({}, { issues }))).toThrow('调色不可用；风格不可用')
  // A cover problem must not block the effects, since the two groups are applied separately.
  expect(() => applyEffectDefaults(answer({}, { issues: { cover: issues.cover } }))).not.toThrow()
  expect(() => applyCoverDefaults(answer({}, { issues }))).toThrow('封面不可用')
  expect(() => applyCoverDefaults(answer({ cover: 'gone' }))).toThrow('请选择可用的默认封面模板')
})
