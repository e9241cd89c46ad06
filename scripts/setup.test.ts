/*
 * Imports the setup module in a fresh Node process, since `dist` is computed once, at loading,
 * from the environment of that moment.
 */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'

test('an empty build folder’s name means the usual one: a build empties that folder', () => {
  const code = `import('./scripts/setup.mjs').then(({ dist }) => process.stdout.write(dist))`
  const env = { ...process.env, MORVIA_DIST: '' }
  expect(execFileSync(process.execPath, ['-e', code], { env, encoding: 'utf8' })).toBe(join(process.cwd(), 'dist'))
})
