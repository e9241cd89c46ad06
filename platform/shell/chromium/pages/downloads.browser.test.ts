/*
 * Clicks a download link in a real page of one shared shell and checks the files on disk against
 * what the page's rule and its `saved` listener receive.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { bounds, html, startShell } from '../fixture.ts'

let running: Awaited<ReturnType<typeof startShell>>
beforeAll(async () => {
  running = await startShell()
})
afterAll(() => running.end())

test('a download lies where its rule wants it, under a free name, and its page hears when there is no such place', async () => {
  const { shell, folder } = running
  shell.partition().serve('app', async () => html('<a id="file" download="账.csv" href="data:text/csv,1">保存</a>'))
  const { page } = await shell.createWindow({ bounds })
  const rule = vi.fn(async (name: string): Promise<string | null> => join(folder, name))
  const saved = vi.fn()
  page.onDownload(rule, saved)
  await page.load('app://ui/')
  const download = () => page.run('document.getElementById("file").click()')

  // Both clicks suggest 账.csv, so the second finds that path taken and lands beside it; `at` picks
  // the matching `saved` call.
  for (const [at, name] of ['账.csv', '账 (1).csv'].entries()) {
    await download()
    await expect.poll(() => saved.mock.calls[at]).toEqual([join(folder, name)])
    expect(readFileSync(join(folder, name), 'utf8')).toBe('1')
  }
  rule.mockResolvedValueOnce(null)
  await download()
  // A null from the rule cancels without calling `saved`, so the rule's third call is the only
  // sign to wait for.
  await expect.poll(() => rule.mock.calls.length).toBe(3)
  rule.mockRejectedValueOnce(new Error('the folder is gone'))
  await download()
  // Past the two saved paths, a single null may follow: the rejected rule reports one, the
  // cancelled download none.
  await expect.poll(() => saved.mock.calls.slice(2)).toEqual([[null]])
})
