import { join } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { test } from 'vitest'
import { findChromium } from '#platform/shell/chromium/browser/launch.ts'
import { dist } from '../support/program.ts'

export const address = 'http://interface.example/'

/** The built interface in an ordinary browser, without the program. */
export const browserJourney = test.extend<{ page: Page }>({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the parameter's names
  page: async ({}, use) => {
    const browser = await chromium.launch({ executablePath: findChromium() })
    const page = await browser.newPage()
    await page.route(`${address}**`, route =>
      route.fulfill({ path: join(dist, 'ui', new URL(route.request().url()).pathname) }),
    )
    await use(page)
    await browser.close()
  },
})
