import type { ConversationListPage, MessagePage } from '#common/console/conversations.ts'
import { press } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

/** Opens the customer-service console. */
export const openConsole = ({ page }: RunningProgram) => page.getByRole('link', { name: 'AI客服' }).click()

export async function openSettings(program: RunningProgram, section: string): Promise<void> {
  await openConsole(program)
  await press(program, '设置')
  await press(program, section)
}

/** Begins a mass message to the customers of a WeCom account. */
export async function beginMassMessage(program: RunningProgram, name: string): Promise<void> {
  await openSettings(program, '企微群发任务')
  await press(program, '新增任务')
  await program.page.getByLabel('任务名称').fill(name)
  await press(program, '请选择账号')
  await program.page.getByLabel(/企微/).check()
  await program.page.keyboard.press('Escape')
}

/** All messages of a customer's conversation, as the cloud has stored them. */
export async function messagesOf(program: RunningProgram, customer: string): Promise<MessagePage['items']> {
  const read = (path: string) =>
    program.call('privateCustomerRequest', { method: 'GET', path: `/v1/private-customer${path}` })
  const { items } = (await read('/conversations?filter=all&limit=100&offset=0')) as ConversationListPage
  const id = items.find(({ name }) => name === customer)?.id
  return ((await read(`/conversations/${id}/messages?limit=100`)) as MessagePage).items
}

/** What the shop's people have said to a customer, as the cloud has stored it. */
export const saidTo = async (program: RunningProgram, customer: string): Promise<string[]> =>
  (await messagesOf(program, customer)).filter(({ data }) => data.actor_name).map(({ content }) => content)
