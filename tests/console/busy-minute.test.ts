/*
 * Answers five customers in turn on a slow line while new questions keep coming in, then checks
 * that each conversation holds its own answers. `answers` records what was typed and for whom, and
 * is the measure for the comparison at the end.
 */
import { expect } from 'vitest'
import { journey } from '../support/journey-shared.ts'
import { press } from '../support/moves.ts'
import { openConsole, saidTo } from './moves.ts'

const API = '/v1/private-customer'
const names = ['赶路的人', '等车的人', '排队的人', '加班的人', '早起的人']

// Sends twenty answers one after another, with several requests each.
journey(
  'a busy minute on a slow line: every answer reaches its own customer once',
  { timeout: 480_000 },
  async ({ program }) => {
    const { page, cloud } = program
    await program.signIn()
    await openConsole(program)
    await press(program, '对话')
    const list = page.getByRole('region', { name: '聊天列表' })
    let asked = 0
    const ask = () => {
      const name = names[asked++ % names.length]
      cloud.order({ do: 'customer', name, text: `还有吗？第${asked}次问`, account: 'wecom' })
    }
    for (const _ of names) ask()
    await list.getByRole('button', { name: names[0] }).waitFor()

    // Each request now takes 1.2 seconds, and the loop doesn't wait for a message to be sent
    // before it turns to the next customer.
    const line = cloud.order({ do: 'delay', path: `${API}/*`, ms: 1200, times: 'all' })
    const customers = setInterval(ask, 2000)
    const answers: { name: string; text: string }[] = []
    try {
      while (answers.length < 20) {
        // Two answers a round make the index run 0, 3, 1, 4, 2 and start again. In ten rounds each
        // name comes up twice and gets four answers.
        const name = names[((answers.length / 2) * 3) % names.length] ?? ''
        await list.getByRole('button', { name }).click()
        // The text field, or the button that replaces it while the AI answers.
        await page
          .getByLabel('输入消息')
          .or(page.getByRole('button', { name: /激活输入框/ }))
          .click()
        for (const what of ['还有的', '给您留着']) {
          const text = `${name}您好，${answers.length + 1}：${what}`
          answers.push({ name, text })
          await page.keyboard.type(text)
          await page.keyboard.press('Enter')
        }
      }
    } finally {
      // Also runs when a step fails; otherwise the timer would go on asking.
      clearInterval(customers)
      line.end()
    }
    for (const name of names) {
      const own = answers.filter(answer => answer.name === name).map(({ text }) => text)
      // Comparing whole lists finds a lost, doubled or misplaced answer as well as a wrong order.
      await expect.poll(() => saidTo(program, name)).toEqual(own)
    }
  },
)
