/*
 * Takes a built program through sign-in, one message to the helper and the update check from the
 * menu, leaving three screenshots in /tmp. The one assertion is the exit code 0, so the pictures
 * have to be looked at.
 */
import { expect, test } from 'vitest'
import { openHelper } from '../helper/moves.ts'
import { startProgram } from '../support/program.ts'

test('installed', { timeout: 240_000 }, async () => {
  const program = await startProgram({ executable: '/work/main/dist-helper23-package/Morvia AI/Morvia AI' })
  await program.signIn()
  await program.page.screenshot({ path: '/tmp/h23-a.png' })
  const { page, say } = await openHelper(program)
  await say('你好')
  await program.page.waitForTimeout(6000)
  await page.screenshot({ path: '/tmp/h23-b.png' })
  await program.dialogs.clickMenu('帮助/检查更新…')
  await program.page.waitForTimeout(3000)
  await program.page.screenshot({ path: '/tmp/h23-c.png' })
  expect(await program.stop()).toBe(0)
})
