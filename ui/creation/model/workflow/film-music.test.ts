/*
 * Checks when a finished film needs other music, by setting the request in its snapshot against
 * the music that is chosen now.
 */
import { expect, test } from 'vitest'
import { isMusicOutdated } from './film-music.ts'
import { artifact, fullState } from './fixture.ts'
import type { WorkflowState } from './state.ts'

/**
 * The snapshot has the volume as a fraction. In floating point, 0.29 * 100 is slightly less than
 * 29, so these rows also need the rounding in `musicOfFilm`.
 */
const tune = { bgm: true, bgmId: 'tune', bgmVolume: 29 }

test.each<[string, snapshot: object, Partial<WorkflowState>, boolean]>([
  ['the same music', { bgm_id: 'tune', bgm_volume: 0.29 }, tune, false],
  ['another track', { bgm_id: 'other', bgm_volume: 0.29 }, tune, true],
  ['another volume', { bgm_id: 'tune', bgm_volume: 0.3 }, tune, true],
  ['music that was switched off since', { bgm_id: 'tune', bgm_volume: 0.29 }, { ...tune, bgm: false }, true],
  ['no music, and only another volume set since', {}, { bgm: false, bgmVolume: 60 }, false],
  ['no music, and some chosen since', {}, tune, true],
  ['no music, and a track still to be matched', {}, { ...tune, bgmId: '' }, false],
])('whether a film needs other music, made with %s', (_, snapshot, chosen, needs) => {
  const artifacts = { video: artifact('video', 'v', snapshot) }
  expect(isMusicOutdated(fullState({ artifacts, ...chosen }))).toBe(needs)
})
