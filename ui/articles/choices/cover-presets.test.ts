/*
 * Checks that addCoverPreset, applied to several ids in turn, adds a preset once, drops the
 * earlier medium for a later one and returns the feedback unchanged for an unknown id.
 */
import { expect, test } from 'vitest'
import { addCoverPreset, COVER_FEEDBACK_PRESETS } from './cover-presets.ts'

/**
 * reduce also passes an index and the array; addCoverPreset takes two parameters and ignores them.
 */
const add = (feedback: string, ...ids: string[]) => ids.reduce(addCoverPreset, feedback)
const prompt = (id: string) =>
  COVER_FEEDBACK_PRESETS.flatMap(group => group.presets).find(each => each.id === id)?.prompt

test('a preset is added once, and one medium takes the place of another', () => {
  expect(add('', 'photo', 'illustration')).toBe(prompt('illustration'))
  expect(add('', 'people', 'people')).toBe(prompt('people'))
  expect(add('招牌大一点', 'photo', 'warm', 'three-d')).toBe(`招牌大一点\n${prompt('warm')}\n${prompt('three-d')}`)
  expect(add('原样', 'unknown')).toBe('原样')
})
