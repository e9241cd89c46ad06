/*
 * Plays one long journey through the account pages, following what the user has typed but not
 * saved. A hand-entered article and then an account's target readers go through attempts to close,
 * an ended session and a renewed authorization. At the end the account is removed while the
 * cloud's answers are lost or delayed. The steps build on each other, so an early one can't be
 * moved or left out alone.
 */
import { expect } from 'vitest'
import { hurriedJourney } from '../support/journey-shared.ts'
import { button, expireSession, press, said } from '../support/moves.ts'

hurriedJourney('what was typed about a published article stays until it is saved', async ({ program }) => {
  const { page } = program
  await page.evaluate(() => location.assign('#/wechat-growth/accounts'))
  await button(program, '绑定公众号').first().click()
  await said(program, '公众号已授权')
  await press(program, '查看数据')

  await press(program, '手动录入文章')
  const title = page.getByLabel('文章标题')
  await title.fill('开业那天的故事')
  // Neither a click beside the dialog nor Escape may close it while it holds unsaved input.
  await page.mouse.click(5, 5)
  await page.keyboard.press('Escape')
  expect(await title.inputValue()).toBe('开业那天的故事')
  await page.getByLabel('阅读量').fill('1200')
  await press(program, '保存')
  await said(program, '已保存')
  await press(program, '手动录入文章')
  expect(await title.inputValue()).toBe('开业那天的故事')
  // Without unsaved input, Escape closes the dialog.
  await page.keyboard.press('Escape')
  await title.waitFor({ state: 'detached' })

  await press(program, '手动录入文章')
  await title.fill('开业那天，下着雨')
  await expireSession(program)
  await program.signIn()
  await said(program, '登录中断时，有内容还没有保存')
  await press(program, '复制已写内容')
  await press(program, '手动录入文章')
  // Pasting into the title is a way to read the clipboard: it must hold the new title and, after
  // it, the count 1200 from the first entry.
  await title.press('ControlOrMeta+V')
  expect(await title.inputValue()).toMatch(/开业那天，下着雨.*1200/)
  await press(program, '取消')

  await page.evaluate(() => location.assign('#/wechat-growth/accounts'))
  await press(program, '更多')
  const readers = page.getByLabel('目标读者')
  await readers.fill('附近的上班族')
  await press(program, '解除绑定')
  await said(program, '解除公众号绑定')
  await press(program, '取消')
  expect(await readers.inputValue()).toBe('附近的上班族')

  // The QR code takes the place of the settings until it is scanned or closed. Closing the window asks meanwhile, too.
  for (const end of ['scanned', 'closed']) {
    await press(program, '重新授权')
    await said(program, '请用微信扫码，选择公众号并确认授权。')
    // `dispatchEvent` returns false when a listener has prevented the event, which is how a page
    // makes the browser ask before closing.
    const closes = await page.evaluate(() => dispatchEvent(new Event('beforeunload', { cancelable: true })))
    expect(closes).toBe(false)
    // In the "scanned" round nothing is pressed: the wait below lasts until the settings come back
    // by themselves.
    if (end === 'closed') await press(program, '关闭')
    await readers.waitFor()
    expect(await readers.inputValue()).toBe('附近的上班族')
  }
  await press(program, '重新授权')
  await said(program, '请用微信扫码，选择公众号并确认授权。')
  await expireSession(program)
  await program.signIn()
  await press(program, '复制已写内容')
  await press(program, '更多')
  await readers.press('ControlOrMeta+V')
  expect(await readers.inputValue()).toBe('附近的上班族')

  await press(program, '解除绑定')
  await said(program, '解除公众号绑定')
  // The account is gone, but its answer is lost, so the user presses again.
  const account = { method: 'DELETE', path: '/v1/wechat-platform/accounts/*' } as const
  program.cloud.order({ do: 'lose', when: 'after', ...account })
  await press(program, '解除绑定')
  await said(program, '云端连接中断，请核对原请求结果')
  // The repeated request is held back, so that the dialog can be examined while it is under way:
  // neither button may close it before the answer.
  const detaching = program.cloud.order({ do: 'delay', ...account })
  await press(program, '解除绑定')
  await detaching.met
  for (const way of ['取消', '关闭']) expect(await button(program, way).isDisabled()).toBe(true)
  detaching.end()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
})
