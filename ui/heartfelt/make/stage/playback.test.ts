/*
 * Runs the stage's playback against fake media elements and checks which of them play, where the
 * music stands and what the store reports. Each test builds its own bench, hands over films
 * through `load` as the video element would, and lets pending promises finish before it looks at
 * the result of a load. Time doesn't pass by itself here: a test sets `currentTime` and calls
 * `follow`.
 */
import { expect, test, vi } from 'vitest'
import { createPlayback } from './playback.ts'

// The callback is dropped. Called at once, it would make `followClosely` recurse without end,
// since the fake clip's time stands still.
vi.stubGlobal('requestAnimationFrame', () => 0)

/** A fake player that plays and pauses at once. */
const film = () => {
  // `begin` ignores a film that isn't connected, so the fake must claim to be on the page.
  const element = { isConnected: true, currentTime: 0, ended: false, paused: true, volume: 1, src: '' }
  return Object.assign(element, {
    play: async () => void Object.assign(element, { paused: false }),
    pause: () => void Object.assign(element, { paused: true }),
  }) as unknown as HTMLVideoElement
}

function bench() {
  const music = film()
  const playback = createPlayback({
    read: () => ({ musicId: 'm', music_start: 3, volume: 0.5, duration: 10 }),
    media: async id => ({ url: `https://sounds.test/${id}` }),
    music,
  })
  return { music, playback }
}
/**
 * `load` doesn't return the promise of the playback it starts. A timer fires after the promise
 * callbacks that are already queued, so the start is through by then.
 */
const settled = () => new Promise(resolve => setTimeout(resolve))

test('a video that is finished while the clip is played goes on in its place, without the music of the clip', async () => {
  const { music, playback } = bench()
  const [clip, finished] = [film(), film()]
  playback.load(clip, false)
  await playback.toggle(false)
  expect([clip.paused, music.paused, music.currentTime]).toEqual([false, false, 3])

  // `load` first stops the clip and the music, then begins the new film. Because that one is
  // finished, `begin` skips the music.
  playback.load(finished, true)
  await settled()
  expect([clip.paused, music.paused, finished.paused]).toEqual([true, true, false])
  expect(playback.store.read()).toMatchObject({ playing: true, position: 0 })
})

test('a clip that still loads begins with its music once it is there, and ends where the video will', async () => {
  const { music, playback } = bench()
  await playback.toggle(false)
  // Without a film `begin` returns at once, so only `wanted` is left for `load` to act on.
  expect([music.paused, playback.store.read().wanted]).toEqual([true, true])
  const clip = film()
  playback.load(clip, false)
  await settled()
  expect([clip.paused, music.paused]).toEqual([false, false])

  // This is past the duration of 10, so `follow` stores min(10.2, 10) = 10 and then stops both
  // elements.
  clip.currentTime = 10.2
  playback.follow()
  expect([clip.paused, music.paused]).toEqual([true, true])
  expect(playback.store.read()).toMatchObject({ playing: false, position: 10 })
})
