import { createHash } from 'node:crypto'
import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** Test files that run for long though they are short, the longest first. */
const LONG = [
  'updates/install',
  'helper/media',
  'console/busy-minute',
  'articles/generating',
  'updates/resources',
  'creation/soak',
  'console/shell',
].map(name => `/tests/${name}.test.ts`)

/**
 * A long file that starts last keeps one worker busy while the others have nothing left to do. On a fresh checkout the test
 * runner knows sizes only. With `--sequence.seed` each seed has an order of its own, to find tests that lean on others.
 */
export class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const { seed } = this.ctx.config.sequence
    const sorted = await super.sort(files)
    const rank = ({ moduleId }: TestSpecification) => {
      const place = LONG.findIndex(name => moduleId.endsWith(name))
      return place < 0 ? LONG.length : place
    }
    if (seed === undefined) return sorted.sort((a, b) => rank(a) - rank(b))
    const lot = ({ moduleId }: TestSpecification) => createHash('sha1').update(`${seed} ${moduleId}`).digest('hex')
    return sorted.sort((a, b) => (lot(a) < lot(b) ? -1 : 1))
  }
}
