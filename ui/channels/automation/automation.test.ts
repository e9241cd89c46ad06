/*
 * Pins down the wording that describes an automation flow and its scope, how a stored flow becomes
 * something to edit or copy, and how clock times are converted. The description tests are tables:
 * each row pairs partial flow data with the exact Chinese text expected for it. Several rows hold
 * missing or null members, or types that can't be resolved, and still expect a readable sentence.
 * The remaining tests compare whole objects with what the factories return.
 */
import { expect, test } from 'vitest'
import { ifNode, newAutomationFlow, newTrigger, sendTextNode, waitNode } from '#common/channels/flows/factories.ts'
import type { AutomationFlowData, StoredFlow } from '#common/channels/flows/records.ts'
import { describeAutomationFlow, describeAutomationScope } from './describe.ts'
import { formatClockSeconds, parseClockSeconds } from './scope/week.ts'
import { targetOfCopy, targetOfRow } from './target.ts'

/**
 * Only this trigger has a label, so a trigger of type `gone` falls back to the plain '当触发时'.
 */
const resources = { triggers: { customer_message: '顾客发送消息' } }
const trigger = newTrigger('customer_message')

// Just the first action is named, followed by a count: the first row passes in three action nodes
// and reads 2. A trigger in `custom` mode yields the condition phrase even without an if node, and
// an if node with nothing in it counts as no action.
test.each<[Partial<AutomationFlowData>, string]>([
  [
    { trigger, nodes: [ifNode([], [sendTextNode(), waitNode()]), waitNode()] },
    '当顾客发送消息时，如果满足指定条件，执行发送消息等 2 个动作',
  ],
  [
    { trigger: { ...trigger, mode: 'custom' }, nodes: [waitNode()] },
    '当顾客发送消息时，如果满足指定条件，执行延迟等待',
  ],
  [{ trigger, nodes: [ifNode([], [])] }, '当顾客发送消息时，如果满足指定条件，无动作'],
  [{ trigger: newTrigger('gone'), nodes: [{ id: '1', type: 'dance' } as never] }, '当触发时，执行执行动作'],
  [{}, '当触发时，无动作'],
  [{ trigger: null, nodes: null } as never, '当触发时，无动作'],
])('%j reads %s', (data, expected) => expect(describeAutomationFlow(data, resources)).toBe(expected))

// A limit of 3 adds '生效 3 次', while 1000 adds nothing to the text.
test.each<[Partial<AutomationFlowData>, string]>([
  [{}, '所有渠道生效'],
  [{ channel_ids: null, schedule: null, execution_limit: null } as never, '所有渠道生效'],
  [
    { channel_ids: ['a'], schedule: [{ day: 0, start: 0, end: 60 }], execution_limit: 3 },
    '指定时间、渠道生效 · 生效 3 次',
  ],
  [{ channel_ids: ['a'], execution_limit: 1000 }, '指定渠道生效'],
])('the scope of %j reads %s', (data, expected) => expect(describeAutomationScope(data)).toBe(expected))

test('a copy doesn’t run, belongs to nobody and leaves the original alone', () => {
  // `own` stands for a member that the factory doesn't set. It has to survive copying, while
  // `enabled` and `created_by` return to the factory's values.
  const data = { ...newAutomationFlow(), enabled: true, created_by: 'me', nodes: [sendTextNode('好')], own: 1 }
  const row: StoredFlow = { id: '1', name: '欢迎语', version: 2, updated_at: 0, data }
  const copy = targetOfCopy(row)
  expect(copy).toEqual({
    preview: false,
    name: '欢迎语（副本）',
    data: { ...newAutomationFlow(), nodes: data.nodes, own: 1 },
  })
  // The nodes must be new objects, or editing the copy would change the original.
  expect(copy.data.nodes[0]).not.toBe(data.nodes[0])
  // A flow without a trigger is replaced by an empty one and keeps its name.
  expect(targetOfRow({ ...row, data: { enabled: true } })).toMatchObject({ name: '欢迎语', data: newAutomationFlow() })
  // Other missing members are filled in.
  expect(targetOfRow({ ...row, data: { trigger } }).data).toEqual({ ...newAutomationFlow(), trigger })
  // So is null, except in what only the cloud knows and gets back.
  const hollow = { trigger, channel_ids: null, nodes: null, own: null } as never
  // `channel_ids` and `nodes` fall back to the defaults, but `own` stays null.
  expect(targetOfRow({ ...row, data: hollow }).data).toEqual({ ...newAutomationFlow(), trigger, own: null })
})

// 86400 seconds is 24:00, which is written as 23:59 and read back as 86340, so that one value
// doesn't survive the round trip. Whole minutes before it do: 32400 is 9 × 3600 and returns
// unchanged from 09:00.
test('the end of a day is its last minute', () =>
  expect([86_400, 86_340, 32_400, 0].map(formatClockSeconds).map(clock => [clock, parseClockSeconds(clock)])).toEqual([
    ...[
      ['23:59', 86_340],
      ['23:59', 86_340],
    ],
    ...[
      ['09:00', 32_400],
      ['00:00', 0],
    ],
  ]))
