/*
 * Follows one shop owner through the helper: the saved trade turns up in an answer, an uploaded
 * workbook leads to a new one on disk, and draft, conversation and chosen face outlast a restart.
 * A second account must then find nothing of that talk. `composer` and `button` read `helper` at
 * each call, so they follow it when `open` returns the page anew.
 */
import { readdirSync } from 'node:fs'
import { expect } from 'vitest'
import { journey, patient } from '../support/journey-shared.ts'
import { samples } from '../support/program.ts'

journey('the helper knows the shop, hands over a workbook, and is the same tomorrow', patient, async ({ program }) => {
  await program.signIn()
  await program.call('saveMyContextCategory', 'industry', { industry: '烘焙', subdivision: '生日蛋糕' })
  const open = async () => {
    await program.page.getByRole('link', { name: '生意帮手' }).click()
    return program.helperPage()
  }
  let helper = await open()
  const composer = () => helper.getByLabel('消息')
  const button = (name: string | RegExp) => helper.getByRole('button', { name })

  const face = () => button('切换帮手形象').first().locator('img').getAttribute('src')
  const first = await face()
  await button('切换帮手形象').first().click()
  await helper.getByRole('radio', { name: '安澜' }).click()
  // The picture may change some time after the click, so its address is kept for the later
  // comparison only once it differs.
  await expect.poll(face).not.toBe(first)
  const chosen = await face()

  await composer().fill('最近生意一般，先做什么？')
  await composer().press('Enter')
  await helper
    .getByText(/生日蛋糕|烘焙/)
    .last()
    .waitFor()

  await helper.locator('input[type=file]').setInputFiles(`${samples}/cake-sales.xlsx`)
  await composer().fill('看看卖得怎么样')
  await composer().press('Enter')
  await button(/汇总\.xlsx/)
    .last()
    .click()
  await helper.getByRole('cell').first().waitFor()
  await helper.getByRole('link', { name: '保存' }).last().click()
  await helper.getByText('已保存到下载文件夹').first().waitFor()
  expect(readdirSync(program.downloads).filter(name => name.endsWith('.xlsx'))).toHaveLength(1)

  // The draft is saved although the window closes right after typing.
  await composer().fill('明天再说：')
  await program.restart(program.closeWindow)
  helper = await open()
  await expect.poll(() => composer().inputValue()).toBe('明天再说：')
  await button(/汇总\.xlsx/)
    .last()
    .waitFor()
  await expect.poll(face).toBe(chosen)

  await program.signIn('13800000002')
  helper = await open()
  // `count()` doesn't wait. Without this text as a sign that the view is drawn, the zero below
  // could just mean an unfinished page.
  await helper.getByText('聊过的内容会留在这里').waitFor()
  expect(await helper.getByText('卖得怎么样').count()).toBe(0)
  await button('新对话').click()
  await expect.poll(() => composer().evaluate(field => field === document.activeElement)).toBe(true)
})
