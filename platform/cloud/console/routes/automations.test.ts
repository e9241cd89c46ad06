/*
 * Runs the automation routes against a local cloud: one test makes a rule, breaks it and reorders
 * the list, the other tries the same with too few permissions. Each test signs in afresh and calls
 * bootstrap first, and `send` picks up the token of that sign-in. The first test depends on its
 * order of calls, because it reuses an order revision that was read before the new rule existed.
 */
import { beforeEach, expect, test } from 'vitest'
import { sendTextNode } from '#common/channels/flows/factories.ts'
import type { AutomationFlow } from '#common/channels/flows/records.ts'
import { AUTOMATION_TEMPLATES } from '#common/channels/flows/templates.ts'
import { cloudForEachTest } from '../../fixture.ts'
import { flowTrouble } from '../flows.ts'

const local = cloudForEachTest()
let token: string
beforeEach(async () => {
  token = local.signIn()
  await send('POST', '/bootstrap')
})
const send = (method: string, path: string, body?: unknown, key?: string) =>
  local.ask(method, `/v1/private-customer${path}`, { token, body, key })
const list = async (query = '') => (await send('GET', `/automations?q=&offset=0&limit=100${query}`)).value
const names = (items: AutomationFlow[]) => items.map(({ name }) => name)

test('a rule is made, switched on and put first', async () => {
  const { items, total, order_revision } = await list()
  expect(total).toBe(5)
  expect(items.filter(({ data }: AutomationFlow) => flowTrouble(data))).toEqual([])
  expect(names((await list('&enabled=true')).items)).toHaveLength(2)

  // The extra key checks that data the console doesn't know survives saving, next to the
  // created_by that the cloud adds.
  const data = { ...AUTOMATION_TEMPLATES[1]?.build(), made_elsewhere: 1 }
  const { value: made } = await send('POST', '/records/automation', { name: '新规则', data }, 'key-of-a-rule')
  expect(made.data).toMatchObject({ made_elsewhere: 1, created_by: expect.any(String) })
  // The current version is sent along, so the 422 is about the nodes and not about a conflict.
  const broken = { name: '新规则', data: { ...data, nodes: [sendTextNode()] }, expected_version: made.version }
  expect(await send('PUT', `/records/automation/${made.id}`, broken)).toMatchObject({ status: 422 })

  // The cloud takes the wanted positions from the order of these keys, so the object must be built
  // in list order.
  const versions = (flows: AutomationFlow[]) => Object.fromEntries(flows.map(({ id, version }) => [id, version]))
  const order = (revision: number, flows: AutomationFlow[]) =>
    send('PUT', '/automations/order', { revision, versions: versions(flows) })
  // A rule was added after this list was read.
  expect(await order(order_revision, items.toReversed())).toMatchObject({ status: 409 })
  // Six rules now exist, so the five read at first are too few, while the new one plus those five
  // is complete.
  const wanted = [made, ...items]
  expect(await order(order_revision, wanted)).toMatchObject({ status: 200 })
  expect(names((await list()).items)).toEqual(names(wanted))
  // The revision was used up by the successful call before; the list is also one rule short.
  expect(await order(order_revision, items)).toMatchObject({ status: 409 })
})

test('whoever has no part in the rules can’t make one', async () => {
  // The token was issued before this order, so the narrower menus must hold for a member who is
  // already signed in. The rule itself is a valid template, which leaves the permission as the
  // reason for the 403.
  local.order({ do: 'console-access', menus: ['customers'] })
  const rule = { name: '新规则', data: AUTOMATION_TEMPLATES[1]?.build() }
  expect(await send('POST', '/records/automation', rule, 'key-of-a-rule')).toMatchObject({ status: 403 })
})
