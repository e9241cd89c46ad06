// npm test: all checks and tests. The program is built during the checks, then the tests in a browser start.
import { setUp } from './setup.mjs'

setUp('tests')
const [{ checks, succeed }, { buildAll }] = await Promise.all([import('./steps.mjs'), import('./build.mjs')])
const checked = succeed(...checks)
await buildAll()
const played = await succeed(['vitest', 'run', '--project', 'program'])
if (!(await checked) || !played) process.exit(1)
