/*
 * Prints the article store benchmark's rows, allowing five minutes.
 */
import { test } from 'vitest'
import { rows } from '../../tests/bench/article-store.ts'
test('x', async () => { console.log(await rows()) }, 300000)
