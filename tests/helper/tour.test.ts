import { expect, test } from 'vitest'
import { startProgram } from '../support/program.ts'

test('a new user is walked through the program, also when a menu or another page gets in between', async () => {
  const program = await startProgram({ tour: true })
  try {
    await program.signIn()
    const { page } = program
    const tip = page.locator('#morvia-onboarding [role=dialog]')
    const next = tip.getByRole('button', { name: /下一步|完成引导/ })
    const heading = async (title: string) => tip.getByRole('heading', { name: title }).waitFor()
    /** The user has gone to another page: the window obeys him, and its menu leads back into the tour. */
    async function resume() {
      await page.getByRole('button', { name: /^我的/ }).click()
      await page.getByRole('menuitem', { name: '新手引导' }).click()
    }

    await heading('欢迎使用Morvia AI')
    // A dialog that opens by itself is answered first, also with the keys.
    const opened = page.getByRole('dialog', { name: '联系客服' })
    for (const answer of [() => page.keyboard.press('Escape'), () => opened.getByLabel('关闭').click()]) {
      await page.locator('.side [aria-haspopup=menu]').dispatchEvent('pointerdown', { button: 0 })
      await page.locator('[role=menuitem]', { hasText: '联系客服' }).dispatchEvent('click')
      await opened.waitFor()
      await answer()
      await opened.waitFor({ state: 'detached' })
      expect(await tip.count()).toBe(1)
    }
    let arrive = () => {}
    await page.route('**/my-context-page*.js', route => {
      arrive = () => void route.fallback()
    })
    await next.click()
    await page.getByRole('link', { name: '我的作品' }).click()
    arrive()
    await page.getByRole('main').getByRole('heading', { name: '我的作品' }).waitFor()
    await resume()
    await heading('欢迎使用Morvia AI')
    await next.click()
    await heading('完善我的资料')
    await tip.getByRole('button', { name: '先填写上下文' }).click()
    await expect.poll(() => page.evaluate(() => document.activeElement?.id)).toBe('context-name')
    // The way back into the tour lies below the form, whose own button is at the same corner.
    const goOn = page.getByRole('button', { name: '继续引导' })
    const [form, below] = await Promise.all([page.getByRole('main').boundingBox(), goOn.boundingBox()])
    expect(below?.y).toBeGreaterThanOrEqual((form?.y ?? Infinity) + (form?.height ?? 0))
    await goOn.click()
    await heading('视频获客')
    await next.click()

    const helper = await program.helperPage()
    const inside = helper.locator('#morvia-onboarding [role=dialog]')
    await inside.getByRole('heading', { name: '生意帮手' }).waitFor()
    expect(await tip.count()).toBe(0)
    expect(await helper.evaluate(changesAtRest)).toBe(0)
    await page.goBack()
    // A dialog that is left open there doesn't take the mouse from the tip.
    await page.getByRole('link', { name: '生意帮手' }).click()
    await helper.getByRole('button', { name: '设置' }).click()
    await helper.getByRole('dialog', { name: '设置' }).waitFor()
    await resume()
    await inside.getByRole('button', { name: '下一步' }).click()

    await heading('IP 导师')
    await next.click()
    await heading('AI 客服')
    await next.click()
    await expect.poll(() => tip.count()).toBe(0)

    // The finished tour doesn't start again by itself, only from the menu.
    await program.restart()
    const again = program.page
    await again.getByRole('link', { name: '生意帮手' }).waitFor()
    await again.waitForTimeout(1200)
    expect(await again.locator('#morvia-onboarding').count()).toBe(0)
  } finally {
    await program.stop()
  }
})

/** How often the page's background is made inert again during a few frames. */
async function changesAtRest(): Promise<number> {
  let changes = 0
  const observer = new MutationObserver(records => {
    changes += records.length
  })
  observer.observe(document.body, { subtree: true, attributeFilter: ['inert'] })
  for (let frame = 0; frame < 5; frame++) await new Promise(requestAnimationFrame)
  observer.disconnect()
  return changes
}
