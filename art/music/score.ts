import { type Instrument, type InstrumentName, instruments } from './instruments.ts'

/**
 * Bars stand between `|`, and each is shared evenly among its steps; `-` holds what sounds, `.` is silence.
 * A melody's steps are notes ("f#4") with spaces between. A pattern repeats, and its steps are single signs:
 *
 *   X x   the chord, strong and light; a drum's strokes     R T F O   root, third, fifth, octave
 *   D u   the chord strummed down, and lightly up           A         a semitone below the next root
 *   N     the next chord, ahead of its time                 1 to 5    the chord's voices from below
 */
export type Part = {
  plays: InstrumentName
  melody?: string
  pattern?: string
  /** Decibels beside the other parts, whatever the instrument. */
  level: number
  pan?: number
  /** The bar in which it comes in, from 0. */
  from?: number
  /** The lowest root, as a note number. */
  low?: number
  /** Notes ring on until the chord changes. */
  rings?: boolean
}

export type Piece = {
  tempo: number
  beats?: number
  /** The length of the notes that swing, in beats, and how much of a pair the first one takes. */
  swing?: readonly [note: number, share: number]
  /** The last chord has a bar of its own, in which everybody holds one note. */
  chords: string
  /** The note around which the chords are voiced. */
  centre: number
  /** How much longer the bar before the last chord takes. */
  slows?: number
  /** Seconds that the room rings, and how much of it is heard. */
  room: readonly [seconds: number, share: number]
  parts: readonly Part[]
}

/** Seconds, a note number (0 for a drum) and a force from 0 to 1. */
export type Note = { at: number; length: number; pitch: number; force: number }
export type Performance = {
  seconds: number
  room: Piece['room']
  parts: { instrument: Instrument; level: number; pan: number; notes: Note[] }[]
}

/** Semitones above the root of the four upper voices, the third first; the root itself is the bass's. */
// biome-ignore format: a table
const qualities: Record<string, readonly number[]> = {
  '': [4, 7, 0], m: [3, 7, 0], sus: [5, 7, 0], add9: [4, 7, 0, 2], 6: [4, 7, 9, 0], 69: [4, 7, 9, 2], m6: [3, 7, 9, 0],
  maj7: [4, 7, 11, 0], maj9: [4, 7, 11, 2], m7: [3, 7, 10, 0], m9: [3, 7, 10, 2],
  7: [4, 7, 10, 0], 9: [4, 7, 10, 2], 13: [4, 9, 10, 2], '7b9': [4, 7, 10, 1], '7sus': [5, 7, 10, 0], '9sus': [5, 7, 10, 2],
}

const mod12 = (semitones: number) => ((semitones % 12) + 12) % 12
/** The lowest note of this name from `low` up. */
const above = (low: number, note: number) => low + mod12(note - low)

function semitonesOf(name: string): number {
  const natural = 'c d ef g a b'.indexOf(name.charAt(0).toLowerCase())
  return natural + (name[1] === '#' ? 1 : name[1] === 'b' ? -1 : 0)
}

function pitchOf(name: string): number {
  if (!/^[a-g][#b]?\d$/.test(name)) throw new Error(`${name} is no note`)
  return semitonesOf(name) + 12 * (Number(name.at(-1)) + 1)
}

/** The inversion nearest to the centre, so that voices move by small steps; a semitone only between inner voices. */
function voiced(tones: number[], centre: number): number[] {
  const inversions = tones.map(lowest => {
    const bottom = above(centre - 10, lowest)
    return tones.map(tone => above(bottom, tone)).sort((a, b) => a - b)
  })
  const fault = (voices: number[]) => {
    const rubs = [1, voices.length - 1].filter(index => (voices[index] ?? 0) - (voices[index - 1] ?? 0) === 1)
    return Math.abs(voices.reduce((sum, voice) => sum + voice) / voices.length - centre) + rubs.length * 6
  }
  return inversions.reduce((best, next) => (fault(next) < fault(best) ? next : best))
}

/** Every step of a text with its place and its length, in beats. */
function stepsOf(bars: string[][], beats: number) {
  const steps: { sign: string; beat: number; beats: number }[] = []
  for (const [bar, signs] of bars.entries())
    for (const [index, sign] of signs.entries()) {
      const each = beats / signs.length
      const last = steps.at(-1)
      if (sign === '-' && last) last.beats += each
      else steps.push({ sign, beat: bar * beats + index * each, beats: each })
    }
  return steps.filter(({ sign }) => sign !== '.' && sign !== '-')
}

const barsOf = (text: string, between: RegExp | string) => text.split('|').map(bar => bar.trim().split(between))

function chordsOf({ chords, centre, beats = 4 }: Piece) {
  return stepsOf(barsOf(chords, /\s+/), beats).map(step => {
    const [, name = '', quality = '', over = name] = /^([A-G][#b]?)([^/]*)(?:\/(.+))?$/.exec(step.sign) ?? []
    const tones = qualities[quality]?.map(tone => semitonesOf(name) + tone)
    if (!name || !tones) throw new Error(`${step.sign} is no chord`)
    const root = semitonesOf(name)
    return { ...step, root, bass: semitonesOf(over), third: tones[0] ?? root, voices: voiced(tones, centre) }
  })
}

/** Seconds that the last chord is given. */
const LAST_CHORD = 3.6

/** The notes of a piece as players would play them: swung, a little uneven, and louder towards two thirds of the way. */
export function perform(piece: Piece): Performance {
  const { tempo, beats = 4, swing: [swung, share] = [0.5, 0.5], slows = 0, room } = piece
  const chords = chordsOf(piece)
  const end = chords.at(-1)?.beat ?? 0
  let seed = tempo
  const uneven = () => {
    seed = (seed * 16807) % 2147483647
    return seed / 2147483647 - 0.5
  }

  function secondsAt(beat: number): number {
    const within = (beat / (2 * swung)) % 1
    const late = (share - 0.5) * 2 * Math.min(within, 1 - within) * 2 * swung
    const slowed = slows * beats * (Math.max(0, Math.min(beat, end) - end + beats) / beats) ** 2
    return 0.05 + ((beat + late + slowed) * 60) / tempo
  }

  function note(beat: number, length: number, pitch: number, force: number, delay = 0): Note {
    const at = secondsAt(beat) + delay + uneven() * 0.012
    const swell = 0.84 + 0.16 * Math.sin(Math.PI * Math.min(1, beat / end) ** 1.7)
    const seconds = beat >= end ? LAST_CHORD : secondsAt(beat + length) - secondsAt(beat)
    return { at, length: seconds, pitch, force: force * swell * (1 + uneven() * 0.14) }
  }

  function melodyOf(melody: string, from: number): Note[] {
    return stepsOf(barsOf(melody, /\s+/), beats).map(({ sign, beat, beats: length }) =>
      note(beat + from * beats, length, pitchOf(sign), 0.68 + 0.14 * Math.min(1.5, length)),
    )
  }

  function patternOf({ plays, pattern = '', from = 0, low = 33, rings }: Part): Note[] {
    const isDrum = !('bright' in instruments[plays])
    const written = barsOf(pattern, '')
    const bars = Array.from(
      { length: end / beats },
      (_, bar) => (bar < from ? [] : written[bar % written.length]) ?? [],
    )
    const lastSign = isDrum ? 'x' : /[XxDN1-5]/.test(pattern) ? 'D' : 'R'
    const last = [lastSign, ...(lastSign === 'D' && pattern.includes('R') ? ['R'] : [])]
    const steps = [...stepsOf(bars, beats), ...last.map(sign => ({ sign, beat: end, beats }))]

    return steps.flatMap(({ sign, beat, beats: held }) => {
      if (isDrum) return [note(beat, 4, 0, sign === 'X' ? 0.95 : 0.58)]
      const now = chords.findLast(each => each.beat <= beat + 1e-6)
      const next = chords.find(each => each.beat > beat + held - 1e-6) ?? now
      const chord = sign === 'N' ? (chords.find(each => each.beat > beat) ?? now) : now
      if (!chord || !next) return []
      const left = chord.beat + chord.beats - beat
      const length = rings ? left : Math.min(held * 0.94, left)
      const root = above(low, chord.bass)
      const { voices } = chord
      const pitches =
        {
          R: [root],
          T: [above(root + 1, chord.third)],
          F: [above(root + 1, chord.root + 7)],
          O: [root + 12],
          A: [above(low, next.bass) - 1],
          u: voices.slice(-3).reverse(),
        }[sign] ??
        (/\d/.test(sign) ? [voices[Number(sign) - 1] ?? (voices[Number(sign) - 1 - voices.length] ?? 0) + 12] : voices)
      const force = 'XDNR'.includes(sign) ? 0.8 : beat % 1 === 0 ? 0.68 : 0.6
      const spread = beat >= end ? 0.045 : 'Du'.includes(sign) ? 0.011 : 0.003
      return pitches.map((pitch, index) => note(beat, length, pitch, force, index * spread))
    })
  }

  return {
    seconds: secondsAt(end) + LAST_CHORD,
    room,
    parts: piece.parts.map(part => ({
      instrument: instruments[part.plays],
      level: part.level,
      pan: part.pan ?? 0,
      notes: part.melody ? melodyOf(part.melody, part.from ?? 0) : patternOf(part),
    })),
  }
}
