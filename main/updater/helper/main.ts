import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { thisSystem } from '../system.ts'
import { runHelper } from './index.ts'

/** The update helper as it ships: this file lies in `updater/`, beside the release configuration. */
runHelper({ system: thisSystem, files: dirname(dirname(fileURLToPath(import.meta.url))), process })
