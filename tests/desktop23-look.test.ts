/*
 * Starts the program on a screen of its own and walks it from the first notice through sign-in,
 * the helper and the works to the about box, with a picture of the whole screen at each stop.
 * Nothing is asserted: the test fails when a step throws, and the pictures are there to be looked
 * at.
 */
import { execFileSync } from 'node:child_process'
import { test } from 'vitest'
import { startOnScreen } from './support/screen.ts'

test('look', async () => {
  const started = await startOnScreen({ plain: true })
  if (typeof started === 'string') throw new Error(started)
  const { program, screen } = started
  const { page } = program
  // Where import fails or isn't installed, the shell falls back to xwd, which writes another
  // format.
  const picture = (name: string) =>
    execFileSync('sh', ['-c', `import -window root /tmp/desktop23-${name}.png || xwd -root -silent -out /tmp/desktop23-${name}.xwd`], { env: { ...process.env, DISPLAY: screen.display } })
  const pause = (ms = 1500) => new Promise(resolve => setTimeout(resolve, ms))
  try {
    await pause()
    picture('start')
    await page.getByRole('button', { name: '我已知晓，继续' }).click()
    console.log(await page.evaluate(() => [innerWidth, innerHeight, outerWidth, outerHeight, screenX, screenY]))
    await program.signIn()
    await pause()
    picture('home')
    await page.getByRole('link', { name: '生意帮手' }).click()
    const helper = await program.helperPage()
    await helper.getByLabel('消息').waitFor()
    await pause()
    picture('helper')
    await page.getByRole('link', { name: '我的作品' }).click()
    await pause()
    picture('left')
    await program.dialogs.clickMenu('帮助/关于')
    await pause()
    picture('box')
  } finally {
    // Taken after a failure too, and before the screen is stopped.
    picture('end')
    await started.stop()
  }
})
