// npm run check: lints, checks the types and runs the unit tests.
import { setUp } from './setup.mjs'

setUp('checks')
const { all, checks } = await import('./steps.mjs')
await all(...checks)
