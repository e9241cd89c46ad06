import { cpus, release, totalmem } from 'node:os'
import { basename } from 'node:path'
import { mb, type Rows } from './measures.ts'

/**
 * npm run bench -- [subjects]: figures to read and to keep, each beside its measure in the same run. They never fail a
 * build. A subject is a file in tests/bench that exports `rows`.
 */
const files = import.meta.glob<{ rows(): Promise<Rows> }>('../bench/*.ts')
const subjects = new Map(Object.entries(files).map(([path, load]) => [basename(path, '.ts'), load]))
const named = process.argv.slice(2)

console.log(
  `${cpus().length} × ${cpus()[0]?.model}, ${mb(totalmem())}, ${process.platform} ${release()}, Node ${process.version}`,
)
for (const subject of named.length > 0 ? named : subjects.keys()) {
  const load = subjects.get(subject)
  if (!load) {
    console.error(`No subject is called ${subject}. There are: ${[...subjects.keys()].join(', ')}`)
    process.exit(1)
  }
  const { rows } = await load()
  console.log(subject)
  console.table(await rows(), ['measured', 'beside', 'ratio', 'aim'])
}
process.exit(0)
