import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { thisSystem } from '#main/updater/system.ts'
import { runProgram } from './run.ts'

/** The entry of the built program, in the folder with all its files. */
void runProgram(dirname(fileURLToPath(import.meta.url)), thisSystem)
