import type { Piece } from './score.ts'

/** The built-in tracks by their slug. score.ts says how they are written. */
// biome-ignore format: a table
export const pieces: Record<string, Piece> = {
  // F major. The guitar's two-bar figure against the clave; the tune arrives ahead of the beat.
  'bossa-nova': {
    tempo: 132, centre: 61, room: [1.5, 0.2],
    chords: `Fmaj9 | Gm9 C13 | Fmaj9 | Dm9 | Gm9 | C13 | Am7 | D7b9 | Gm9 | C13 |
      Bbmaj9 | Eb9 | Am7 | Dm9 | Gm9 | C13 | Am7 D7b9 | Gm9 C13 | F69`,
    parts: [
      { plays: 'vibraphone', level: 0, pan: 0.15, from: 2, melody: `
        . a4 c5 e5 - - d5 c5 | - - a4 - - - . . | . bb4 d5 f5 - - e5 d5 | - - a4 - g4 - . . |
        . c5 e5 g5 - - e5 c5 | eb5 - - c5 - a4 f#4 - | a4 - - bb4 - d5 - a4 | - - - - . . . . |
        . d5 f5 a5 - - g5 f5 | g5 - - f5 - db5 - - | e5 - - c5 - e5 g5 e5 | - - - - . d5 e5 f5 |
        a5 - - f5 - d5 - bb4 | a4 - - d5 - - e5 - | c5 - - e5 eb5 - c5 a4 | bb4 - d5 - e5 - g5 - | f5` },
      { plays: 'nylon', level: -2, pan: -0.3, pattern: 'X-x-.x-N|-x-.X-x.' },
      { plays: 'uprightBass', level: -4, pattern: 'R--FF--F|R--RF--A' },
      { plays: 'rim', level: -17, pan: 0.25, from: 2, pattern: 'X..x..X.|..X..x..' },
      { plays: 'shaker', level: -19, pan: 0.45, pattern: 'XxxXXxxX' },
      { plays: 'kick', level: -16, from: 2, pattern: 'X..xX..x' },
    ],
  },
  // C major. A piano song over a falling bass; strings join for the answer, and the minor fourth brings it home.
  'next-to-you': {
    tempo: 78, centre: 60, slows: 0.16, room: [2.2, 0.3],
    chords: 'Cadd9 | Cadd9 | G/B | Am7 | Em7 | Fmaj9 | C/E | Dm7 | G7sus G7 | Fmaj9 Fm6 | Dm7 G7sus | Cadd9',
    parts: [
      { plays: 'piano', level: 0, pan: 0.1, melody: `
        . . . . . . g4 c5 | e5 - - d5 e5 - g5 - | d5 - - - . . g4 b4 | c5 - - b4 c5 - e5 - | b4 - - - . . e5 g5 |
        a5 - - g5 a5 - c6 - | g5 - - e5 c5 - d5 e5 | f5 - e5 - d5 - a4 - | c5 - - - b4 - - d5 |
        e5 - g5 - f5 - d5 c5 | a4 - c5 - d5 - - - | c5` },
      { plays: 'feltPiano', level: -3, pan: -0.15, low: 40, rings: true, pattern: 'RF23R321|RF13R232' },
      { plays: 'strings', level: -11, pan: 0.3, from: 3, rings: true, pattern: 'X-' },
      { plays: 'uprightBass', level: -9, from: 5, pattern: 'R-R-' },
      { plays: 'shaker', level: -25, pan: -0.4, from: 5, pattern: 'xxXxxxXx' },
    ],
  },
  // D major in three, with a raised fourth. The harp ripples; a few bell notes fall on it.
  'mirror-lake': {
    tempo: 68, beats: 3, centre: 63, slows: 0.18, room: [3.6, 0.5],
    chords: 'Dmaj9 | E/D | Dmaj9 | E/D | Bm7 | Gmaj9 | D/F# | Em9 | Gmaj9 | F#m7 | Em9 | A9sus | Dadd9',
    parts: [
      { plays: 'celesta', level: -1, pan: 0.25, from: 1, melody: `
        . . . . b4 e5 | f#5 - - - a5 - | g#5 - - e5 b4 - | d5 - - - f#5 - | a5 - - - - - | . . f#5 a5 d6 - |
        b5 - - - f#5 e5 | a5 - - b5 f#5 - | e5 - - - c#5 - | d5 - f#5 - b4 - | e5 - - - - - | d5` },
      { plays: 'harp', level: 0, pan: -0.25, low: 42, rings: true, pattern: 'RF1343|RF2432' },
      { plays: 'strings', level: -9, pan: 0.1, rings: true, pattern: 'X' },
    ],
  },
  // A minor, coming to rest in C. A muted piano alone, with room between its phrases.
  'contemplation-0': {
    tempo: 62, centre: 59, slows: 0.2, room: [3, 0.4],
    chords: 'Am7 | Fmaj9 | Cadd9 | G6 | Dm7 | Am7 | Fmaj9 | G7sus G | Cadd9',
    parts: [
      { plays: 'feltPiano', level: 0, pan: 0.15, melody: `
        . . e5 - b4 - c5 - | a4 - - - - - . . | . . e5 - d5 - g5 - | e5 - - - - d5 b4 - |
        . . f5 - e5 - a5 - | g5 - - e5 c5 - - - | . a4 c5 e5 g5 - e5 - | d5 - c5 - b4 - d5 - | c5` },
      { plays: 'feltPiano', level: -1.5, pan: -0.2, low: 38, rings: true, pattern: 'RFx...2.|RF23..x.' },
      { plays: 'strings', level: -15, from: 4, rings: true, pattern: 'X-' },
    ],
  },
  // G major. One guitar picks over an alternating thumb, a second has the tune, a third strums the second half.
  revelation: {
    tempo: 104, centre: 62, slows: 0.1, room: [1.6, 0.22],
    chords: `Gadd9 | Cadd9 | Gadd9 | D/F# | Em7 | Cadd9 | Gadd9 | Am7 | Dsus D |
      Cadd9 | D | Bm7 Em7 | Am7 | Cadd9 Dsus | Gadd9`,
    parts: [
      { plays: 'steel', level: 0, pan: 0.2, from: 1, melody: `
        . . . . . d4 g4 a4 | b4 - d5 - b4 a4 g4 a4 | - - - - . d4 f#4 a4 | g4 - b4 - e5 - d5 b4 | g4 - - - . e4 g4 a4 |
        b4 - d5 - g5 - d5 b4 | c5 - e5 - c5 b4 a4 g4 | a4 - - - . a4 b4 d5 |
        e5 - - g5 - e5 d5 e5 | f#5 - - a5 - f#5 e5 d5 | f#5 - d5 b4 e5 - - d5 | c5 - e5 - a4 - b4 c5 | e5 - d5 - a4 - - - | g4` },
      { plays: 'steel', level: -2, pan: -0.35, low: 40, rings: true, pattern: 'R3F2R4F2|R2F4R3F.' },
      { plays: 'nylon', level: -9, pan: 0.5, from: 9, pattern: 'D-Du-uDu' },
      { plays: 'uprightBass', level: -8, from: 2, pattern: 'R--RR---' },
      { plays: 'shaker', level: -21, pan: -0.2, from: 6, pattern: 'xxXxxxXx' },
    ],
  },
  // B flat. A piano trio: walking bass, brushes, and a turnaround before the ending.
  'jazz-1': {
    tempo: 116, swing: [0.5, 0.65], centre: 59, slows: 0.12, room: [1.4, 0.2],
    chords: `Bbmaj9 | G7b9 | Cm9 | F13 | Dm7 | G7b9 | Cm7 | F13 |
      Fm9 Bb13 | Ebmaj9 | Ab9 | Dm7 G7b9 | Cm9 | F13 | Dm7 G7b9 | Cm7 F13 | Bb69`,
    parts: [
      { plays: 'piano', level: 0, pan: 0.1, melody: `
        . f4 bb4 d5 f5 - d5 f5 | - - d5 b4 ab4 - . . | . g4 bb4 d5 eb5 - g5 d5 | - - - - . . c5 c#5 |
        d5 f5 a5 f5 c5 - d5 f5 | ab5 - g5 f5 d5 b4 ab4 g4 | eb5 - - d5 - bb4 g4 a4 | - - - - . . . . |
        . c5 eb5 g5 - f5 d5 c5 | bb4 - d5 - g5 - - f5 | gb5 - f5 eb5 c5 - bb4 c5 | a4 - c5 d5 f5 - d5 b4 |
        c5 eb5 g5 bb5 - - g5 eb5 | d5 - - c5 - . . . | . f5 - d5 f5 ab5 g5 f5 | eb5 - g4 bb4 d5 - c5 - | bb4` },
      { plays: 'piano', level: -5, pan: -0.2, pattern: 'X-.x-...|.x-..x-.|X--..x-.|..x-...N|--.x-...|X-.x-...|.x-.X--.|X--.x-..' },
      { plays: 'uprightBass', level: -3, pattern: 'RTRA|RFTA|RFRA|ROFA' },
      { plays: 'ride', level: -16, pan: 0.35, pattern: 'x.Xxx.Xx' },
      { plays: 'brush', level: -18, pan: -0.25, pattern: '..X...X.|..X..xX.' },
    ],
  },
  // E dorian, opening into G. Electric piano in lightly swung sixteenths.
  'basically-not-fusion-jazz': {
    tempo: 98, swing: [0.25, 0.57], centre: 61, room: [1.5, 0.2],
    chords: 'Em9 | Em9 | A13 | Em9 | A13 | Cmaj9 | Bm7 | Am7 | B7b9 | Em9 | A13 | Cmaj9 Bm7 | Am7 D9sus | Gmaj9',
    parts: [
      { plays: 'electricPiano', level: 0, pan: 0.2, from: 1, melody: `
        . . b4 d5 e5 - g5 - . f#5 - d5 e5 - - - | . . . . c#5 - e5 f#5 - - e5 - b4 - . . |
        . . b4 d5 e5 - g5 - . a5 - g5 b5 - - - | a5 - f#5 - e5 - c#5 e5 - - - - . . . . |
        . . e5 g5 b5 - - g5 - - d5 - e5 - g5 - | f#5 - - d5 - - a4 - b4 - - - . . . . |
        . . c5 e5 g5 - b5 - a5 - g5 e5 - - c5 - | d#5 - - f#5 - - a5 - f#5 - d#5 c5 b4 - . . |
        . . b4 d5 e5 - g5 - . f#5 - d5 e5 - - - | . . . . c#5 - e5 f#5 - - a5 - b5 - . . |
        g5 - - e5 - - d5 - f#5 - - d5 - - b4 - | c5 - e5 - g5 - b5 - a5 - - g5 - - e5 - | d5` },
      { plays: 'electricPiano', level: -3.5, pan: -0.3, pattern: 'X--..x-...x-.x..|X-.x..x-X--..x-.' },
      { plays: 'electricBass', level: -3.5, pattern: 'R--R..O.R-.F-.A-|R--R..F.R-.O.FA-' },
      { plays: 'kick', level: -10, from: 1, pattern: 'X..x....X.x.....' },
      { plays: 'snare', level: -12, from: 1, pattern: '....X.......X...|....X..x....X..x' },
      { plays: 'hat', level: -19, pan: 0.3, pattern: 'X.x.X.xxX.x.X.xx' },
    ],
  },
  // D major. A jazz guitar whose phrases all climb, over a second one that plays four to the bar.
  'look-up': {
    tempo: 140, swing: [0.5, 0.62], centre: 59, room: [1.3, 0.18],
    chords: `D69 | Em7 A13 | D69 | Bm7 | Em7 | A13 | F#m7 | B7b9 | E9 | A13 |
      D69 | D9 | G6 | Gm6 | F#m7 | B7b9 | Em7 | A13 | F#m7 B7b9 | Em7 A13 | D69`,
    parts: [
      { plays: 'jazzGuitar', level: 0, pan: 0.2, from: 1, melody: `
        . . . . . a3 b3 d4 | f#4 - a4 b4 - a4 f#4 a4 | - - - - . f#4 a4 b4 | d5 - b4 g4 - a4 b4 c#5 | - - - - . . a4 b4 |
        c#5 - e5 c#5 - a4 f#4 a4 | c5 - b4 a4 f#4 d#4 . . | . g#4 b4 d5 f#5 - e5 d5 | e5 - - - . a3 b3 d4 |
        f#4 - a4 b4 - a4 f#4 a4 | c5 - - e5 - d5 c5 a4 | b4 - d5 e5 - - g5 e5 | - - d5 bb4 - - . . |
        . a4 c#5 e5 f#5 - e5 c#5 | d#5 - f#5 - a5 - f#5 d#5 | e5 - b4 d5 - b4 g4 f#4 | - - - - . f#4 g4 g#4 |
        a4 - c#5 e5 d#5 - c5 a4 | g4 b4 d5 b4 c#5 - e5 - | d5` },
      { plays: 'steel', level: -6, pan: -0.35, pattern: 'x-.D-.x-.D-.' },
      { plays: 'uprightBass', level: -3.5, pattern: 'RFRA|RTFA|ROFA|RFTA' },
      { plays: 'brush', level: -16, pan: 0.15, from: 2, pattern: 'x.Xxx.Xx' },
      { plays: 'hat', level: -22, pan: 0.4, pattern: '.X.X' },
    ],
  },
  // A with a flat seventh. A guitar riff, answered in a brighter second half, over organ and a backbeat.
  'done-rock-and-jazz': {
    tempo: 126, centre: 62, room: [1.1, 0.14],
    chords: `A9 | A9 | A9 | A9 | D9 | A9 | G6 | D9 | A9 | E9sus |
      F#m7 | Dadd9 | Aadd9 | E | F#m7 | Dadd9 | G6 E9sus | A69`,
    parts: [
      { plays: 'rockGuitar', level: -0.5, pan: 0.25, from: 2, melody: `
        a4 . a4 g4 e4 . g4 a4 | - - . c5 c#5 e5 . . | d5 . d5 c5 a4 . c5 d5 | e5 - c#5 a4 - - . . |
        b4 . b4 d5 - b4 g4 a4 | - - f#4 a4 c5 - a4 f#4 | a4 . a4 g4 e4 . g4 a4 | b4 - - - . b4 c#5 e5 |
        f#5 - - e5 - c#5 - e5 | - - f#5 - a4 - . . | e5 - - c#5 - b4 a4 b4 | - - - - . b4 c#5 e5 |
        f#5 - - a5 - f#5 e5 f#5 | - - e5 d5 a4 - . . | g4 b4 d5 e5 - d5 b4 - | a4` },
      { plays: 'organ', level: -6, pan: -0.35, pattern: 'X-.x..X-|.x.X--.x' },
      { plays: 'electricBass', level: -3, pattern: 'RR.ORRFO|RR.ORFOA' },
      { plays: 'kick', level: -8, pattern: 'X..xX...|X..xX..x' },
      { plays: 'snare', level: -8.5, from: 1, pattern: '..X...X.|....X.......X.xx|..X...X.|..X...X.' },
      { plays: 'hat', level: -18, pan: 0.3, pattern: 'XxXxXxXx' },
      { plays: 'ride', level: -19, pan: -0.3, from: 10, pattern: 'XxXx' },
    ],
  },
  // E flat. Starts on the fourth degree and reaches home only at the end; a steady four, octaves in the bass.
  'empty-stretch': {
    tempo: 114, centre: 62, room: [1.9, 0.25],
    chords: `Abmaj9 | Bb9sus | Abmaj9 | Bb6 | Gm7 | Cm7 | Fm7 | Bb9sus | Ebmaj9 | Bbm7 Eb9 |
      Abmaj9 | Bb6 | Gm7 | Cm7 | Fm7 | Bb9sus | Ebadd9`,
    parts: [
      { plays: 'piano', level: 0, pan: 0.1, from: 1, melody: `
        . . . . . bb4 c5 eb5 | g5 - - eb5 - c5 eb5 f5 | - - d5 - bb4 - . . | f5 - - d5 - bb4 d5 eb5 | - - - - . g4 bb4 c5 |
        ab4 - c5 eb5 - g5 - f5 | - - eb5 - c5 - eb5 f5 | g5 - - - - - . . | . f5 ab5 f5 g5 - eb5 f5 |
        g5 - - bb5 - g5 eb5 f5 | - - g5 - d5 - . . | f5 - - bb5 - f5 d5 eb5 | - - g5 - c6 - bb5 g5 |
        ab5 - - g5 - eb5 c5 eb5 | f5 - - - c5 - f5 - | eb5` },
      { plays: 'synthPluck', level: -6, pan: -0.4, pattern: '1.34.23.1.34.243' },
      { plays: 'electricPiano', level: -7, pan: 0.4, from: 2, pattern: 'X--x--x-' },
      { plays: 'strings', level: -12, from: 10, rings: true, pattern: 'X' },
      { plays: 'electricBass', level: -4, from: 2, low: 31, pattern: 'R.RORORO|R.ROR.FO' },
      { plays: 'kick', level: -9, pattern: 'XXXX' },
      { plays: 'snare', level: -13, from: 6, pattern: '.X.X' },
      { plays: 'hat', level: -19, pan: 0.25, from: 2, pattern: '.X.X.X.X' },
    ],
  },
}
