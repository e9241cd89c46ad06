import { cpus, release, totalmem } from 'node:os'
import { basename } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { isMissed, mb, type Rows } from './measures.ts'

/**
 * npm run bench -- [subjects]: performance figures, each with a baseline from the same run. They never fail a build. A
 * subject is a file in tests/bench that exports `rows`. The last lines list the missed aims and the load by other programs.
 */
const files = import.meta.glob<{ rows(): Promise<Rows> }>('../bench/*.ts')
const subjects = new Map(Object.entries(files).map(([path, load]) => [basename(path, '.ts'), load]))
const named = process.argv.slice(2)

/** The idle and total time of all cores since the machine's start, in milliseconds. */
function coreTime() {
  const times = cpus().map(core => core.times)
  const idle = times.reduce((sum, core) => sum + core.idle, 0)
  return { idle, all: times.reduce((sum, { user, nice, sys, irq }) => sum + user + nice + sys + irq, idle) }
}
function busySince(then: ReturnType<typeof coreTime>) {
  const now = coreTime()
  return `${Math.round(100 * (1 - (now.idle - then.idle) / (now.all - then.all)))} %`
}

console.log(
  `${cpus().length} × ${cpus()[0]?.model}, ${mb(totalmem())}, ${process.platform} ${release()}, Node ${process.version}`,
)
const arrived = coreTime()
await wait(2000)
const others = busySince(arrived)

const begun = coreTime()
const missed: string[] = []
for (const subject of named.length > 0 ? named : subjects.keys()) {
  const load = subjects.get(subject)
  if (!load) {
    console.error(`No subject is called ${subject}. There are: ${[...subjects.keys()].join(', ')}`)
    process.exit(1)
  }
  const { rows } = await load()
  console.log(subject)
  const found = await rows()
  console.table(found, ['measured', 'beside', 'ratio', 'aim'])
  for (const [name, row] of Object.entries(found)) {
    const { measured, ratio, aim } = row
    if (isMissed(row))
      missed.push(`missed: ${subject}, ${name}: ${measured}${ratio ? `, ratio ${ratio}` : ''} (${aim})`)
  }
}
for (const line of missed) console.log(line)
console.log(`The machine's cores were ${others} busy before this began, and ${busySince(begun)} with it.`)
process.exit(0)
