import { cpSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { skipWithReason } from '#platform/shell/chromium/windows/fixture.ts'
import { openHelper } from './helper/moves.ts'
import { chooseInMenu } from './support/moves.ts'
import { samples } from './support/program.ts'
import { startOnScreen } from './support/screen.ts'

test('on a desktop without any tool the browser alone shows windows, dialogs and the helper', async ({ skip }) => {
  const started = await startOnScreen({ plain: true })
  if (typeof started === 'string') return skipWithReason(skip, started)
  onTestFinished(async () => void (await started.stop()))
  const { program, screen } = started
  const { page, cloud } = program
  const { xdotool, window } = screen
  const main = () => window('Morvia AI')
  const closeByUser = (title: string) => xdotool('windowactivate', '--sync', window(title).id, 'key', 'alt+F4')

  // The browser shows no bar above the page.
  await expect.poll(async () => (await page.evaluate(() => innerHeight)) === main().area[3]).toBe(true)

  await program.signIn()
  await started.zoom(80)
  const helper = await openHelper(program)
  const title = await helper.page.title()
  await expect.poll(() => window(title).isShown).toBe(true)
  const place = await page.getByRole('region', { name: '生意帮手' }).boundingBox()
  const fromMain = () => window(title).area.map((length, index) => length - (index < 2 ? (main().area[index] ?? 0) : 0))
  // Only horizontal values: its title bar takes the top of the area.
  const horizontal = [place?.x, place?.width].map(length => Math.round(Number(length) * 0.8))
  await expect.poll(() => fromMain().filter((_, index) => index % 2 === 0)).toEqual(horizontal)

  // The view isn't hidden for a menu, as a nested one would be.
  await page.getByRole('button', { name: /我的/ }).last().click()
  await page.getByRole('menu').waitFor()
  await page.keyboard.press('Escape')
  expect(window(title).isShown).toBe(true)

  // Closing the view's window only minimises it, and the text in it is kept.
  await helper.page.getByLabel('消息').fill('还没写完')
  closeByUser(title)
  await expect.poll(() => window(title).isShown).toBe(false)
  await page.getByRole('button', { name: '显示窗口' }).click()
  await expect.poll(() => window(title).isShown).toBe(true)
  expect(await helper.page.getByLabel('消息').inputValue()).toBe('还没写完')

  cloud.order({ do: 'hold-jobs', kind: 'video_generate', stage: 'generating' })
  // A copy, since the program's user may have no access to the checkout.
  const photo = join(program.home, 'shop.jpg')
  cpSync(join(samples, 'shop.jpg'), photo)
  await helper.say('帮我生成一条探店视频')
  // On a busy machine the window manager may not focus the dialog; a user would click it.
  await expect.poll(() => window('打开文件').isShown).toBe(true)
  xdotool('windowactivate', '--sync', window('打开文件').id)
  xdotool('type', '--delay', 40, photo)
  xdotool('key', 'alt+o')
  await expect.poll(() => cloud.counts.jobsByKind).toMatchObject({ video_generate: 1 })

  // The view's window also comes back while the tour shows its tip in it and holds the main one.
  const tip = page.locator('#morvia-onboarding [role=dialog]')
  const tipInside = helper.page.locator('#morvia-onboarding [role=dialog]')
  await chooseInMenu(page, '新手引导')
  for (const step of ['欢迎使用Morvia AI', '完善我的资料', '视频获客']) {
    await tip.getByRole('heading', { name: step }).waitFor()
    await tip.getByRole('button', { name: '下一步' }).click()
  }
  await tipInside.waitFor()
  closeByUser(title)
  await expect.poll(() => window(title).isShown).toBe(false)
  await page.getByRole('button', { name: '显示窗口' }).click()
  await expect.poll(() => window(title).isShown).toBe(true)

  // The mentor's window makes room for the tip in the main one, here as the user returns to a step that he had left.
  const toMentor = () => tip.getByRole('heading', { name: 'IP 导师' }).waitFor()
  await tipInside.getByRole('button', { name: '下一步' }).click()
  await toMentor()
  await page.goBack()
  await tip.waitFor({ state: 'detached' })
  await page.goForward()
  await page.locator('[aria-label=Kessa老师][data-onboarding-ready=true]').waitFor()
  await expect.poll(() => window(title).isShown).toBe(true)
  await chooseInMenu(page, '新手引导')
  await toMentor()
  await expect.poll(() => window(title).isShown).toBe(false)
  await tip.getByRole('button', { name: '跳过', exact: true }).click()
  await expect.poll(() => window(title).isShown).toBe(true)

  await chooseInMenu(page, '我的资料')
  await expect.poll(() => window(title).isShown).toBe(false)
  await page.getByLabel('IP 名称').fill('小满面包房')
  closeByUser('Morvia AI')
  const stay = page.getByRole('button', { name: '留在此页' })
  // Going back, Escape and Enter, pressed by habit, don't discard anything.
  for (const key of ['Escape', 'Return']) {
    await stay.waitFor()
    xdotool('key', 'alt+Left')
    xdotool('key', key)
    await stay.waitFor({ state: 'detached' })
    if (key === 'Escape') closeByUser('Morvia AI')
  }
  expect(await page.getByLabel('IP 名称').inputValue()).toBe('小满面包房')
})
