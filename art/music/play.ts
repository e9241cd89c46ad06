/*
 * Renders each part offline to one channel, measures its loudness and sets a fader from that, then
 * mixes the parts to stereo with a dry path and a reverb send. The mix is measured in turn, scaled
 * to the wanted loudness and encoded. Notes are computed sample by sample in plain loops; the
 * audio nodes place, filter and sum the results. The helpers share `length`, `rate` and one seeded
 * random sequence, so the order in which they run decides the noise that each sound gets.
 */
import type { Instrument } from './instruments.ts'
import type { Performance } from './score.ts'

/**
 * Synthesises a performance and returns stereo samples (interleaved floats in base64).
 * It is evaluated in a browser page, so it must not refer to anything outside itself.
 */
export async function play({ seconds, room, parts, rate, loudness }: Performance & { rate: number; loudness: number }) {
  const length = Math.round(seconds * rate)
  const TURN = 2 * Math.PI
  const gainOf = (decibels: number) => 10 ** (decibels / 20)
  // The seed must not be 0, which would stay 0. A fixed start makes each call of `play` draw the
  // same noise, and the products stay far below 2^53, so they are exact.
  let seed = 1
  const random = () => {
    seed = (seed * 16807) % 2147483647
    return seed / 1073741823.5 - 1
  }
  const add = (samples: Float32Array, at: number, value: number) => {
    samples[at] = (samples[at] ?? 0) + value
  }

  /** The partials of a note: hertz, strength and decay. */
  function modesOf({ string, modes = [], decay = 1, damping = 0 }: Instrument, hertz: number) {
    // A drum has pitch 0 and so 0 hertz; its ratios then serve as hertz themselves.
    if (!string) return modes.map(([ratio, strength, time]) => [ratio * (hertz || 1), strength, time] as const)
    return Array.from({ length: 40 }, (_, index) => {
      const n = index + 1
      const own = n * hertz * Math.sqrt(1 + string.stiff * n * n)
      // Seconds until a partial falls to 1/e: at 262 hertz with decay 1 and no damping that is 1
      // second, at 1048 hertz half of it.
      const time = 1 / (Math.sqrt(hertz / 262) / decay + damping * (own / 1000) ** 1.3)
      return [own, Math.sin(Math.PI * n * string.at) / n ** string.tilt, time] as const
    })
  }

  function addNoise(
    samples: Float32Array,
    { strength, rise = 0.0005, decay, from, to }: Required<Instrument>['noise'],
  ) {
    // Smoothing twice with `down` weakens what lies above `to`; taking away two slow averages made
    // with `up` weakens what lies below `from`.
    const [down, up] = [1 - Math.exp((-TURN * to) / rate), 1 - Math.exp((-TURN * from) / rate)]
    let [low, lower, rumble, rest] = [0, 0, 0, 0]
    for (let at = 0; at < Math.min(samples.length, decay * rate * 10); at++) {
      low += down * (random() - low)
      lower += down * (low - lower)
      rumble += up * (lower - rumble)
      rest += up * (lower - rumble - rest)
      add(
        samples,
        at,
        (lower - rumble - rest) * strength * Math.min(1, at / rate / rise) * Math.exp(-at / rate / decay),
      )
    }
  }

  function soundOf(instrument: Instrument, pitch: number, force: number, time: number): AudioBuffer {
    const { bright, beating, bend = 0, noise, drive, tremolo = 0, attack = 0.002 } = instrument
    const samples = new Float32Array(Math.ceil(time * rate))
    const hertz = pitch && 440 * 2 ** ((pitch - 69) / 12)
    const modes = modesOf(instrument, hertz)
      .filter(([own]) => own < rate * 0.43)
      .map(([own, strength, decay]) => {
        // A light stroke sounds duller: at force 0.65 a partial at `bright` hertz is halved, and
        // at a lower force it loses more.
        const dulled = bright ? 1 + (own / (bright * (0.35 + force))) ** 2 : 1
        return [own, strength / dulled, decay] as const
      })
    const sum = Math.hypot(...modes.map(([, strength]) => strength))
    // Of two strings one decays quickly and the other slowly.
    const strings = beating
      ? [-0.5, 0.5].map(side => [2 ** ((side * beating) / 1200), 0.5 - side * 0.3, 0.9 + side * 0.8])
      : [[]]
    // A beating of 2 cents gives strings 1 cent flat and 1 cent sharp, with shares 0.65 and 0.35
    // that last 0.5 and 1.3 times as long. Without beating, the single empty entry takes the
    // defaults of 1.
    for (const [own, strength, decay] of modes)
      for (const [detuned = 1, share = 1, lasts = 1] of strings) {
        let level = (strength * share) / (pitch ? sum : 1)
        let phase = pitch ? 0 : random() * 0.3
        let bent = bend
        const [fade, settle] = [Math.exp(-1 / (decay * lasts * rate)), Math.exp(-1 / (0.018 * rate))]
        for (let at = 0; at < samples.length && Math.abs(level) > 1e-4; at++) {
          add(samples, at, level * Math.sin(phase))
          phase += (TURN * own * detuned * (1 + bent)) / rate
          level *= fade
          bent = bent > 1e-6 ? bent * settle : 0
        }
      }
    if (noise) addNoise(samples, noise)
    const shaped = samples.map((sample, at) => {
      const driven = drive ? Math.tanh(sample * drive * force) / (drive * force) : sample
      return driven * Math.min(1, at / rate / attack) * (1 - tremolo * Math.sin((TURN * 4.8 * at) / rate))
    })
    const buffer = new AudioBuffer({ length: samples.length, sampleRate: rate })
    buffer.copyToChannel(shaped, 0)
    return buffer
  }

  function start(context: BaseAudioContext, buffer: AudioBuffer, at = 0) {
    const source = new AudioBufferSourceNode(context, { buffer })
    source.start(at)
    return source
  }
  // For low and high passes Web Audio takes Q in decibels, and -3 gives a flat response without a
  // peak at the corner.
  const filter = (context: BaseAudioContext, type: BiquadFilterType, frequency: number, gain = 0, Q = 0.9) =>
    new BiquadFilterNode(context, { type, frequency, gain, Q: type.endsWith('pass') ? -3 : Q })

  function playPart({ instrument, notes }: Performance['parts'][number]): Promise<AudioBuffer> {
    const context = new OfflineAudioContext(1, length, rate)
    const bus = new GainNode(context)
    const body = (instrument.body ?? []).map(([hertz, gain]) => filter(context, 'peaking', hertz, gain))
    body.reduce<AudioNode>((from, to) => from.connect(to), bus).connect(context.destination)
    for (const { at, length: held, pitch, force } of notes) {
      // A note that is struck again ends the earlier one.
      const again = pitch ? notes.filter(other => other.pitch === pitch && other.at > at + 0.03) : []
      // A note at 1 second held for 2 ends at 1.5 if the same pitch is struck again there. Drum
      // strokes do not cut each other.
      const until = Math.min(at + held, ...again.map(other => other.at))
      const envelope = new GainNode(context, { gain: force ** 1.6 })
      envelope.gain.setTargetAtTime(0, until, instrument.release)
      // Seven release times let the fade reach e^-7, about 0.001, before the samples run out, so
      // that no click ends the note.
      const sound = soundOf(instrument, pitch, force, until - at + instrument.release * 7)
      start(context, sound, at).connect(envelope).connect(bus)
    }
    return context.startRendering()
  }

  /** The integrated loudness (LUFS): K-weighted and gated, in blocks of 0.4 seconds. */
  async function loudnessOf(sound: AudioBuffer): Promise<number> {
    const context = new OfflineAudioContext(sound.numberOfChannels, length, rate)
    const shelf = filter(context, 'highshelf', 1500, 4)
    start(context, sound)
      .connect(shelf)
      .connect(filter(context, 'highpass', 55))
      .connect(context.destination)
    const weighted = await context.startRendering()
    const block = 0.4 * rate
    const powers = new Float32Array(Math.ceil(length / block))
    for (let channel = 0; channel < weighted.numberOfChannels; channel++)
      for (const [at, sample] of weighted.getChannelData(channel).entries())
        add(powers, Math.floor(at / block), sample ** 2 / block)
    const meanAbove = (least: number) => {
      const counted = powers.filter(power => power > least)
      return counted.reduce((sum, power) => sum + power, 0) / counted.length
    }
    // The inner call averages the blocks that are not near silence. A tenth of that, 10 decibels
    // lower, is the limit for the outer call, so pauses do not pull the result down.
    return 10 * Math.log10(meanAbove(meanAbove(1e-7) / 10)) - 0.69
  }

  /** An impulse response for reverb: decaying noise that gets duller. */
  function echoOfRoom(time: number): AudioBuffer {
    const echo = new AudioBuffer({ numberOfChannels: 2, length: Math.round(time * rate), sampleRate: rate })
    for (const channel of [0, 1]) {
      const samples = echo.getChannelData(channel)
      let low = 0
      for (let at = Math.round(0.018 * rate); at < samples.length; at++) {
        low += (0.08 + 0.6 * Math.exp((-4 * at) / samples.length)) * (random() - low)
        samples[at] = low * Math.exp((-6.5 * at) / samples.length)
      }
      // Both channels are brought to an energy of 1, so the strength of the reverb depends on
      // `room[1]` and not on how long it rings. The convolver's own normalisation is off for this
      // reason.
      const size = Math.sqrt(samples.reduce((sum, sample) => sum + sample ** 2, 0))
      samples.set(samples.map(sample => sample / size))
    }
    return echo
  }

  const desk = new OfflineAudioContext(2, length, rate)
  const master = new GainNode(desk)
  // A ramp runs from the event before it, so setting 1 here keeps the fade from starting at time
  // 0. `seconds` must be at least 1.8, as event times cannot be negative.
  master.gain.setValueAtTime(1, seconds - 1.8).linearRampToValueAtTime(0, seconds - 0.05)
  master.connect(filter(desk, 'highpass', 35)).connect(desk.destination)
  // The bass stays out of the room, where it would only boom.
  const send = filter(desk, 'highpass', 240)
  const echo = new ConvolverNode(desk, { buffer: echoOfRoom(room[0]), disableNormalization: true })
  send
    .connect(echo)
    .connect(new GainNode(desk, { gain: room[1] }))
    .connect(master)
  for (const part of parts) {
    const sound = await playPart(part)
    // With a target of -16, a level of -3 and a measured -25, the fader adds 6 decibels, which
    // about doubles the samples.
    const fader = new GainNode(desk, { gain: gainOf(loudness + part.level - (await loudnessOf(sound))) })
    const placed = start(desk, sound)
      .connect(fader)
      .connect(new StereoPannerNode(desk, { pan: part.pan }))
    placed.connect(master)
    placed.connect(send)
  }
  const mix = await desk.startRendering()

  const gain = gainOf(loudness - (await loudnessOf(mix)))
  const sides = [mix.getChannelData(0), mix.getChannelData(1)]
  // Even places take the left channel and odd ones the right: place 5 is frame 2 on the right.
  const both = Float32Array.from({ length: length * 2 }, (_, at) => (sides[at % 2]?.[at >> 1] ?? 0) * gain)
  const bytes = new Uint8Array(both.buffer)
  let text = ''
  // Each byte becomes an argument of the call and engines limit their number, hence the slices.
  for (let at = 0; at < bytes.length; at += 8192) text += String.fromCharCode(...bytes.subarray(at, at + 8192))
  return btoa(text)
}
