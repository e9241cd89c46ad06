// node scripts/pictures.mjs: takes the README's pictures.
import { root, setUp } from './setup.mjs'

setUp('tools')
const [{ buildAll }, { runnerImport }] = await Promise.all([import('./build.mjs'), import('vite')])
await buildAll()
process.chdir(root)
await runnerImport('./tests/tools/readme.ts', { configFile: false, root })
// Ends the process even if something the tool left open would keep Node running.
process.exit(0)
