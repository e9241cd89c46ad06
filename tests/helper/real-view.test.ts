import { expect, onTestFinished, test } from 'vitest'
import { skipWithReason } from '#platform/shell/chromium/windows/fixture.ts'
import { startOnScreen } from '../support/screen.ts'

test('in a real window the helper keeps the keyboard, and gives way to a dialog', async ({ skip }) => {
  const started = await startOnScreen()
  if (typeof started === 'string') return skipWithReason(skip, started)
  onTestFinished(async () => void (await started.stop()))
  const { program, screen } = started
  const { page } = program
  const { xdotool } = screen
  await program.signIn()
  await page.getByRole('link', { name: '生意帮手' }).click()
  const helper = await program.helperPage()
  const composer = helper.getByLabel('消息')
  await composer.waitFor()
  // Chromium sets the window's title a little later.
  const title = await helper.title()
  const view = () => screen.window(title)
  await expect.poll(() => xdotool('search', '--name', `^${title}$`)).not.toBe('')
  await expect.poll(() => view().isShown).toBe(true)

  const { x = 0, y = 0, width = 0, height = 0 } = (await composer.boundingBox()) ?? {}
  const at = [x + width / 2, y + height / 2].map(Math.round)
  xdotool('mousemove', '--window', view().id, ...at)
  xdotool('click', 1)
  // Typing goes to the clicked field, although the pointer is over the main window's sidebar.
  xdotool('mousemove', '--window', screen.window('Morvia AI').id, 20, 400)
  xdotool('type', 'abc')
  await expect.poll(() => composer.inputValue()).toBe('abc')

  await page.getByRole('button', { name: /我的/ }).last().click()
  await expect.poll(() => view().isShown).toBe(false)
  await page.keyboard.press('Escape')
  await expect.poll(() => view().isShown).toBe(true)
})
