/*
 * Talks with the helper's adviser in its own page and checks that a command runs only after
 * consent and that the conversation outlasts a reload. The cloud's replies are scripted where the
 * test needs a certain command or an unfinished answer.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { journey } from '../support/journey-shared.ts'
import { newIn } from '../support/program.ts'

journey('the adviser asks before it acts, and what it has said stays', async ({ program }) => {
  const accounts = join(program.userData, 'business-helper/accounts')
  // Taken before signing in, so that `own()` later lists just the account folder that this sign-in
  // created.
  const own = newIn(accounts)
  await program.signIn()
  await program.page.getByRole('link', { name: '生意帮手' }).click()
  const helper = await program.helperPage()
  const button = (name: string | RegExp) => helper.getByRole('button', { name, exact: true })
  // The last match is taken, since the same words may stand earlier in the conversation.
  const shown = (text: string | RegExp) => helper.getByText(text).last()
  const say = async (text: string) => {
    await helper.getByLabel('消息').fill(text)
    await helper.getByLabel('消息').press('Enter')
  }
  await button(/^Corvane · 生意参谋/).click()
  await button(/^Corvane · 生意参谋/)
    .and(helper.locator('[aria-pressed=true]'))
    .waitFor()

  await say('帮我做个活动')
  await button(/^请回老客/).click()
  await shown('方案写好了，目标是').waitFor()
  await shown('Corvane·活动策划').waitFor({ state: 'attached' })
  await button(/活动方案\.md/).click()
  await helper.getByRole('heading', { name: '一周活动方案：请回老客' }).waitFor()
  await button('关闭文件').click()

  expect(own()).toHaveLength(1)
  const [account = ''] = own()
  const trace = join(accounts, account, 'workspace/ran.txt')
  const command = { command: `${process.platform === 'win32' ? 'New-Item' : 'touch'} ran.txt`, purpose: '新建一个文件' }
  const shell = process.platform === 'win32' ? 'pwsh' : 'bash'
  // The first reply asks for the shell, the second follows the user's refusal. The missing file
  // below proves that the command never ran.
  program.cloud.order({
    do: 'say',
    replies: [{ calls: [{ name: shell, input: command }] }, { text: '好的，那就不运行。' }],
  })
  await say('整理一下')
  await button('不允许').click()
  await shown('好的，那就不运行。').waitFor()
  expect(existsSync(trace)).toBe(false)

  await say('该备货了，备多少？')
  await button('允许').click()
  await shown('该备：60 份').waitFor()

  // The reply halts after this text, which leaves time to press the stop button.
  const order = program.cloud.order({ do: 'say', replies: [{ text: '先看三件事：房租、', halt: true }] })
  await say('再说说怎么省钱')
  await shown('先看三件事：房租、').waitFor()
  await button('停止').click()
  await shown('已停止').waitFor()
  order.end()
  // Loading the same address again drops what the page held, so the partial answer and its stopped
  // mark have to come from what was stored.
  await helper.goto(helper.url())
  await shown('先看三件事：房租、').waitFor()
  await shown('已停止').waitFor()
})
