/*
 * Signs in, opens the customer service screen and saves a picture of it and of each tab found, for
 * looking at; the program is stopped even if a step throws.
 */
import { test } from 'vitest'
import { startProgram } from '../support/program.ts'
test('look', async () => {
  const program = await startProgram()
  try {
    await program.signIn()
    const { page } = program
    page.on('console', m => console.log('MAIN', m.text()))
    await page.getByRole('link', { name: 'AI客服' }).click()
    await page.waitForTimeout(4000)
    await page.screenshot({ path: '/tmp/c0.png' })
    for (const [n, name] of [['1','数据报表'],['2','对话'],['3','设置']]) {
      const b = page.getByRole('button', { name, exact: true })
      // A tab that isn't there is skipped, so the others still get their pictures.
      if (await b.count()) { await b.click(); await page.waitForTimeout(1500); await page.screenshot({ path: `/tmp/c${n}.png` }) }
    }
    console.log((await page.locator('main').innerText()).slice(0,500))
  } finally { await program.stop() }
}, 120000)
