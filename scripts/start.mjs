// npm start: the program with a local cloud beside it.
import { installChromium, installPackages, runBuilt } from './setup.mjs'

installPackages()
installChromium({ visible: true })
const { buildAll } = await import('./build.mjs')
await buildAll()
await runBuilt('develop')
