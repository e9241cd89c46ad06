import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { openTrial, trialAddress } from '../../../tests/support/trial.ts'

let page: Page
beforeAll(async () => {
  page = await openTrial(`${import.meta.dirname}/trial`, { width: 900, height: 1000 })
})
beforeEach(() => page.goto(trialAddress))
afterAll(() => page?.context().browser()?.close())

const button = (name: string) => page.getByRole('button', { name, exact: true })
const done = () => page.locator('output').textContent()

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

async function hold(key: string, times = 4) {
  for (let i = 0; i < times; i++) await page.keyboard.down(key)
  await page.keyboard.up(key)
}

test.each([
  ['Enter', 'button', '下一页', '翻'],
  ['Enter', 'button', '更多', ''],
  ['Space', 'button', '更多', ''],
  ['Enter', 'textbox', '搜索', '搜'],
] as const)('%s that is held on the %s %s presses once', async (key, role, name, expected) => {
  await page.getByRole(role, { name, exact: true }).focus()
  await hold(key)
  expect(await done()).toBe(expected)
})

test('Escape that is held closes the list and leaves the dialog around it', async () => {
  await button('填写').click()
  await page.getByRole('combobox', { name: '城市' }).click()
  await page.getByRole('option', { name: '杭州' }).waitFor()
  await hold('Escape')
  await page.getByRole('option').waitFor({ state: 'detached' })
  expect(await page.locator('[role="dialog"][data-state="open"]').count()).toBe(1)
})

test('keys that an input method takes while it composes a word mean nothing else', async () => {
  await button('写标题').click()
  await page.getByLabel('标题').focus()
  const keyboard = await page.context().newCDPSession(page)
  const compose = (text: string) =>
    keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  const taken = (key: string) =>
    keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key, code: key, windowsVirtualKeyCode: 229 })
  await compose('mian')
  await taken('Escape')
  await compose('')
  // Some browsers report the key after the composition.
  await taken('Enter')
  expect(await done()).toBe('')
  for (const key of ['Escape', 'Enter']) await page.keyboard.press(key)
  expect(await done()).toBe('Escape,Enter')
})

test('a held key writes only where it was pressed', async () => {
  const text = page.getByLabel('正文')
  const bold = button('加粗')
  await bold.focus()
  await hold('Enter')
  expect(await text.inputValue()).toBe('面包')

  // The next key often comes before the one on the button is let go.
  await bold.focus()
  await page.keyboard.down('Enter')
  await hold('a')
  await page.keyboard.up('Enter')
  await hold('Enter', 3)
  await hold('ArrowLeft', 2)
  await hold('Backspace', 2)
  expect(await text.inputValue()).toBe('aaa\n\n')

  // Pressed in another window, before this one came to the front.
  const keyboard = await page.context().newCDPSession(page)
  await keyboard.send('Input.dispatchKeyEvent', {
    type: 'keyDown',
    autoRepeat: true,
    key: 'b',
    code: 'KeyB',
    text: 'b',
  })
  expect(await text.inputValue()).toBe('aaab\n\n')
})

test('a space between the parts of a date opens no calendar, but on its button it does', async () => {
  const date = page.getByLabel('日期')
  // Reads the same in the order of any system's language.
  await date.pressSequentially('12 12 1212')
  expect(await date.inputValue()).toBe('1212-12-12')
  for (const key of ['Tab', 'Space', 'ArrowLeft', 'Enter']) await page.keyboard.press(key)
  await expect.poll(() => date.inputValue()).toBe('1212-12-11')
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

test('Ctrl+A marks the text of a field, and without one nothing', async () => {
  const marked = () => page.evaluate(() => String(getSelection()))
  await page.keyboard.press('Control+a')
  expect(await marked()).toBe('')
  await page.getByLabel('语速').press('Control+a')
  expect(await marked()).toBe('')
  await page.getByLabel('正文').press('Control+a')
  expect(await marked()).toBe('面包')
})
