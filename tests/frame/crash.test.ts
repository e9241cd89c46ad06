/*
 * Crashes the page through the browser's debugging protocol, waits until the program has loaded it
 * again, and checks that the same screen is still the current one.
 */
import { chromium } from 'playwright-core'
import { playwrightAddress } from '#platform/shell/chromium/testing.ts'
import { journey } from '../support/journey-shared.ts'

journey('a crashed page comes back on its screen, signed in', async ({ program }) => {
  await program.signIn()
  await program.page.getByRole('link', { name: '我的作品' }).click()
  await program.page.waitForURL(/my-videos/)
  const session = await program.page.context().newCDPSession(program.page)
  await Promise.all([session.send('Inspector.enable'), session.send('Page.enable')])
  // Listens before the crash is caused, and counts a load only after it, so an earlier load can't
  // end the wait.
  const loadedAgain = new Promise(resolve =>
    session.once('Inspector.targetCrashed', () => session.once('Page.loadEventFired', resolve)),
  )
  // Not awaited, because the crashing page may never answer; a rejection is expected and dropped.
  session.send('Page.crash').catch(() => {})
  await loadedAgain

  // Playwright can't use a page object after its crash: connects again.
  const address = await playwrightAddress(program.userData)
  const browser = await chromium.connectOverCDP(address, { isLocal: true, noDefaults: true })
  const [page = program.page] = browser.contexts().flatMap(context => context.pages())
  await page.locator('a[aria-current]', { hasText: '我的作品' }).waitFor()
  await browser.close()
})
