// npm test: everything. The program is built while it is checked, then clicked through.
import { setUp } from './setup.mjs'

setUp('tests')
const [{ all, checks }, { buildAll }] = await Promise.all([import('./steps.mjs'), import('./build.mjs')])
await Promise.all([all(...checks), buildAll()])
await all(['vitest', 'run', '--project', 'program'])
