/*
 * Follows a user through the mentor's screen in the running program: a preset question becomes a
 * draft, the sent one brings a card of topics, and a chosen topic shows up in the calendar. After
 * that it moves between the mentor and the business helper, which share one helper page, and
 * checks that each conversation keeps its own draft. `page` is the program's window and `mentor`
 * the helper page inside it.
 */
import { expect } from 'vitest'
import { journey } from '../support/journey-shared.ts'

journey('a question stands unsent with the mentor, and her ten topics lead to the calendar', async ({ program }) => {
  await program.signIn()
  const { page } = program
  await page.getByRole('button', { name: 'IP 导师菜单组' }).click()
  await page.getByRole('link', { name: '导师陪跑' }).click()
  await page.getByRole('button', { name: /怎样让客户记住我？/ }).click()

  const mentor = await program.helperPage()
  const button = (name: string | RegExp) => mentor.getByRole('button', { name })
  const draft = () => mentor.getByLabel('消息').inputValue()
  await expect.poll(draft).toMatch(/^怎样让客户记住我？\n/)
  // Pressing another preset doesn't overwrite the draft; that takes the second button.
  await button(/^选题文案/).click()
  expect(await draft()).toMatch(/^怎样/)
  await button('替换当前草稿为预设问题').click()
  await expect.poll(draft).toMatch(/^结合我的上下文，帮我准备下周十条选题/)
  await button('发送').click()

  const card = mentor.getByRole('region', { name: '导师陪跑成果' })
  // Seven more than the card lists, so three of the ten topics are visible.
  await card.getByText('另有 7 条').waitFor()
  const title = await card.locator('li').first().locator('.cut').innerText()
  await card.getByRole('button', { name: '选择并排期' }).click()
  await page.getByText(title).first().waitFor()

  // The business helper opens its own conversation, and the mentor's is kept.
  await page.getByRole('link', { name: '生意帮手' }).click()
  await mentor.getByText('让我帮你打理生意').waitFor()
  await mentor.getByLabel('消息').fill('端午礼盒怎么定价')
  await page.evaluate(() => location.assign('#/mentor'))
  await card.waitFor()

  // What was typed for the helper isn't offered to her.
  await button('新对话').first().click()
  const chosen = mentor.getByRole('button', { name: /Kessa老师/, pressed: true })
  await chosen.waitFor()
  expect(await draft()).toBe('')
  await page.getByRole('link', { name: '生意帮手' }).click()
  await expect.poll(draft).toBe('端午礼盒怎么定价')

  // A notice brings a question while the mentor's screen is open.
  await page.evaluate(() => location.assign('#/mentor'))
  await chosen.waitFor()
  const { id: sessionId } = (await program.call('mentorAgent', { operation: 'create' })) as { id: string }
  // The hand-off lies in the session storage under a key with the owner's id, and is written
  // before the click that opens the mentor.
  const handOff = [`morvia-mentor-open:${await program.owner()}`, JSON.stringify({ sessionId, prompt: '怎么起步？' })]
  await page.evaluate(([key = '', value = '']) => sessionStorage.setItem(key, value), handOff)
  await page.getByRole('link', { name: 'Kessa老师' }).click()
  await expect.poll(draft).toBe('怎么起步？')

  // The list keeps what he has typed, but no question that he has only looked at.
  const drafts = mentor.getByRole('region', { name: '草稿' }).getByRole('button', { name: /^(?!管理)/ })
  // The pattern of `drafts` skips buttons whose name starts with 管理. The handed-over question is
  // missing because nobody has edited it; once it is changed below, it is listed.
  await expect.poll(() => drafts.allInnerTexts()).toEqual(['端午礼盒怎么定价'])
  await mentor.getByLabel('消息').fill('怎么起步？我开面包店')
  await button('新对话').first().click()
  await expect.poll(draft).toBe('')
  expect(await mentor.getByLabel('消息').evaluate(field => field === document.activeElement)).toBe(true)
  await drafts.getByText('怎么起步？我开面包店').click()
  await expect.poll(draft).toBe('怎么起步？我开面包店')
})
