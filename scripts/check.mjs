// npm run check: lints, checks the types and runs the unit tests.
import { installPackages } from './setup.mjs'

installPackages()
const { all, checks } = await import('./steps.mjs')
await all(...checks)
