// npm run shot, bench, soak, pictures: a built tool with the arguments that follow its name.
import { runBuilt, setUp } from './setup.mjs'

setUp('tools')
const { buildAll } = await import('./build.mjs')
await buildAll()
const [, , tool] = process.argv
process.argv.splice(2, 1)
await runBuilt(tool)
