import { automationCondition, ifNode, sendTextNode } from '#common/channels/flows/factories.ts'
import type { AutomationNode } from '#common/channels/flows/records.ts'
import { button, press, startHurried } from '../support/moves.ts'
import { type Rows, withinOneFrame } from '../tools/measures.ts'

const STEPS = 50
const RULE = '企微新对话欢迎语'

/** Every tenth step is a condition; the others are messages, partly in its branches. */
function longFlow(): AutomationNode[] {
  const messages = (count: number) => Array.from({ length: count }, () => sendTextNode('您好，蛋糕请提前一天预订。'))
  return Array.from({ length: STEPS / 10 }, () => [
    ...messages(4),
    { ...ifNode([automationCondition('is_resource', 'eq', false)], messages(3)), no: messages(2) },
  ]).flat()
}

/** Editing a rule with many steps. */
export async function rows(): Promise<Rows> {
  const program = await startHurried()
  const { page, cloud } = program
  await page.getByRole('link', { name: 'AI客服' }).click()
  await button(program, '设置').waitFor()
  cloud.order({ do: 'colleague', kind: 'automation', record: RULE, data: { nodes: longFlow() } })
  await press(program, '设置')
  await press(program, '自动化列表')
  await press(program, RULE)
  const steps = page.locator('.flow-step')
  await steps.first().waitFor()
  const count = await steps.count()

  await page.getByLabel('消息内容').first().click()
  // Only the first key reports unsaved work to the console.
  await page.keyboard.press('b')
  const typing = await withinOneFrame(page, round => page.keyboard.press(round % 2 ? 'Backspace' : 'a'))

  // Synthetic events, since the browser sends those of a real drag at its own pace.
  const dataTransfer = await page.evaluateHandle(() => new DataTransfer())
  const palette = page.getByRole('complementary', { name: '动作' })
  await palette.getByRole('button', { name: '发送消息' }).dispatchEvent('dragstart', { dataTransfer })
  const step = await steps.first().boundingBox()
  if (!step) throw new Error('The flow is out of sight')
  // Alternates between the positions before and after the step.
  const over = (round: number) =>
    steps.first().dispatchEvent('dragover', { dataTransfer, clientY: step.y + step.height * (round % 2 ? 0.3 : 0.7) })
  const dragging = await withinOneFrame(page, over, 'dragover')
  await program.stop()
  return {
    [`a key in a message of a flow of ${count} steps`]: typing,
    'a move of the mark that shows where a step would land': dragging,
  }
}
