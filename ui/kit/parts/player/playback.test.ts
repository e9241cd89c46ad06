import { expect, test } from 'vitest'
import { createPlaybackMemory } from './playback.ts'

const playing = (currentTime: number) => ({ currentTime, paused: false, ended: false })
const still = (currentTime: number) => ({ currentTime, paused: true, ended: false })

test('a video goes on where it was when its element is replaced', () => {
  const memory = createPlaybackMemory()
  expect(memory.begin('first', 10)).toEqual({ time: 0, playing: false })
  memory.remember('first', playing(4))

  memory.suspend()
  // While it is taken away, the old element stops and rewinds.
  memory.remember('first', still(0))
  // The new one says that it stands at the start before it has found the video.
  memory.remember('second', still(0))
  expect(memory.begin('second', 10)).toEqual({ time: 4, playing: true })

  memory.remember('second', still(9))
  memory.suspend()
  expect(memory.begin('shorter', 6)).toEqual({ time: 6, playing: false })
})

test('an element that stays after all is followed again', () => {
  const memory = createPlaybackMemory()
  memory.begin('only', Number.POSITIVE_INFINITY)
  const resume = memory.suspend()
  resume()
  memory.remember('only', playing(2))
  memory.suspend()
  expect(memory.begin('next', Number.NaN)).toEqual({ time: 2, playing: true })
})
