/*
 * Checks that a film's fingerprints and its stale mark agree with the request that the current
 * settings would order. Changes go through `commitWorkflow`, each on top of the state that the
 * last one left, and `effectsJobBody` gives the request to compare with. The first two tests
 * follow chosen cases in which the settings return to those of the film. The last one walks at
 * random through the settings and finishes films on the way, to meet combinations that nobody
 * would list by hand.
 */
import { expect, test } from 'vitest'
import { captionRecipes, gradeValue } from '#common/creation/effects.ts'
import { defaultPortraitConfig } from '#common/creation/portrait.ts'
import { randomFrom } from '../../../../tests/support/troubles.ts'
import { effectsJobBody } from '../requests/bodies.ts'
import { attachPendingJob, generationFingerprint, quickVideoFingerprint, settleJob } from '../requests/jobs.ts'
import { commitWorkflow } from './changes.ts'
import { artifact, artifactId, fullState, idOf } from './fixture.ts'
import type { WorkflowState } from './state.ts'

const template = (id: string) => ({
  packagingTemplate: id,
  packagingInputs: {},
  packagingInputSchema: { schema_version: 1, fields: [] } as const,
})
const pipConfig = {
  sourceId: artifactId('avatar'),
  timelineId: 't',
  expiresAt: 9e9,
  segments: [],
  bindings: [{ asset_id: idOf('1'), name: '新品', segments: [0] }],
}
const styled = { styleEnabled: true, pip: false }
const automatic = { effectsMode: 'auto', automaticDefaultsApplied: true } as const
const none = { styleEnabled: false, gradeEnabled: false, effectStyle: '', colorGrade: '' }

test.each<[string, Partial<WorkflowState>, ...Partial<WorkflowState>[]]>([
  ['a style', none, { effectStyle: '积木风格', styleEnabled: true }, { styleEnabled: false }],
  ['a grade', none, { colorGrade: gradeValue(3), gradeEnabled: true }, { gradeEnabled: false }],
  ['music', template('red-1'), { bgm: true, bgmId: idOf('2'), bgmVolume: 60 }, { bgm: false }],
  ['a template', {}, template('red-1'), template('')],
  ['settings under a template', template('red-1'), { ...none, bigText: false, pip: true, pipConfig }],
])('a look at %s leaves the paid film as it was', (_, before, ...looks) => {
  const film = fullState({ ...before, pendingJobs: {} })
  let after = film
  // After the last look at a style, `effectStyle` is still '积木风格' with the style off. `inEffect`
  // blanks it, so the fingerprint is that of the film again.
  for (const look of looks) after = commitWorkflow(after, { ...after, ...look })
  expect(after.videoStale).toBe(false)
  expect(generationFingerprint(after, 'effects')).toBe(generationFingerprint(film, 'effects'))
  expect(quickVideoFingerprint(after)).toBe(quickVideoFingerprint(film))
})

test('a film that an earlier version has outdated fits again with the settings that it stored', () => {
  // The values stand in the order of `settingsOf`. The style and the grade are off but still
  // named, which `inEffect` would have blanked: only the comparison with the settings as they
  // stand can match.
  const video = [defaultPortraitConfig(), false, 'custom', false, '积木风格', null, false, gradeValue(11), true, false]
  const project = [idOf('d0'), artifactId('avatar'), false, ...Object.values(captionRecipes.at(-1) ?? {})]
  // JSON writes an undefined array member as null, here for the unused `pipConfig`. The next three
  // values are the music, which is left out without a template.
  const videoSettings = JSON.stringify([...video, null, false, '', 0, ...project])
  const off = { styleEnabled: false, effectStyle: '积木风格', gradeEnabled: false }
  const outdated = fullState({ ...off, videoStale: true, videoSettings })
  // By what shows in the film, and by a style that was only looked at.
  for (const change of [{ bigText: false }, { effectStyle: '报刊拼贴风' }]) {
    // The change of `bigText` alters the fingerprint. The style is off, so its change doesn't, and
    // the film is only judged again because it is already marked and has stored settings.
    const back = commitWorkflow({ ...outdated, ...change }, outdated)
    expect(back.videoStale).toBe(false)
  }
})

/** What a user sets on the page at once. */
const moves: readonly Partial<WorkflowState>[] = [
  ...['积木风格', '报刊拼贴风'].map(effectStyle => ({ ...styled, effectStyle, customStyleId: undefined })),
  { ...styled, effectStyle: '我的', customStyleId: idOf('8') },
  ...[3, 4].map(grade => ({ colorGrade: gradeValue(grade), gradeEnabled: true })),
  ...[idOf('2'), idOf('3')].map(bgmId => ({ bgm: true, bgmId })),
  ...['red-1', 'blue-1', '', ''].map(template),
  ...[true, false].flatMap(on => [{ styleEnabled: on }, { gradeEnabled: on }, { bgm: on }, { bigText: on }]),
  ...[{ bgmVolume: 60 }, { bgmVolume: 35 }],
  ...[{ pip: true, styleEnabled: false, pipConfig }, { pip: false }],
  { effectsMode: 'auto' },
  ...[true, false].map(defaultsMuted => ({ ...automatic, defaultsMuted, styleEnabled: defaultsMuted })),
  ...([{ effectsMode: 'custom' }, { effectsMode: 'custom' }] as const),
]

/** The order of these settings; undefined where they can't be ordered. */
function orderOf(state: WorkflowState) {
  try {
    return effectsJobBody(state)
  } catch {
    return undefined
  }
}

test.each([1, 2, 3])('no film passes for one with other settings (walk %i)', seed => {
  const random = randomFrom(seed)
  // The order that was last seen with each fingerprint. Both kinds of fingerprint share the map,
  // so neither may stand for two different orders.
  const orders = new Map<string, object>()
  let state = fullState({ pendingJobs: {} })
  let films = 0
  for (let step = 0; step < 2000; step++) {
    const move = moves[Math.floor(random() * moves.length)]
    state = commitWorkflow(state, { ...state, ...move })
    const order = orderOf(state)
    // The walk goes on from a state that can't be ordered, but no film is finished in it.
    if (!order) continue
    // A one-click video has no picture-in-picture, and asks for the defaults' sound once more.
    const quick = { ...orderOf({ ...state, pip: false }), mute_source: undefined }
    for (const [fingerprint, ordered] of [
      [generationFingerprint(state, 'effects'), order],
      [quickVideoFingerprint(state), quick],
    ] as const) {
      // A new fingerprint is compared with its own order and passes. `toEqual` treats
      // `mute_source: undefined` as a missing field.
      expect(ordered).toEqual(orders.get(fingerprint) ?? ordered)
      orders.set(fingerprint, ordered)
    }

    const { video } = state.artifacts
    // Without a template, other music is mixed into the film that there is.
    const music = state.packagingTemplate ? {} : { bgm_id: order.bgm_id, bgm_volume: order.bgm_volume }
    // The fixture's own video has an empty snapshot, so the check waits for the first film of the
    // walk. A stale film may differ in any way.
    if (films > 0 && !state.videoStale) expect({ ...video?.snapshot, ...music }).toEqual(order)
    if (random() < 0.1) {
      // Film 1 gets 'aaaaaaa1' and film 10 'aaaaaa10', before the zeros. Without the padding in
      // front, '1' and '10' would both grow into the same id.
      const job = idOf(`${++films}`.padStart(8, 'a'))
      state = settleJob(attachPendingJob(state, state, 'effects', job), 'effects', job, artifact('video', job, order))
    }
  }
  // Guards against a walk that passes because it hardly finished a film.
  expect(films).toBeGreaterThan(50)
})
