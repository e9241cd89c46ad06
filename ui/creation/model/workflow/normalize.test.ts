/*
 * Checks that any stored value is read into a usable workflow state, with the signed-in state as
 * the base for what is missing or malformed. The cases go from values that are no state at all,
 * through a full round trip and single fields with a rule of their own, to states in which every
 * field is damaged. Where it matters how a state came about, it is first built with the fixture or
 * committed as a change.
 */
import { expect, test } from 'vitest'
import { commitWorkflow } from './changes.ts'
import { artifact, fullState, idOf } from './fixture.ts'
import { normalizeWorkflowState } from './normalize.ts'
import { signedInWorkflowState as base, type WorkflowState } from './state.ts'

const read = (stored: unknown) => normalizeWorkflowState(base, stored)

test('what is no state leaves the base, and an empty one reads as a new project', () => {
  // `toBe` asks for the base itself, not an equal copy. An empty list belongs here, while an empty
  // record in the next check is read field by field.
  for (const stored of [undefined, null, [], 7, 'x']) expect(read(stored)).toBe(base)
  // `toEqual` passes over fields that are undefined, so the many optional ones that the reading
  // sets to undefined need no mention.
  expect(read({})).toEqual({
    ...base,
    coverAutomatic: true,
    coverSource: { frame_time_s: 0, crop_focus: { x: 0.5, y: 0.5 }, crop_zoom: 1, crop_intent: 'automatic' },
  })
})

test('a state that was stored comes back as it was, however often it is read', () => {
  // The trip through JSON drops undefined fields, as storing does.
  const once = read(JSON.parse(JSON.stringify(fullState({ coverRecipe: 'purchased-cover-67-s02-v1' }))))
  // `coverDefaultsApplied` stays false in spite of the recipe: a stored flag is believed, and the
  // recipe counts only where the flag is missing.
  expect(once).toMatchObject({
    copy: '今天聊聊厨房。先收纳，再清洁。',
    title: '厨房 #清洁',
    coverDefaultsApplied: false,
  })
  // Reading must settle after one pass, or a draft would drift each time it is opened.
  expect(read(JSON.parse(JSON.stringify(once)))).toEqual(once)
})

const audio = artifact('audio', idOf('a'), { speech_profile: 'yue-CN' })
/**
 * These values are replaced only when they occur together untouched; the test after the table
 * changes one of them, 22 to 23, and the look then counts as the user's.
 */
const earlierLook = { smooth: 22, whiten: 12, clarity: 8, oil: 15, teeth: 16, skinTone: 'warm', preset: 'natural' }

// Each row stores only the fields it names, so all others come from the base. The number 42 is not
// replaced by the voice's dialect, since only a missing profile is looked up there. The failure
// has 1001 characters, one more than is accepted.
test.each<[what: string, stored: object, read: Partial<WorkflowState>]>([
  ['a dialect of no text', { speechProfile: 42 }, { speechProfile: 'invalid-profile' }],
  ['a dialect that only the voice tells', { artifacts: { audio } }, { speechProfile: 'yue-CN' }],
  ['a grade that never was', { colorGrade: '达芬奇模版20' }, { colorGrade: '达芬奇模版11' }],
  ['no grade', { colorGrade: '', gradeEnabled: false }, { colorGrade: '' }],
  ['no grade, though grading is on', { colorGrade: '', gradeEnabled: true }, { colorGrade: '达芬奇模版11' }],
  ['a cover from before the defaults', { coverStyle: 12 }, { coverDefaultsApplied: true, coverStyle: 12 }],
  ['a stale video that is gone', { videoStale: true }, { videoStale: false }],
  ['another provider of texts', { textProvider: 'other' }, { textProvider: 'deepseek' }],
  ['a long failure', { effectsError: 'x'.repeat(1001) }, { effectsError: undefined }],
  [
    'texts of the cover',
    { coverContent: { headline: '标题', A: 'x', long: 'x'.repeat(501) } },
    { coverAutomatic: false },
  ],
  ['an untouched earlier look', { portraitConfig: earlierLook }, { portraitConfig: base.portraitConfig }],
])('%s is read for what it means', (_, stored, expected) => {
  expect(read(stored)).toMatchObject(expected)
})

test('a look keeps its values when the user has touched it, or while effects are made with it', () => {
  expect(read({ portraitConfig: { ...earlierLook, smooth: 23 } }).portraitConfig.smooth).toBe(23)
  // The look is the same as in the table, but a pending effects job keeps it, so that the settings
  // still match the film being made.
  expect(read({ portraitConfig: earlierLook, pendingJobs: { effects: idOf('b') } }).portraitConfig.smooth).toBe(22)
})

test('the style that an unfinished picture-in-picture has replaced is back, and the film made with it fits again', () => {
  const film = fullState()
  const setUp = { pip: true, styleEnabled: false, pipReplacesStyle: true }
  // Committing the set-up marks the finished film as stale. Reading has to undo both: the style
  // returns, and with it the settings that the film was made with.
  const interrupted = commitWorkflow(film, { ...film, ...setUp })
  expect(interrupted.videoStale).toBe(true)
  expect(read(interrupted)).toMatchObject({ pip: false, styleEnabled: true, videoStale: false })
})

test('no damaged member stops the reading or spreads', () => {
  // Optional fields don't show up among the keys of the base, so some are added by name; their
  // value 1 is never used.
  const names = Object.keys({
    ...base,
    ...fullState(),
    packagingInputSchema: 1,
    coverDocument: 1,
    voicePreview: 1,
    orderErrors: 1,
  })
  // The last two have a proper container with damaged content, which a check of the outer type
  // alone would let through.
  for (const wrong of [null, 7, 'x', [], [null], { a: null }]) {
    const state = read(Object.fromEntries(names.map(name => [name, wrong])))
    for (const [name, usual] of Object.entries(base)) {
      const value = state[name as keyof WorkflowState]
      // The name is compared along with the types so that a failure tells which field it was.
      expect([name, typeof value, Array.isArray(value)]).toEqual([name, typeof usual, Array.isArray(usual)])
    }
  }
  const { artifacts } = read({ artifacts: { video: null, cover: 'x', audio: { id: idOf('a') } } })
  // The damaged results are left out instead of being kept as undefined, and the sound one gets an
  // empty snapshot.
  expect(artifacts).toEqual({ audio: { id: idOf('a'), snapshot: {} } })
})
