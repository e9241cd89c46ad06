/*
 * Drives a trial page in a real browser to check which row a mouse press opens while rows change
 * places under a resting pointer. The page's clock is paused and moved on by hand, and the status
 * element lists the opened names in order.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTrial, trialAddress } from '../../../../tests/support/trial.ts'

let page: Page
beforeAll(async () => {
  page = await openTrial(`${import.meta.dirname}/trial`)
})
afterAll(() => page?.context().browser()?.close())

test('a press opens the row that it was meant for, though customers write meanwhile', async () => {
  await page.clock.install()
  await page.goto(trialAddress)
  const top = await page.getByRole('button', { name: '林知夏' }).boundingBox()
  // From here on time passes only through runFor, so the waits below are exact.
  await page.clock.pauseAt(Date.now() + 3_600_000)
  /** A customer writes, which moves their row to the top. */
  const writes = async (name: string) => {
    await page.evaluate(() => void dispatchEvent(new Event('news')))
    await page.locator('li[aria-posinset="1"]', { hasText: name }).waitFor()
  }
  const { mouse } = page
  await mouse.move((top?.x ?? 0) + 40, (top?.y ?? 0) + 30)
  await page.clock.runFor(1000)

  await writes('周予安')
  await page.clock.runFor(400)
  // 400 ms after the news is within the reaction time of 500, so the row that stood there before
  // is meant.
  await mouse.down()
  await mouse.up()
  expect(await page.getByRole('button', { name: '林知夏' }).evaluate(row => row === document.activeElement)).toBe(true)
  await page.clock.runFor(100)
  // Now 400 + 100 = 500 ms have passed, so the press means 周予安.
  await mouse.down()
  // Between mousedown and mouseup.
  await writes('陈老师')
  await mouse.up()
  // The release has focused the row of 周予安, so Enter opens it once more: the third name.
  await page.keyboard.press('Enter')
  await expect.poll(() => page.getByRole('status').textContent()).toBe('林知夏,周予安,周予安')
})
