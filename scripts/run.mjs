// npm run shot, bench, soak, pictures: builds and runs the tool that the first argument names.
import { runBuilt, setUp } from './setup.mjs'

setUp('tools')
const { buildAll } = await import('./build.mjs')
await buildAll()
const [, , tool] = process.argv
process.argv.splice(2, 1)
await runBuilt(tool)
