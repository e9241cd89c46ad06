/*
 * Drives the synchronisation with two fake players of 10 and 8 seconds, so their common end is 8.
 * Each test gets its own pair from `setUp`, acts on a player or on `sync`, and reads the state of
 * both. Events arrive inside the setter or `play()` call that causes them; only the promises of
 * `play()` need `settle`. The clock stands still until `pass` moves it.
 */
import { expect, test, vi } from 'vitest'
import { type Player, syncComparisonPlayers } from './compare-players.ts'

/** A fake video element that fires its events at once; a browser fires them a little later. */
class FakePlayer extends EventTarget {
  paused = true
  ended = false
  seeking = false
  readyState = 4
  duration: number
  time = 0
  rate = 1
  silent = false
  refuses = false
  constructor(duration: number) {
    super()
    this.duration = duration
  }
  tell(name: string) {
    this.dispatchEvent(new Event(name))
  }
  get currentTime() {
    return this.time
  }
  set currentTime(time) {
    this.time = time
    this.tell('seeking')
    this.tell('seeked')
  }
  get playbackRate() {
    return this.rate
  }
  set playbackRate(rate) {
    this.rate = rate
    this.tell('ratechange')
  }
  get muted() {
    return this.silent
  }
  set muted(silent) {
    this.silent = silent
    this.tell('volumechange')
  }
  async play() {
    if (this.refuses) throw new Error('refused')
    this.paused = false
    this.tell('play')
  }
  pause() {
    this.paused = true
    this.tell('pause')
  }
  /** Playback has reached this time. */
  reach(time: number) {
    // Sets `time` rather than `currentTime`, so that progress isn't taken for a seek.
    this.time = time
    this.tell('timeupdate')
  }
}

function setUp() {
  const reference = new FakePlayer(10)
  const result = new FakePlayer(8)
  const playing: boolean[] = []
  const onFailure = vi.fn()
  let now = 0
  const sync = syncComparisonPlayers(
    reference as unknown as Player,
    result as unknown as Player,
    state => playing.push(state),
    onFailure,
    () => now,
  )
  sync.setEnabled(true)
  // `setImmediate` runs after the pending promise callbacks, so a start has succeeded or failed by
  // then.
  const settle = () => new Promise(resolve => setImmediate(resolve))
  return { reference, result, playing, onFailure, sync, settle, pass: (ms: number) => (now += ms) }
}

test('both begin together, stop at the end of the shorter one and begin anew', async () => {
  const { reference, result, playing, sync, settle } = setUp()
  await result.play()
  await settle()
  expect([reference.paused, playing.at(-1)]).toEqual([false, true])
  // The result is still at 0 and is moved to the common end, 8, before both stop.
  reference.reach(8)
  expect([reference.time, result.time, reference.paused, result.paused]).toEqual([8, 8, true, true])
  expect(playing.at(-1)).toBe(false)
  sync.play()
  await settle()
  expect([reference.time, result.time, playing.at(-1)]).toEqual([0, 0, true])
})

test('a small drift is caught up gently, a large one with a jump, though not again and again', async () => {
  const { reference, result, sync, settle, pass } = setUp()
  sync.play()
  await settle()
  // The reference is put at 3 without an event; the `timeupdate` of the result then triggers the
  // correction.
  const drift = (seconds: number) => {
    reference.time = 3
    result.reach(3 + seconds)
    return [reference.rate, reference.time]
  }
  expect([drift(0.2), drift(0.1), drift(-0.2)]).toEqual([
    [1.1, 3],
    [1, 3],
    [0.9, 3],
  ])
  expect(result.rate).toBe(1)
  // This jump happens at clock 0. At 1000 the next one is still barred, so the rate helps out; at
  // 2001 more than 2000 ms have passed.
  expect(drift(2)[1]).toBe(5)
  pass(1000)
  expect(drift(2)).toEqual([1.1, 3])
  pass(1001)
  expect(drift(2)[1]).toBe(5)
})

test('what the user does to one happens to both, and the reference stays silent until they part', async () => {
  const { reference, result, sync, settle } = setUp()
  expect(reference.muted).toBe(true)
  reference.muted = false
  expect(reference.muted).toBe(true)
  reference.currentTime = 4
  result.playbackRate = 2
  expect([result.time, reference.rate]).toEqual([4, 2])
  reference.playbackRate = 1
  expect(result.rate).toBe(1)
  sync.play()
  await settle()
  reference.pause()
  expect(result.paused).toBe(true)
  sync.setEnabled(false)
  expect(reference.muted).toBe(false)
  reference.currentTime = 1
  expect(result.time).toBe(4)
})

test('while one loads both wait and go on together; one that cannot play stops both', async () => {
  const { reference, result, playing, onFailure, sync, settle } = setUp()
  sync.play()
  await settle()
  // The last reported state stays true, since buffering doesn't end the wish to play.
  reference.tell('waiting')
  expect([result.paused, playing.at(-1)]).toEqual([true, true])
  reference.tell('canplay')
  await settle()
  expect([reference.paused, result.paused]).toEqual([false, false])
  sync.pause()
  reference.refuses = true
  // The `play` event of the result makes a second attempt while the first is pending, and the
  // reference refuses both. The first failure raises the start count, so the second stays silent
  // and `onFailure` is called once.
  sync.play()
  await settle()
  expect([result.paused, playing.at(-1)]).toEqual([true, false])
  expect(onFailure).toHaveBeenCalledTimes(1)
  sync.destroy()
  expect(reference.muted).toBe(false)
})
