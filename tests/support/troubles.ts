import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** A seeded random number generator. */
export function randomFrom(seed: number) {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

/** The paths of queries for the state of an order. */
export const questions = [
  ...['/v1/jobs/by-key/<key>', '/v1/jobs/<id>', '/v1/text/requests/<key>', '/v1/assets/<id>/media'],
  '/v1/creation/projects/<id>',
]

const page = '<html><title>Sign in to this network</title></html>'

/** Temporary failures that can happen to any request. */
export const troubles = [
  { do: 'lose', when: 'before' },
  { do: 'lose', when: 'after' },
  { do: 'answer', when: 'before', status: 503 },
  { do: 'answer', when: 'after', status: 500 },
  { do: 'answer', when: 'after', status: 502, body: '<html>Bad gateway</html>' },
  { do: 'delay', ms: 300 },
  { do: 'delay', ms: 1500 },
  // What gateways and portals answer in place of the cloud.
  { do: 'answer', when: 'after', status: 200, body: page },
  { do: 'answer', when: 'after', status: 200, body: '' },
  { do: 'answer', when: 'before', status: 403, body: page },
  { do: 'answer', when: 'before', status: 404, body: page },
  { do: 'answer', when: 'after', status: 404, body: page },
  { do: 'answer', when: 'after', status: 404, body: { message: 'no Route matched with those values' } },
  { do: 'answer', when: 'before', status: 429, body: page },
] as const

/** Refusals, which the cloud only sends before it has done the work. */
export const refusals = [
  { do: 'answer', when: 'before', status: 422, body: { detail: '内容未通过审核' } },
  { do: 'answer', when: 'before', status: 429 },
] as const

/** Kinds of damage by power cuts, virus scanners and old disks; null removes the file. */
const kinds: Readonly<Record<string, (content: Buffer) => Buffer | null>> = {
  gone: () => null,
  empty: () => Buffer.alloc(0),
  'cut in half': content => content.subarray(0, content.length >> 1),
  'full of zeros': content => Buffer.alloc(content.length),
  noise: content => content.map(byte => (byte * 167 + 91) % 256) as Buffer,
}

/** Only the latest files are damaged, since a loss would show there. */
const MOST_FILES = 4

/** Finds the latest files that have an identical backup copy. */
function twins(folder: string): string[] {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).map(name => join(folder, name))
  const twice = files.filter(path => {
    try {
      // The copy first: most files of the browser's profile have none, and needn't be read.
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
 * Damages a random file below `folder` between two runs of the program: one of two copies, or all files of one of the
 * `sets`, which the program can restore. Returns a description.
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
