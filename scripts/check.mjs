// npm run check: what should hold after every edit.
import { installPackages } from './setup.mjs'

installPackages()
const { all, checks } = await import('./steps.mjs')
await all(...checks)
