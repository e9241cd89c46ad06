/*
 * Tests how default settings are changed, how a video takes them over and what their cards show.
 * One set of values runs through all the tests, and `settingsOf` wraps it in an answer of a given
 * revision. The tests of changes run the real `createSettingsChange` against mocked cloud calls;
 * the others pass workflow states and settings straight to the functions for cards and orders.
 */
import { expect, test, vi } from 'vitest'
import type { DefaultSettings, SettingValues } from '#common/creation/default-settings.ts'
import { artifact, artifactId, fullState, idOf } from '../model/workflow/fixture.ts'
import type { WorkflowState } from '../model/workflow/state.ts'
import {
  adjustedValue,
  automaticSettings,
  beginAdjustment,
  orderedState,
  settingCard,
  withOrderedSound,
} from './cards.ts'
import { settingPictures } from './pictures.ts'
import { createSettingsChange } from './use-default-settings.ts'

/**
 * These values come back in the expectations below: 'style-10' as coverStyle 10, grade 21 as
 * 达芬奇模版21, and music m1 as bgmId.
 */
const values: SettingValues = {
  packaging: '',
  cover: 'style-10',
  grade: 21,
  captions: true,
  style: '',
  pip: false,
  sound: true,
  music: { id: 'm1', volume: 40 },
}
/**
 * `more` replaces whole top-level fields, so a test that changes one setting has to spread
 * `values` into its own `settings`.
 */
const settingsOf = (revision: number, more: Partial<DefaultSettings> = {}): DefaultSettings => ({
  revision,
  global_revision: 1,
  settings: values,
  global_settings: values,
  overrides: {},
  issues: {},
  options: {
    packaging: [],
    music: [{ id: 'm1', name: '晨光' }],
    custom_styles: [],
    covers: [{ id: 'style-10', name: '风格 10', legacy_template: 10 }],
  },
  ...more,
})

/**
 * Starts at revision 3, and both mocked calls answer with the revision they were sent plus one. A
 * first successful change therefore keeps revision 4.
 */
function changing() {
  let loaded: DefaultSettings | undefined = settingsOf(3)
  const needs = {
    updateDefaultSetting: vi.fn(async (revision: number, _: string, __: unknown) => settingsOf(revision + 1)),
    resetDefaultSettings: vi.fn(async (revision: number) => settingsOf(revision + 1)),
    holds: vi.fn(() => true),
    loaded: vi.fn((): DefaultSettings | undefined => loaded),
    keep: vi.fn((answer: DefaultSettings) => {
      // What is kept is what `loaded` returns next; otherwise a second change would send revision
      // 3 again.
      loaded = answer
    }),
    stopReading: async () => {},
    readAgain: vi.fn(),
  }
  return { needs, ...createSettingsChange(needs) }
}

test('one change at a time, each of the newest settings', async () => {
  const { needs, change } = changing()
  // Not awaited: the call runs up to its first await and has set `saving` by then, so the change
  // on the next line is refused while this one is under way.
  const first = change('music', adjustedValue({ ...beginAdjustment(settingsOf(3), 'music'), volume: 70 }))
  await expect(change('grade', null)).rejects.toThrow('请等待默认设置加载或修改完成')
  await first
  // Without a category this is a reset. It is sent with 4, the revision that the first change
  // kept, not with the 3 it began from.
  await change()
  expect(needs.updateDefaultSetting.mock.calls).toEqual([[3, 'music', { id: 'm1', volume: 70 }]])
  expect(needs.resetDefaultSettings).toHaveBeenCalledWith(4)
})

test('a refused change reads the settings again; one that another account would see is dropped', async () => {
  const { needs, change, store } = changing()
  // Only the next call is rejected; the later change gets the normal answer again.
  needs.updateDefaultSetting.mockRejectedValueOnce(new Error('设置已在其他设备更新'))
  await expect(change('grade', null)).rejects.toThrow('设置已在其他设备更新')
  expect(needs.readAgain).toHaveBeenCalledTimes(1)

  const late = change('grade', null)
  // The late change has passed its first check by now and is waiting. The account goes away under
  // it, so its answer must not be kept.
  needs.holds.mockReturnValue(false)
  await expect(late).rejects.toThrow('账号已切换，请重新加载')
  expect(needs.keep).not.toHaveBeenCalled()
  // Still the one reading from the first refusal: after a failure the settings are read again only
  // if the account still holds.
  expect(needs.readAgain).toHaveBeenCalledTimes(1)
  expect(store.read().saving).toBe(false)
  // The settings were unloaded with their account.
  needs.loaded.mockReturnValue(undefined)
  // The account is checked before the settings, so the message is about the account although
  // nothing is loaded either.
  await expect(change('grade', null)).rejects.toThrow('账号已切换，请重新加载')
})

test('a video takes the defaults once, never while its effects are made, and keeps a cover that is there', () => {
  const made = fullState()
  const cover = artifact('cover', idOf('e0'), { reference_id: artifactId('avatar') })
  const artifacts = { ...made.artifacts, cover }
  // A video that may take the defaults: automatic effects, defaults not applied yet, no pending
  // job. The cases that expect null each spoil one condition.
  const fresh = { ...made, artifacts, effectsMode: 'auto' as const, automaticDefaultsApplied: false, pendingJobs: {} }
  expect(automaticSettings(fresh, settingsOf(1))).not.toHaveProperty('coverStyle')
  // Without the cover artifact the default cover applies: 'style-10' is found among the cover
  // options, whose legacy_template is 10.
  expect(automaticSettings({ ...fresh, artifacts: {} }, settingsOf(1))).toMatchObject({ coverStyle: 10, bgmId: 'm1' })
  expect(automaticSettings({ ...fresh, pendingJobs: { effects: 'j' } }, settingsOf(1))).toBeNull()
  expect(automaticSettings({ ...fresh, automaticDefaultsApplied: true }, settingsOf(1))).toBeNull()
  expect(automaticSettings(fresh, settingsOf(1, { issues: { style: '风格不可用' } }))).toBeNull()
})

test('a video is ordered with the defaults of today, and with its own sound, unless a template needs that', () => {
  // The defaults were applied before with an empty grade, yet the order gets grade 21 from the
  // current settings.
  const silent = fullState({ effectsMode: 'auto', automaticDefaultsApplied: true, defaultsMuted: true, colorGrade: '' })
  expect(orderedState(silent, settingsOf(2))).toMatchObject({ colorGrade: '达芬奇模版21', defaultsMuted: true })
  const withTemplate = settingsOf(2, { settings: { ...values, packaging: 'news' } })
  expect(orderedState(silent, withTemplate)).toMatchObject({ packagingTemplate: 'news', defaultsMuted: false })
  const byHand = { ...silent, effectsMode: 'custom' as const }
  // `toBe` asks for the same object: a video with custom effects passes through without even being
  // copied.
  expect(orderedState(byHand, withTemplate)).toBe(byHand)
})

test('a card shows what applies, not what a template overrules', () => {
  // Fixed file names take the place of the shipped pictures, so the posters can be compared
  // exactly.
  const pictures = {
    ...settingPictures,
    ungraded: 'plain.jpg',
    grades: new Map([[21, '21.jpg']]),
  }
  expect(settingCard(settingsOf(1), 'grade', pictures)).toMatchObject({ text: '万能调色模板', poster: '21.jpg' })
  // The grade is still 21 in these settings; the template alone makes the card show the ungraded
  // still.
  const handled = settingsOf(1, { settings: { ...values, packaging: 'news' } })
  expect(settingCard(handled, 'grade', pictures)).toMatchObject({ text: '不使用调色 · 保留原图', poster: 'plain.jpg' })
})

// Each row holds the expected text, then what differs in the workflow state and in the settings. A
// muted source wins even over a template, as in row three. Once defaults are applied, the video's
// own defaultsMuted counts, so row five is on although the setting is off.
test.each<[text: string, state: Partial<WorkflowState>, settings?: Partial<SettingValues>]>([
  ['开启', {}],
  ['关闭', { sourceMuted: true }],
  ['关闭', { sourceMuted: true, packagingTemplate: 'news' }, { packaging: 'news' }],
  ['关闭', { automaticDefaultsApplied: true, defaultsMuted: true }],
  ['开启', { automaticDefaultsApplied: true, defaultsMuted: false }, { sound: false }],
  ['保留 · 模板需要原声', { automaticDefaultsApplied: true, packagingTemplate: 'news' }, { packaging: 'news' }],
])('the sound is said to be "%s" as it is ordered (%j)', (text, state, settings) => {
  const data = settingsOf(1, { settings: { ...values, ...settings } })
  const ordered = withOrderedSound(data, fullState({ effectsMode: 'auto', ...state }))
  expect(settingCard(ordered, 'sound', settingPictures).text).toBe(text)
})
