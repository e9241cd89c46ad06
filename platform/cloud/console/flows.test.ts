/*
 * Pins down which fault `flowTrouble` reports and the exact sentence for it, including the path to
 * a step inside a branch. Each row lays its changes over a sound template, so the fault it names
 * is the only one expected.
 */
import { expect, test } from 'vitest'
import { ifNode, newAutomationNode, sendTextNode, waitNode } from '#common/channels/flows/factories.ts'
import type { AutomationFlowData, AutomationNode } from '#common/channels/flows/records.ts'
import { AUTOMATION_TEMPLATES } from '#common/channels/flows/templates.ts'
import { flowTrouble } from './flows.ts'

/**
 * Builds a new flow on each call, so no case sees another's changes.
 */
const welcome = () => AUTOMATION_TEMPLATES[1]?.build() as AutomationFlowData
/**
 * Replaces the whole list of nodes and keeps the template's trigger and scope.
 */
const doing = (...nodes: AutomationNode[]) => ({ ...welcome(), nodes })
const isSpoken = { field: 'is_spoken', op: 'eq', value: false }

// Changes replace whole top-level keys, so a row that changes `trigger` must give all of it. A
// sound flow may come back as false or undefined; the `||` makes both undefined.
test.each<[string, Partial<AutomationFlowData>, string | undefined]>([
  ['a ready template', {}, undefined],
  ['no event', { trigger: { event: '', first_only: null, mode: '' } }, '请选择触发事件'],
  [
    'a wait without an end',
    { trigger: { event: 'customer_no_reply', first_only: false, mode: 'any', timeout_seconds: 0 } },
    '触发事件“顾客一段时间未响应”：超时时间要在1到2592000秒之间',
  ],
  ['an empty message', doing(waitNode(), sendTextNode(' ')), '第2步“发送消息”：请填写消息内容，最多2000字'],
  [
    'one in a branch',
    doing({ ...ifNode([isSpoken], []), no: [newAutomationNode('end'), newAutomationNode('tag')] }),
    '第1步“如果”的“否则”中第2步“添加顾客标签”：请选择顾客标签',
  ],
  [
    'a branch in a branch',
    doing(ifNode([isSpoken], [ifNode([isSpoken], [])])),
    '第1步“如果”的“如果”中第1步“如果”不能放在这里',
  ],
  ['a number out of bounds', { execution_limit: 0 }, '生效次数要在1到1000之间'],
  [
    'a day that ends before it begins',
    { schedule: [{ day: 6, start: 600, end: 60 }] },
    '周日的第1个时间段：结束时间要晚于开始时间',
  ],
  [
    'an action that nothing can run yet',
    { ...doing({ ...newAutomationNode('video_interact'), like: true }), enabled: true },
    '“视频号 - 主页互动”要等渠道接通后才能启用',
  ],
])('%s', (_, changes, expected) => expect(flowTrouble({ ...welcome(), ...changes }) || undefined).toBe(expected))
