import { test } from 'vitest'
import { startProgram } from '../support/program.ts'
test('look', async () => {
  const program = await startProgram({ tour: true })
  try {
    await program.signIn()
    await program.page.locator('#morvia-onboarding [role=dialog]').waitFor()
    await program.page.screenshot({ path: '/tmp/t0.png' })
  } finally { await program.stop() }
}, 120000)
