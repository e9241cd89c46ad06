import { test } from 'vitest'
import { startProgram } from '../support/program.ts'
import { writeFileSync, readFileSync } from 'node:fs'
import { execSync } from 'node:child_process'

test('look', async () => {
  const program = await startProgram()
  try {
    await program.signIn()
    const { page } = program
    page.on('console', m => console.log('MAIN', m.text()))
    await page.getByRole('link', { name: '生意帮手' }).click()
    const t = Date.now()
    const helper = await program.helperPage().catch(e => console.log(String(e)))
    console.log('helper after', Date.now() - t, helper && helper.url())
    await new Promise(r => setTimeout(r, 3000))
    writeFileSync('/tmp/main.png', await page.screenshot())
    if (helper) {
      helper.on('console', m => console.log('HELPER', m.text()))
      writeFileSync('/tmp/helper.png', await helper.screenshot())
      console.log((await helper.locator('body').innerText()).slice(0, 1000))
    }
    console.log(execSync(`cat $(find ${program.home} -name host.log)`).toString().slice(-4000))
  } finally { await program.stop() }
}, 120000)
