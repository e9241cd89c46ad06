import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { thisSystem } from '#main/updater/system.ts'
import { runProgram } from './run.ts'

/** The built program: this file lies beside everything that ships with it. */
await runProgram(dirname(fileURLToPath(import.meta.url)), thisSystem)
