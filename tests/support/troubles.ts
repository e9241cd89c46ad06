import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Numbers between 0 and 1 that are the same for the same seed. */
export function randomFrom(seed: number) {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

/** Where is asked what became of something. */
export const questions = [
  ...['/v1/jobs/by-key/<key>', '/v1/jobs/<id>', '/v1/text/requests/<key>', '/v1/assets/<id>/media'],
  '/v1/creation/projects/<id>',
]

/** What can go wrong with any request. */
export const troubles = [
  { do: 'lose', when: 'before' },
  { do: 'lose', when: 'after' },
  { do: 'answer', when: 'before', status: 503 },
  { do: 'answer', when: 'after', status: 500 },
  { do: 'answer', when: 'after', status: 502, body: '<html>Bad gateway</html>' },
  { do: 'delay', ms: 300 },
  { do: 'delay', ms: 1500 },
] as const

/** After the work was done no honest cloud says that it refuses. */
export const refusals = [
  { do: 'answer', when: 'before', status: 422, body: { detail: '内容未通过审核' } },
  { do: 'answer', when: 'before', status: 429 },
] as const

/** What power cuts, virus scanners and old disks leave of a file; null takes it away. */
const kinds: Readonly<Record<string, (content: Buffer) => Buffer | null>> = {
  gone: () => null,
  empty: () => Buffer.alloc(0),
  'cut in half': content => content.subarray(0, content.length >> 1),
  'full of zeros': content => Buffer.alloc(content.length),
  noise: content => content.map(byte => (byte * 167 + 91) % 256) as Buffer,
}

/** The files that were in use last are the ones that a loss would show in. */
const MOST_FILES = 4

/** Files of which the program keeps two, as long as both say the same. */
function twins(folder: string): string[] {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).map(name => join(folder, name))
  const twice = files.filter(path => {
    try {
      // Most files have none: read first, it spares the rest of the browser's profile.
      const copy = readFileSync(`${path}.bak`)
      return copy.equals(readFileSync(path))
    } catch {
      return false
    }
  })
  const writtenAt = (path: string) => statSync(path).mtimeMs
  return twice.sort((a, b) => writtenAt(b) - writtenAt(a)).slice(0, MOST_FILES)
}

/**
 * Between two lives of the program: damages one of two copies somewhere below `folder`, or all files of one `set`, which
 * the program can do without. Answers what it did.
 */
export function damageStore(folder: string, random: () => number, sets: readonly (readonly string[])[] = []): string {
  const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]
  const copies = twins(folder).flatMap(path => [[path], [`${path}.bak`]])
  const whole = sets.map(set => set.map(name => join(folder, name))).filter(set => set.every(existsSync))
  const paths = oneOf([...copies, ...whole]) ?? []
  const [kind = '', spoil] = oneOf(Object.entries(kinds)) ?? []
  for (const path of paths) {
    const left = spoil?.(readFileSync(path))
    if (left) writeFileSync(path, left)
    else rmSync(path)
  }
  return paths.length > 0 ? `${paths.join(' and ')}: ${kind}` : 'nothing to damage'
}
