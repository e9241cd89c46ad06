type Tint = readonly [red: number, green: number, blue: number]
type Grade = readonly [saturation: number, tones: keyof typeof tones, shadows: Tint, lights: Tint, more?: string]

/** Tone curves: the output for black, three tones between, and white, in hundredths. */
const tones = {
  even: [0, 25, 50, 75, 100],
  crisp: [0, 21, 51, 80, 100],
  hard: [0, 14, 46, 80, 100],
  bright: [0, 30, 60, 84, 100],
  airy: [9, 38, 65, 85, 99],
  faded: [14, 29, 51, 73, 90],
  film: [7, 21, 49, 77, 93],
  deep: [0, 15, 38, 66, 93],
} as const

const none: Tint = [0, 0, 0]
const corners = 'vignette=PI/7'

/** The colour grades by number. Tints are in hundredths, too. */
const grades: Record<number, Grade> = {
  11: [1.15, 'crisp', [2, 0, -2], [5, 2, -4]],
  12: [1.1, 'bright', [-4, 0, 8], [-5, -1, 8]],
  13: [1.05, 'hard', [-9, 2, 8], [7, 0, -9]],
  14: [0.95, 'airy', [3, -3, 3], [4, -4, 2]],
  15: [0.55, 'film', [7, 2, -5], [7, 1, -11]],
  16: [1.05, 'film', [-3, -2, 12], [0, -5, 6]],
  17: [0, 'hard', none, none],
  21: [1.3, 'bright', none, [1, 1, 0]],
  22: [1.45, 'crisp', [-6, 1, 7], [-5, 0, 4]],
  23: [1.15, 'airy', [-3, -3, -1], [-1, 0, 3]],
  24: [0.9, 'even', [6, 0, 0], [8, -2, -1]],
  25: [1.25, 'crisp', [8, 1, -7], [11, 2, -13]],
  26: [0.85, 'hard', [-1, 0, 2], [-3, 0, 4]],
  27: [1.5, 'bright', [5, -2, -3], [6, -1, -6], corners],
  28: [0.85, 'bright', [-5, 0, 3], [-2, 0, 4]],
  29: [0.9, 'film', [-4, 3, 0], [6, 3, -6], corners],
  30: [0.9, 'airy', [-9, 1, 3], [-5, 1, 0]],
  31: [0.8, 'deep', [-10, 2, 10], [-7, 1, 6]],
  32: [1.15, 'film', [-7, 1, 7], [10, 0, -10]],
  33: [0.6, 'deep', [3, 0, -1], [7, 1, -3], corners],
  34: [1.2, 'hard', [-2, 2, 0], [-2, -3, -5], corners],
  35: [0.6, 'faded', [1, 1, 3], [3, 2, -3]],
}

/** The share of the shadows' tint in each of the five tones; that of the lights' tint is mirrored. */
const shares = [0.6, 1, 0.5, 0.1, 0]

/** The filters of a grade; none where there is no such grade. */
export function gradeFilter(number: unknown): string | undefined {
  const grade = typeof number === 'number' ? grades[number] : undefined
  if (!grade) return undefined
  const [saturation, tone, shadows, lights, ...more] = grade
  const curves = ([0, 1, 2] as const).map(channel => {
    const points = tones[tone].map((level, at) => {
      const tinted = level + shadows[channel] * (shares[at] ?? 0) + lights[channel] * (shares[4 - at] ?? 0)
      return `${at / 4}/${(Math.min(100, Math.max(0, tinted)) / 100).toFixed(3)}`
    })
    return `${'rgb'[channel]}='${points.join(' ')}'`
  })
  return [`hue=s=${saturation}`, ...more, `curves=${curves.join(':')}`].join(',')
}
