// npm test: everything. The program is built while it is checked, and clicked through as soon as it is there.
import { setUp } from './setup.mjs'

setUp('tests')
const [{ checks, succeed }, { buildAll }] = await Promise.all([import('./steps.mjs'), import('./build.mjs')])
const checked = succeed(...checks)
await buildAll()
const played = await succeed(['vitest', 'run', '--project', 'program'])
if (!(await checked) || !played) process.exit(1)
