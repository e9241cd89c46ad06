// npm run package: installs the program into a folder, without an installer or disk image.
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { dist, setUp } from './setup.mjs'

setUp('tools')
const [{ buildAll }, { layOut, makeExecutable }] = await Promise.all([import('./build.mjs'), import('./installed.js')])
await buildAll()
const folder = `${dist}-package`
const executable = join(folder, 'executable')
await makeExecutable(executable)
const installed = await layOut({ folder, platform: process.platform, executable })
rmSync(executable)
console.log(installed.root)
