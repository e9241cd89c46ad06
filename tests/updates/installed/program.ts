/*
 * Starts the program from this folder on the simulated system.
 */
import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { runProgram } from '#start/run.ts'
import { standIn } from './system.ts'

void runProgram(dirname(fileURLToPath(import.meta.url)), standIn)
