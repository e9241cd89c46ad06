/** A sound as the sum of what rings in it. Times are seconds, pitches hertz. */
export type Instrument = {
  /** A string: how fast its overtones get weaker, where it is plucked or struck, and how far stiffness stretches them. */
  string?: { tilt: number; at: number; stiff: number }
  /** Anything else that rings: ratio to the note (hertz in a drum), strength and decay of each mode. */
  modes?: readonly (readonly [ratio: number, strength: number, decay: number])[]
  /** Decay of a string's middle C, and how much faster each kilohertz dies. */
  decay?: number
  damping?: number
  /** Above this a note of middling force has little; a harder one is brighter. */
  bright?: number
  /** A second string beside the first, in cents. */
  beating?: number
  /** The finger, hammer or stick, and all of a drum that isn't pitch. */
  noise?: { strength: number; rise?: number; decay: number; from: number; to: number }
  /** A drum's skin starts this much higher. */
  bend?: number
  /** A pickup or an amplifier that is driven beyond what it can follow. */
  drive?: number
  tremolo?: number
  attack?: number
  release: number
  /** The resonances of its body: hertz and decibels. */
  body?: readonly (readonly [hertz: number, gain: number])[]
}

const knock = (strength: number, to: number) => ({ strength, decay: 0.012, from: 120, to })
/** Many modes without a common pitch. */
const metal = (lowest: number, decay: number) =>
  Array.from({ length: 70 }, (_, n) => [lowest + n * 131 + ((n * n * 73) % 127), 0.03, decay / (1 + n / 50)] as const)

// biome-ignore format: a table
export const instruments = {
  piano: { string: { tilt: 1.25, at: 0.122, stiff: 3e-4 }, decay: 2.4, damping: 0.55, bright: 1900, beating: 1.6, noise: knock(0.25, 1400), release: 0.09 },
  feltPiano: { string: { tilt: 1.2, at: 0.13, stiff: 2.5e-4 }, decay: 2.8, damping: 0.7, bright: 1050, beating: 1.3, noise: knock(0.3, 600), attack: 0.006, release: 0.22 },
  nylon: { string: { tilt: 1.2, at: 0.19, stiff: 2e-5 }, decay: 1.1, damping: 2.2, bright: 2300, beating: 0.7, noise: knock(0.3, 1800), release: 0.05, body: [[200, 4], [420, 2]] },
  steel: { string: { tilt: 1.2, at: 0.14, stiff: 5e-5 }, decay: 1.6, damping: 0.95, bright: 4200, beating: 1, noise: knock(0.35, 4500), release: 0.07, body: [[190, 3], [800, -3], [2800, 2]] },
  jazzGuitar: { string: { tilt: 0.9, at: 0.23, stiff: 4e-5 }, decay: 1.4, damping: 1.5, bright: 1700, beating: 0.5, noise: knock(0.25, 2200), drive: 0.5, release: 0.04 },
  rockGuitar: { string: { tilt: 0.9, at: 0.17, stiff: 2e-5 }, decay: 1.7, damping: 1.2, bright: 2400, beating: 2, noise: knock(0.2, 3000), drive: 2.4, release: 0.035, body: [[1500, 2], [6500, -10]] },
  harp: { string: { tilt: 1.5, at: 0.37, stiff: 1e-5 }, decay: 1.7, damping: 1.5, bright: 2600, beating: 0.8, noise: knock(0.12, 1200), release: 0.5 },
  synthPluck: { string: { tilt: 1, at: 0.09, stiff: 0 }, decay: 0.9, damping: 4, bright: 3600, beating: 9, release: 0.1 },
  strings: { string: { tilt: 1.15, at: 0.11, stiff: 0 }, decay: 30, damping: 0, bright: 1200, beating: 8, attack: 0.7, release: 0.45 },
  uprightBass: { string: { tilt: 1.25, at: 0.24, stiff: 8e-5 }, decay: 0.55, damping: 7, bright: 700, noise: knock(0.4, 500), attack: 0.007, release: 0.05 },
  electricBass: { string: { tilt: 1, at: 0.18, stiff: 6e-5 }, decay: 0.9, damping: 4, bright: 950, noise: knock(0.2, 1500), drive: 0.7, release: 0.03 },
  electricPiano: { modes: [[1, 1, 1.9], [2, 0.42, 0.9], [3, 0.2, 0.5], [4, 0.09, 0.3], [5, 0.05, 0.2], [7.02, 0.14, 0.09], [14.1, 0.08, 0.03]], bright: 3600, beating: 2.5, noise: knock(0.12, 900), drive: 0.9, tremolo: 0.14, release: 0.06 },
  organ: { modes: [[1, 1, 20], [2, 0.7, 20], [3, 0.55, 20], [3, 0.6, 0.15], [4, 0.3, 20], [6, 0.14, 20], [8, 0.1, 20]], bright: 5000, beating: 6, noise: knock(0.25, 3500), drive: 0.6, tremolo: 0.1, release: 0.025 },
  vibraphone: { modes: [[1, 1, 1.7], [2, 0.05, 0.7], [4, 0.42, 0.42], [9.9, 0.18, 0.1]], bright: 4500, noise: knock(0.2, 2000), tremolo: 0.2, release: 0.2 },
  celesta: { modes: [[1, 1, 1.5], [2, 0.2, 0.8], [3, 0.09, 0.5], [4.02, 0.16, 0.25], [6.27, 0.07, 0.08]], bright: 5000, beating: 2, noise: knock(0.15, 2500), release: 0.6 },

  kick: { modes: [[54, 1, 0.11], [108, 0.25, 0.04]], bend: 1.5, noise: knock(0.35, 2500), release: 0.1 },
  snare: { modes: [[186, 0.5, 0.05], [332, 0.25, 0.035]], bend: 0.2, noise: { strength: 1.5, decay: 0.065, from: 900, to: 7000 }, release: 0.1 },
  brush: { modes: [[190, 0.1, 0.04]], noise: { strength: 1, rise: 0.008, decay: 0.085, from: 1200, to: 6000 }, release: 0.1 },
  rim: { modes: [[470, 0.7, 0.016], [1180, 0.6, 0.012], [1790, 0.4, 0.009]], noise: knock(0.6, 5000), release: 0.1 },
  hat: { modes: metal(4300, 0.035), noise: { strength: 0.8, decay: 0.026, from: 6000, to: 12000 }, release: 0.1 },
  shaker: { noise: { strength: 1, rise: 0.014, decay: 0.03, from: 4500, to: 9500 }, release: 0.1 },
  ride: { modes: metal(2500, 0.6), noise: { strength: 0.25, decay: 0.16, from: 5000, to: 11000 }, release: 0.6 },
} as const satisfies Record<string, Instrument>

export type InstrumentName = keyof typeof instruments
