import type { Page } from 'playwright-core'

/** Chooses an entry of the menu "我的", and waits for the menu to be gone. */
export async function chooseInMenu(page: Page, name: string): Promise<void> {
  // Until the projects are read the frame may be mounted anew, and an open menu would go with it.
  await page.locator('.side > nav:not([inert])').waitFor()
  await page.getByRole('button', { name: /^我的( |$)/ }).click()
  await page.getByRole('menuitem', { name }).click()
  await page.locator('[role="menu"]').waitFor({ state: 'detached' })
}
