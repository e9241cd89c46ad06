// node scripts/trace.mjs [file]: a stack trace of the pages, from a file or the standard input, as places in the source.
// The names of scripts hold a hash of their content: a trace is read by a build of the commit that the user runs.
import { readFileSync } from 'node:fs'
import { readTrace } from './maps.mjs'

process.stdout.write(readTrace(readFileSync(process.argv[2] ?? 0, 'utf8')))
