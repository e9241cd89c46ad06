import { cpSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { skipWithReason } from '#platform/shell/chromium/windows/fixture.ts'
import { openHelper } from './helper/moves.ts'
import { chooseInMenu } from './support/moves.ts'
import { samples } from './support/program.ts'
import { startOnScreen } from './support/screen.ts'

test('in a real window the browser’s file dialog and the program’s questions open above the page', async ({ skip }) => {
  const started = await startOnScreen({ managed: true })
  if (typeof started === 'string') return skipWithReason(skip, started)
  onTestFinished(async () => void (await started.stop()))
  const { program, screen } = started
  const { page, cloud } = program
  const { xdotool, window } = screen
  const closeByUser = () => xdotool('windowactivate', '--sync', window('Morvia AI').id, 'key', 'alt+F4')

  await program.signIn()
  const helper = await openHelper(program)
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

  await chooseInMenu(page, '我的资料')
  await page.getByLabel('IP 名称').fill('小满面包房')
  closeByUser()
  const stay = page.getByRole('button', { name: '留在此页' })
  // Going back, Escape and Enter, pressed by habit, don't discard anything.
  for (const key of ['Escape', 'Return']) {
    await stay.waitFor()
    xdotool('key', 'alt+Left')
    xdotool('key', key)
    await stay.waitFor({ state: 'detached' })
    if (key === 'Escape') closeByUser()
  }
  expect(await page.getByLabel('IP 名称').inputValue()).toBe('小满面包房')
})
