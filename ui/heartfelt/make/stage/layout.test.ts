/*
 * These tests pin down the geometry of the subtitles: clamping to the frame, switching between
 * positions, and following pointer and keys. Fingerprints stand in for the paid video, so equal
 * ones mean that a change of position and back asks for no new video.
 */
import { expect, test } from 'vitest'
import { defaultHeartfeltOptions, heartfeltFingerprint } from '#common/heartfelt/options.ts'
import { atPosition, followKey, followPointer, heartfeltCaptionLayout, placedAt } from './layout.ts'

const draft = defaultHeartfeltOptions()
/**
 * A preview with one page, of which only the size matters here.
 */
const drawn = (width: number, height: number) => ({ pages: [{ image: '', width, height }] })

test('the subtitles stay inside the frame, whatever the draft wishes', () => {
  expect(heartfeltCaptionLayout(draft, undefined)).toEqual({ scale: 1, x: 0.5, y: 0.29 })
  // A block of 1200 may fill 1032, so the scale is cut from 1.5 to 1032 / 1200 = 0.86.
  expect(heartfeltCaptionLayout({ ...draft, scale: 1.5 }, drawn(1200, 400)).scale).toBeCloseTo(0.86)
  const { x, y } = heartfeltCaptionLayout({ ...draft, position: 'custom', x: 0, y: 1 }, drawn(540, 480))
  expect([x, y]).toEqual([0.25 + 0.022, 1 - 0.125 - 0.021].map(value => expect.closeTo(value)))
})

test('a look at "自定义" leaves the paid video as it was, also one whose lines are wider than the frame', () => {
  const wide = drawn(1200, 400)
  const looked = atPosition({ ...draft, position: 'bottom' }, 'custom', wide)
  expect(heartfeltCaptionLayout(looked, wide)).toEqual(heartfeltCaptionLayout({ ...draft, position: 'bottom' }, wide))
  expect(heartfeltFingerprint(atPosition(looked, 'top', wide))).toBe(heartfeltFingerprint(draft))
})

test('a move leaves the paid video of another position, also one whose lines are wider than the frame', () => {
  const wide = drawn(1200, 400)
  const from = heartfeltCaptionLayout(draft, wide)
  // The shown scale of 0.86 isn't a resize, so placedAt keeps the wanted one; storing 0.86 would
  // change the fingerprint at "top".
  const moved = { ...draft, ...placedAt({ ...from, y: 0.6 }, draft, wide) }
  expect(heartfeltFingerprint(atPosition(moved, 'top', wide))).toBe(heartfeltFingerprint(draft))
})

test('"自定义" brings back the place that was left, also one set with the keys', () => {
  const dragged = { ...draft, ...placedAt({ scale: 1.2, x: 0.4, y: 0.6 }, draft, undefined) }
  const moved = { ...dragged, ...placedAt({ scale: 1.2, x: 0.41, y: 0.6 }, dragged, undefined) }
  // Once by way of another position, where the place has to survive in custom, and once with "自定义"
  // chosen while it is already active.
  for (const looked of [atPosition(moved, 'top', undefined), moved])
    expect(heartfeltFingerprint(atPosition(looked, 'custom', undefined))).toBe(heartfeltFingerprint(moved))
})

test('subtitles follow the pointer and the keys', () => {
  const from = { scale: 1, x: 0.5, y: 0.5 }
  const stage = { left: 100, top: 100, width: 200, height: 400 }
  const move = followPointer('move', { x: 0, y: 0 }, from, stage)
  // A hand that trembles on the running film only pauses it.
  expect(move({ x: 2, y: -3 })).toBeUndefined()
  expect(move({ x: 20, y: -40 })).toEqual({ scale: 1, x: 0.6, y: 0.4 })
  // Only 2 pixels from the start, yet it counts: once a press has become a drag it stays one.
  // These calls therefore depend on their order.
  expect(move({ x: 2, y: 0 })).toEqual({ scale: 1, x: 0.51, y: 0.5 })
  const resize = followPointer('resize', { x: 240, y: 300 }, from, stage)
  // The centre is at 200, 300 and the press 40 away from it: 50 / 40 gives 1.25, while 700 / 40
  // and 0 are held at the limits.
  expect([250, 900, 200].map(x => resize({ x, y: 300 })?.scale)).toEqual([1.25, 1.65, 0.4])
  expect(followKey('move', { key: 'ArrowLeft', shiftKey: true }, from)?.x).toBeCloseTo(0.498)
  expect(followKey('resize', { key: '+', shiftKey: true }, from)?.scale).toBeCloseTo(1.05)
  expect(followKey('resize', { key: 'Tab', shiftKey: false }, from)).toBeUndefined()
  expect(placedAt(from, draft, undefined)).toEqual({ ...from, position: 'custom' })
})
