import type { RunningProgram } from '../support/program.ts'

/** User actions in the business helper, without the test runner. */
export async function openHelper(program: RunningProgram) {
  await program.page.getByRole('link', { name: '生意帮手' }).click()
  const page = await program.helperPage()
  await page.getByLabel('消息').waitFor()
  return {
    page,
    press: (name: string | RegExp) => page.getByRole('button', { name }).last().click(),
    /** Waits for a text in the conversation; its last occurrence counts. */
    shown: (text: string | RegExp) => page.getByText(text).last().waitFor(),
    async say(text: string) {
      await page.getByLabel('消息').fill(text)
      // The button is disabled until all files are uploaded.
      await page.getByRole('button', { name: '发送' }).click()
    },
  }
}
