import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { openTrial, trialAddress } from '../../../tests/support/trial.ts'

let page: Page
beforeAll(async () => {
  page = await openTrial(`${import.meta.dirname}/trial`)
})
beforeEach(() => page.goto(trialAddress))
afterAll(() => page?.context().browser()?.close())

const button = (name: string) => page.getByRole('button', { name, exact: true })
const done = () => page.getByRole('status').textContent()

test.each([
  ['开始', '放', 'a button with another meaning'],
  ['删除', '删甲', 'the next row'],
  ['生成', '订', 'the same order after a quick answer'],
  ['新建', '建', 'a button that was grey meanwhile'],
  ['下一页', '翻,翻', 'the same offer again'],
])('two presses on %s do %s: the second meets %s', async (name, expected) => {
  await button(name).first().dblclick()
  expect(await done()).toBe(expected)
})

test('what the first press has opened or ticked stays so, and a field takes its press', async () => {
  await page.getByText('记住').dblclick()
  expect(await page.getByRole('checkbox').isChecked()).toBe(true)
  await page.getByRole('checkbox').dblclick()
  expect(await page.getByRole('checkbox').isChecked()).toBe(false)

  await button('写标题').dblclick()
  await expect.poll(() => page.getByLabel('标题').evaluate(field => field === document.activeElement)).toBe(true)

  await button('更多').dblclick()
  await page.getByRole('menuitem', { name: '改名' }).click()
  await page.getByRole('combobox').dblclick()
  await page.getByRole('option', { name: '温柔' }).click()
})

test('the wheel over a number that is being typed scrolls the page, and typing goes on at the caret', async () => {
  const minutes = page.getByLabel('分钟')
  await minutes.pressSequentially('30')
  await minutes.press('ArrowLeft')
  await minutes.hover()
  // Keys that come together with the wheel are typed, too.
  for (const key of '5555') await Promise.all([page.mouse.wheel(0, 5), page.keyboard.press(key)])
  await expect.poll(() => page.evaluate(() => scrollY)).toBe(20)
  expect(await minutes.inputValue()).toBe('355550')
})
