// npm start: the program with a local cloud beside it.
import { installChromium, installPackages } from './setup.mjs'

installPackages()
installChromium()
const { buildAll } = await import('./build.mjs')
await buildAll()
await import('../dist/develop.js')
