import { open, readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { runWindowsInstaller } from '#main/updater/helper/index.ts'
import { writeAtomic } from '#platform/node/index.ts'

/** Tests without a window that run under Wine. The arguments are an installer and its target folder. */
const [installer = '', folder = ''] = process.argv.slice(2)

const file = join(dirname(installer), '草稿 一.json')
await writeAtomic(file, 'old')
const reader = await open(file)
const writing = writeAtomic(file, 'new')
await wait(300)
await reader.close()
await writing
if ((await readFile(file, 'utf8')) !== 'new') throw new Error('The file was not replaced')

await runWindowsInstaller(installer, folder)
await readFile(join(folder, '版本.txt'))
