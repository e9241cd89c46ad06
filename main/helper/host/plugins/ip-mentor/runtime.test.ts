import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Context } from '#common/agent/context.ts'
import { emptyCompanionState } from '#common/companion/state.ts'
import type { AssemblyInput, Execution, HostEvents, HostServices, Tool } from '#platform/agent/contract.ts'
import { testChannel } from '../../fixture.ts'
import { toldCalendar } from './calendar-tool.ts'
import { apply, mentorDeliveryRules, normalizeMentorRules } from './runtime.ts'
import { topicOf } from './store/topic.ts'

let home = ''
beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'mentor-tools-'))
})
afterEach(() => rm(home, { recursive: true, force: true }))

const { signal } = new AbortController()

function start() {
  const main = testChannel()
  const ctx = Context.root<HostServices, HostEvents>()
  const tools = new Map<string, Tool>()
  const register = (tool: Tool) => {
    tools.set(tool.name, tool)
    return () => {}
  }
  ctx.provide('tools', () => ({ register }) as unknown as HostServices['tools'])
  ctx.provide('permissionPresets', () => ({ isListed: () => true }) as unknown as HostServices['permissionPresets'])
  ctx.provide('environment', () => ({ home, runtime: '', variables: {} }))
  apply(ctx, undefined, main.channel)
  const agent = { id: 'a'.repeat(32), session: { id: 'a'.repeat(32) } }
  // Because of the `?.`, a tool name that was never registered gives undefined instead of an
  // error.
  const use = async (name: string, args: object) =>
    tools.get(name)?.execute(args as Record<string, unknown>, { signal, turn: 1, agent } as unknown as Execution)
  const calendar = async (action: string, input?: object) =>
    JSON.parse(String(await use('ip_companion', { action, input })))
  // The `next` passed in returns the same empty assembly, so the text found here is what the
  // plugin added.
  const assemble = async () => {
    const [handler] = ctx.handlers('system-prompt/assemble')
    const assembly = { contexts: [] }
    const input = { signal, agent } as unknown as AssemblyInput
    return (await handler?.(assembly, input, async () => assembly))?.contexts[0]?.text
  }
  return { ...main, use, calendar, assemble }
}

test('the cloud’s rules reach the mentor, and the last ones hold while it is silent', async () => {
  const { assemble, said, say } = start()
  const answerWith = async (outcome: object) => {
    const before = said('mentor-resource').length
    // Not awaited yet: the handler waits for the answer that is only sent below, so awaiting here
    // would hold the test until the plugin's own time limit.
    const text = assemble()
    await vi.waitFor(() => expect(said('mentor-resource')).toHaveLength(before + 1))
    const { requestId = '' } = said('mentor-resource').at(-1) ?? {}
    say({ kind: 'mentor-resource-response', requestId, ...outcome })
    return text
  }
  const rules = '不承诺流量。普通问题默认 200 至 350 字；先问清楚。'
  // The sentence about 200 to 350 characters goes together with its semicolon, so the two
  // sentences around it close up.
  const expected = `不承诺流量。先问清楚。\n\n${mentorDeliveryRules}`
  expect(await answerWith({ value: { config: { rules } } })).toBe(expected)
  // The error brings no rules, so the text still holds those of the first answer.
  expect(await answerWith({ error: '导师知识服务暂不可用' })).toBe(expected)
  expect(normalizeMentorRules(undefined)).toBe('')
})

const topic = (id: string, more: object = {}) => ({
  id,
  title: `选题${id}`,
  date: '2026-01-05',
  targets: ['copy'],
  angle: '从老客讲起',
  copy: '写好的正文',
  ...more,
})

test('a topic that the mentor moves or renames keeps what it had', async () => {
  const { calendar } = start()
  const topics = Array.from({ length: 10 }, (_, at) => topic(`b:${at}`))
  await calendar('save_batch', { id: 'b', topics })
  // Only the id and the date are passed; title and angle must come from the batch.
  const adopted = await calendar('adopt', { batchId: 'b', topics: [{ id: 'b:3', date: '2026-01-09' }] })
  expect(adopted.topics).toMatchObject([{ title: '选题b:3', date: '2026-01-09', angle: '从老客讲起' }])
  const renamed = await calendar('save_topic', { topic: { id: 'b:3', title: '新标题' } })
  // Adopted at version 0, then saved once, hence version 1.
  expect(renamed.topics).toMatchObject([{ title: '新标题', date: '2026-01-09', copy: '写好的正文', version: 1 }])
})

test('a large calendar doesn’t fill the model’s memory', () => {
  // The copy alone comes to 600 × 500 = 300,000 characters, against the 20,000 allowed below.
  const topics = Array.from({ length: 600 }, (_, at) => topicOf(topic(`t${at}`, { copy: '长'.repeat(500) })))
  const state = { ...emptyCompanionState(), topics }
  const text = toldCalendar(state, {})
  expect(text.length).toBeLessThan(20_000)
  expect(JSON.parse(text)).toMatchObject({ topicCount: 600 })
  expect(JSON.parse(toldCalendar(state, { items: [{ id: 't7' }] })).topics).toMatchObject([{ id: 't7' }])
})
