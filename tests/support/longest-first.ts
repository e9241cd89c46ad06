import { createHash } from 'node:crypto'
import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** Small test files that take long, the longest first. */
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
 * Starts the slowest test files first, so that none keeps one worker busy at the end while the others are idle. By
 * itself the test runner sorts by file size on a fresh checkout. `--sequence.seed` shuffles the files, to find tests
 * that depend on others.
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
