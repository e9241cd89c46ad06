// npm run journey -- [files]: builds the program and runs these tests in a browser.
import { setUp } from './setup.mjs'

setUp('tests')
const [{ all }, { buildAll }] = await Promise.all([import('./steps.mjs'), import('./build.mjs')])
await buildAll()
await all(['vitest', 'run', '--project', 'program', ...process.argv.slice(2)])
