// Draws the program's icons from the logo. SHELL_CHROMIUM names the Chromium that draws them.
import { mkdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { chromium } from 'playwright-core'
import { root } from '../scripts/setup.mjs'

/**
 * Paths from the root, with the side in pixels, which is also the size of the viewport.
 */
const icons = { 'icons/morvia-desktop.png': 512, 'ui/kit/brand/morvia-app-icon.png': 256 }

const logo = readFileSync(join(root, 'ui/kit/drawings/logo.svg'), 'utf8')
const browser = await chromium.launch({ executablePath: process.env.SHELL_CHROMIUM })
// Closes the browser even when an icon fails.
try {
  for (const [file, size] of Object.entries(icons)) {
    const page = await browser.newPage({ viewport: { width: size, height: size } })
    // The logo's markup goes straight into the page, so that the style can stretch it over the
    // whole viewport.
    await page.setContent(
      `<style>body { margin: 0 } svg { display: block; width: 100vw; height: 100vh }</style>${logo}`,
    )
    mkdirSync(dirname(join(root, file)), { recursive: true })
    // Keeps transparent what the logo leaves unpainted.
    await page.screenshot({ path: join(root, file), omitBackground: true })
    await page.close()
  }
} finally {
  await browser.close()
}
