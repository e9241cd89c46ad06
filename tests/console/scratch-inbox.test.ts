import { test } from 'vitest'
import { rows } from '../bench/console.ts'

test('bench', { timeout: 400_000 }, async () => {
  const start = Date.now()
  console.log(JSON.stringify(await rows(), null, 1), Date.now() - start)
})
