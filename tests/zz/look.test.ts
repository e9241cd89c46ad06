import { test } from 'vitest'
import { startProgram } from '../support/program.ts'
import { writeFileSync } from 'node:fs'
import { execSync } from 'node:child_process'

test('look', async () => {
  const program = await startProgram()
  try {
    await program.signIn()
    const { page } = program
    await page.getByRole('link', { name: '生意帮手' }).click()
    const helper = await program.helperPage()
    helper.on('console', m => console.log('HELPER', m.text()))
    const box = helper.locator('textarea').first()
    await box.waitFor()
    await box.fill('你好')
    await box.press('Enter')
    await new Promise(r => setTimeout(r, 1500))
    writeFileSync('/tmp/h1.png', await helper.screenshot())
    await new Promise(r => setTimeout(r, 8000))
    writeFileSync('/tmp/h2.png', await helper.screenshot())
    writeFileSync('/tmp/main.png', await page.screenshot())
    console.log((await helper.locator('body').innerText()).slice(0, 1500))
    console.log(execSync(`cat $(find ${program.home} -name host.log)`).toString().slice(-3000))
  } finally { await program.stop() }
}, 120000)
