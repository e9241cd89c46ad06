import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { runHelper } from '#main/updater/helper/index.ts'
import { runInstaller } from './installer.ts'
import { standIn } from './system.ts'

/** The update helper. With arguments it acts as the Windows installer. */
const [, , file, ...options] = process.argv
if (file) runInstaller(file, options)
else runHelper({ system: standIn, files: dirname(dirname(fileURLToPath(import.meta.url))), process })
