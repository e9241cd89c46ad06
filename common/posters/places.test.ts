/*
 * Checks which window paths lead to a poster place and which give null, "toString" as scene
 * included.
 */
import { expect, it } from 'vitest'
import { posterPlaceAt } from './places.ts'

it.each([
  ['/poster/remake/adjust', { scene: 'remake', step: 'adjust' }],
  ['/poster/product/publish', null],
  ['/poster/toString/setup', null],
  ['/my-videos', null],
])('%s leads to the poster place %o', (path, place) => {
  expect(posterPlaceAt(path)).toEqual(place)
})
