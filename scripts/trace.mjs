// node scripts/trace.mjs [file]: translates a page's stack trace, from a file or standard input, to the source files.
// It needs a build of the commit that the user runs, since the scripts' names contain a hash of their content.
// `npm start` has a build of its own, which `MORVIA_DIST=dist-start` reads.
import { readFileSync } from 'node:fs'
import { readTrace } from './maps.mjs'

process.stdout.write(readTrace(readFileSync(process.argv[2] ?? 0, 'utf8')))
