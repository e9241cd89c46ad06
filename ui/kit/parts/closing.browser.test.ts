/*
 * Drives a trial page in a real browser to check what happens to open dialogs, half-typed text,
 * notices and focus when the user leaves, goes back, presses Escape or switches windows. One page
 * serves all the tests, and it is loaded anew before each one. The tests act through roles, labels
 * and the keyboard, and reach into the page with `evaluate` for what Playwright can't do from
 * outside, such as faking a hidden window or a lost focus.
 */
import type { RouterHistory } from '@tanstack/react-router'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { openTrial, trialAddress } from '../../../tests/support/trial.ts'

/**
 * A global of the trial page, declared for its type alone: it exists only inside callbacks that
 * `evaluate` runs in the browser.
 */
declare const screens: RouterHistory

let page: Page
beforeAll(async () => {
  page = await openTrial(`${import.meta.dirname}/trial`)
})
beforeEach(() => page.goto(trialAddress))
afterAll(() => page?.context().browser()?.close())

const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * `dispatchEvent` returns false once a listener has called `preventDefault`, so true here means
 * that the page would ask. Nothing is really closed, and the test can go on with the same page.
 */
const asks = () => page.evaluate(() => !window.dispatchEvent(new Event('beforeunload', { cancelable: true })))

test('the window asks before it closes over what a dialog would lose, and only while that is open', async () => {
  expect(await asks()).toBe(false)
  await press('编辑')
  expect(await asks()).toBe(true)
  const update = () => (window as unknown as { runBeforeUpdateSaves(): Promise<void> }).runBeforeUpdateSaves()
  await expect(page.evaluate(update)).rejects.toThrow('请先保存或关闭打开的弹窗')
  await press('取消')
  expect(await asks()).toBe(false)

  await press('成稿')
  await page.keyboard.press('Escape')
  await page.getByRole('dialog', { name: '成稿' }).waitFor()
  // This dialog stays open on Escape, yet the window doesn't ask: the two are decided separately.
  expect(await asks()).toBe(false)
  await press('取消')

  await press('说明')
  await page.getByLabel('正文').fill('第一炉')
  expect(await asks()).toBe(true)
  // Emptied again, the field holds nothing to lose, so the earlier answer must not stick.
  await page.getByLabel('正文').fill('')
  expect(await asks()).toBe(false)
})

test('the mouse’s back button takes no dialog away with its work', async () => {
  const place = () => page.evaluate(() => location.hash)
  await press('成稿')
  await page.goBack()
  await page.locator('.toast', { hasText: '请先保存或关闭打开的弹窗' }).waitFor()
  // Going back has already changed the address when it is refused, so the test polls until the old
  // hash is restored.
  await expect.poll(place).toBe('#/second')
  await press('取消')
  await page.goBack()
  await expect.poll(place).toBe('')

  // Nor from above a form that asks: its question isn't about the dialog.
  await page.goForward()
  await page.evaluate(() => {
    let isChanged = true
    // The assignment yields false, so this blocker lets the navigation pass and reports nothing
    // unsaved from then on.
    screens.block({ enableBeforeUnload: () => isChanged, blockerFn: () => (isChanged = false) })
  })
  await press('成稿')
  await page.goBack()
  await page.locator('.toast', { hasText: '请先保存或关闭打开的弹窗' }).waitFor()
  await press('取消')
  await page.goBack()
  await expect.poll(() => page.evaluate(() => screens.location.pathname)).toBe('/')
})

test('what stands in a field when the window closes is saved, and a user who stays can go on typing', async () => {
  await press('编辑台词')
  await page.getByLabel('台词').fill('第二炉')
  expect(await asks()).toBe(false)
  await page.keyboard.press('Enter')
  expect(await page.getByLabel('台词').inputValue()).toBe('第二炉')
  await page.keyboard.press('Escape')

  // The text makes its form unsaved.
  await press('规则')
  await page.getByLabel('关键词').fill('退款')
  expect(await asks()).toBe(true)
  // Types at whatever has the focus, so the text arrives only if the question left the caret in
  // the field.
  await page.keyboard.type('！')
  expect(await page.getByLabel('关键词').inputValue()).toBe('退款！')
})

test('a press on the next text of a table reaches it, and the caret waits for a user who was in another window', async () => {
  await press('编辑台词')
  // Without `exact`, the label would match as a substring, also within 编辑台词.
  const line = page.getByLabel('台词', { exact: true })
  await line.fill('第二炉')
  await press('编辑旁白')
  await page.getByLabel('旁白', { exact: true }).waitFor()
  expect(await page.getByRole('button', { name: '编辑台词' }).innerText()).toBe('第二炉')

  const next = page.getByLabel('旁白', { exact: true })
  await next.press('ArrowLeft')
  await next.evaluate(field => {
    // As if another window had taken the focus.
    Object.assign(document, { hasFocus: () => false })
    // The blur must fall between the two overrides, so that its handlers see a document without
    // focus, as when the user switches windows.
    field.blur()
    Object.assign(document, { hasFocus: () => true })
    field.focus()
  })
  await page.keyboard.type('新')
  // The caret stood before the last character of 第一炉. A field that selected its text again on
  // focus would now hold only 新.
  expect(await next.inputValue()).toBe('第一新炉')

  // A list that opens under the mouse: the choice is made before the press has ended.
  const voice = page.getByLabel('声音').last()
  await voice.hover()
  await page.mouse.down()
  await voice.selectOption('同期声')
  await page.mouse.up()
  // Both changes must survive: text taken over at the release may not undo the voice chosen while
  // the button was down.
  expect(await page.getByRole('button', { name: '编辑旁白' }).innerText()).toBe('第一新炉')
  expect(await voice.inputValue()).toBe('同期声')
})

test('Escape closes the dialog below the notices at once, and they stay with what they offer', async () => {
  await press('成果')
  await press('移出')
  const offers = page.getByRole('button', { name: '撤销' })
  await expect.poll(() => offers.count()).toBe(2)
  await page.keyboard.press('Escape')
  // Read once without polling, since the dialog has to be closed already. `data-state` leaves out
  // one that is still in the page but closing.
  expect(await page.locator('[role=dialog][data-state=open]').count()).toBe(0)
  await expect.poll(() => offers.count()).toBe(2)
  // F8 is the default key of Radix toasts for moving the focus to the notices.
  await page.keyboard.press('F8')
  for (const left of [1, 0]) {
    await page.keyboard.press('Tab')
    await page.keyboard.press('Escape')
    expect(await offers.count()).toBe(left)
  }
})

test('a notice that was there before the dialog can be closed, and the dialog stays', async () => {
  await press('成果')
  await press('移出')
  await press('取消')
  await press('成果')
  const notices = page.locator('.toast')
  // With `force` the click goes to whatever takes it at that place.
  await notices.first().getByLabel('关闭通知').click({ force: true })
  await expect.poll(() => notices.count()).toBe(1)
  expect(await page.locator('[role=dialog][data-state=open]').count()).toBe(1)
})

test('a notice that comes while the window is minimised is there when the user returns, for its usual time', async () => {
  await page.clock.install()
  const minimise = (hidden: boolean) =>
    page.evaluate(hidden => {
      // An own property hides the prototype's getter; `configurable` lets the second call define
      // it again.
      Object.defineProperty(document, 'hidden', { value: hidden, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, hidden)
  const notice = page.locator('.toast', { hasText: '封面已生成' })
  await minimise(true)
  await press('生成封面')
  await notice.waitFor()
  await page.clock.runFor(60_000)
  expect(await notice.count()).toBe(1)
  await minimise(false)
  // 5000 ms is more than the 4000 that an info or success toast lasts, but less than the 6000 of a
  // warning or error.
  await page.clock.runFor(5000)
  await notice.waitFor({ state: 'detached' })
})

test('a notice leaves in its time also while its user works in a frame', async () => {
  await page.clock.install()
  await press('生成封面')
  const notice = page.locator('.toast', { hasText: '封面已生成' })
  await notice.waitFor()
  // The focus moves into the frame, so the outer window gets a blur although the user is still on
  // the page.
  await page.frameLocator('iframe').locator('textarea').click()
  await page.clock.runFor(5000)
  await notice.waitFor({ state: 'detached' })
})

test('a film in full screen can be left although a dialog has opened below it', async () => {
  const opener = page.getByRole('button', { name: '编辑', exact: true })
  await page.locator('.media-stage').evaluate(stage => stage.requestFullscreen())
  // A dispatched event, because the full-screen stage covers this button and a real click couldn't
  // reach it.
  await opener.dispatchEvent('click')
  await page.locator('[role=dialog]').waitFor()
  await page.locator('.media-bar button').click()
  await page.waitForFunction(() => !document.fullscreenElement)
  expect(await page.locator('[role=dialog][data-state=open]').count()).toBe(1)

  // With the browser's own buttons.
  const film = page.getByLabel('客户的视频')
  await film.evaluate(element => element.requestFullscreen())
  await film.click()
  // `exitFullscreen` rejects when nothing is in full screen, so this also fails if the click above
  // has ended it.
  await page.evaluate(() => document.exitFullscreen())
})

test('after a question and the dialog that it led to, the focus is back where both began', async () => {
  await press('重新生成')
  await press('仍然生成')
  await page.getByRole('alertdialog').waitFor({ state: 'detached' })
  // The question gives the focus back only now, while the dialog is open.
  await page.evaluate(() => new Promise(resolve => setTimeout(resolve)))
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('重新生成')
})
