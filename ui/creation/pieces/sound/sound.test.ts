/*
 * Tests the controllers for voice samples and for the waveform without real audio or network. Fake
 * players enter their names in a shared `heard` set while they play, so the tests check what is
 * audible and not just the stored state. `setting` holds back the sound of each sample until
 * `arrive` delivers it, which lets a test choose the order of arrival. `waveOf` keeps the events
 * of each opened view, so a test can also speak for a view that is closed.
 */
import { expect, test, vi } from 'vitest'
import { toastStore } from '#ui/kit/notices/toasts.ts'
import { createVoiceSample } from './voice-sample.ts'
import { createWaveform, type WaveEvents } from './waveform.ts'

/** A fake audio element with the events of a real one. */
function playerOf(name: string, heard: Set<string>) {
  const player = {
    paused: true,
    currentTime: 0,
    onplay: () => {},
    onpause: () => {},
    onended: () => {},
    async play() {
      player.paused = false
      heard.add(name)
      player.onplay()
    },
    pause() {
      // Like a real element, a paused player fires no further pause event.
      if (player.paused) return
      player.paused = true
      heard.delete(name)
      player.onpause()
    },
  }
  return player
}

function setting() {
  const heard = new Set<string>()
  const arrivals = new Map<string, (sound: string) => void>()
  const sample = createVoiceSample({
    // The id serves as URL and as sound too, so the name in `heard` is the voice id.
    media: async id => ({ url: id }),
    read: url => new Promise(resolve => arrivals.set(url, resolve)),
    open: sound => {
      const player = playerOf(String(sound), heard)
      return { player, release: player.pause }
    },
  })
  /** Delivers the bytes of a requested sample. */
  const arrive = async (id: string) => {
    // `toggle` reaches `read` only after awaiting `media`, so the request may not be registered
    // yet when the test gets here.
    await vi.waitFor(() => expect(arrivals.has(id)).toBe(true))
    arrivals.get(id)?.(id)
  }
  return { heard, sample, arrive, ask: (id: string) => sample.toggle(id) }
}

/** A waveform with a sound of twelve seconds, and the events of its view. */
function waveOf(name: string, heard: Set<string>) {
  const player = playerOf(name, heard)
  const views: WaveEvents[] = []
  const waveform = createWaveform({ read: async address => address, onPlay: () => {} })
  const open = () =>
    waveform.open(name, events => {
      // Each opening adds an entry: `views[0]` belongs to the first view, `views[1]` to the one
      // opened after it.
      views.push(events)
      player.onplay = events.play
      player.onpause = events.pause
      return {
        load: async () => events.ready(12),
        playPause: async () => (player.paused ? player.play() : player.pause()),
        pause: player.pause,
        setTime: seconds => {
          player.currentTime = seconds
        },
        destroy: player.pause,
      }
    })
  const close = open()
  const ready = () => vi.waitFor(() => expect(waveform.store.read().ready).toBe(true))
  return { waveform, player, views, open, close, ready }
}

test('of several voices that are tried quickly only the last one is heard', async () => {
  const { heard, sample, arrive, ask } = setting()
  const asked = [ask('a'), ask('b'), ask('c')]
  // The newest request arrives first and plays; "a" and "b" come later and must be dropped without
  // disturbing it.
  await arrive('c')
  await arrive('a')
  await arrive('b')
  await Promise.all(asked)
  expect([...heard]).toEqual(['c'])
  expect(sample.store.read()).toEqual({ playing: 'c', loading: '' })

  const late = ask('a')
  // Stopping cancels a pending load as well, even though no other voice was asked for.
  sample.stop()
  await arrive('a')
  await late
  expect([...heard]).toEqual([])
})

test('a sample and another player never play together, and the sample goes on at a further press', async () => {
  const { heard, arrive, ask } = setting()
  const { waveform, ready } = waveOf('dubbing', heard)
  await ready()
  await waveform.toggle()
  const first = ask('a')
  // The dubbing falls silent at the press itself, before the sample has any bytes.
  expect([...heard]).toEqual([])
  await arrive('a')
  await first
  expect([...heard]).toEqual(['a'])

  await ask('a')
  expect([...heard]).toEqual([])
  // Resumes the loaded player. A second load would leave this call waiting, as nobody delivers the
  // sound again.
  await ask('a')
  expect([...heard]).toEqual(['a'])
  await waveform.toggle()
  expect([...heard]).toEqual(['dubbing'])
})

test('a sample that is gone says so, and nothing seems to play', async () => {
  const sample = createVoiceSample({
    media: () => Promise.reject(new Error('素材已过期')),
    read: async url => url,
    open: () => ({ player: playerOf('a', new Set()), release() {} }),
  })
  await sample.toggle('a')
  expect(toastStore.read().at(-1)?.text).toBe('素材已过期')
  expect(sample.store.read()).toEqual({ playing: '', loading: '' })
})

test('the keys move a sound within its length, and at its end it is ready to begin again', async () => {
  const { waveform, views, player, ready } = waveOf('dubbing', new Set())
  const { press, store } = waveform
  // Before the sound is ready there is no length to move in, so the key is refused.
  expect(press('End')).toBe(false)
  await ready()
  const times = ['ArrowRight', 'ArrowUp', 'ArrowRight', 'ArrowLeft', 'Home', 'ArrowDown', 'End', 'ArrowRight'].map(
    key => {
      press(key)
      return store.read().time
    },
  )
  // Arrows move by 5 seconds within 0 to 12: the third step would reach 15 and stops at 12, and
  // ArrowDown at 0 stays there. Up acts like right, down like left.
  expect(times).toEqual([5, 10, 12, 7, 0, 0, 12, 12])
  expect(press('Tab')).toBe(false)
  views[0]?.finish()
  expect([player.currentTime, store.read().time]).toEqual([0, 0])
})

test('a view that was closed has no say any more', async () => {
  const { waveform, views, open, close, ready } = waveOf('dubbing', new Set())
  await ready()
  close()
  open()
  views[0]?.error()
  views[0]?.time(8)
  expect(waveform.store.read()).toMatchObject({ error: '', time: 0 })
  // The same event from the open view does count, which shows that the first one was ignored
  // because its view was closed.
  views[1]?.error()
  expect(waveform.store.read()).toMatchObject({ ready: false, error: '配音声波加载失败，请重新打开此页面' })
})
