/*
 * Checks which templates each tab and event filter offers, and that flows built from one template
 * are independent. Expected values are positions in AUTOMATION_TEMPLATES, so inserting or
 * reordering templates means renumbering them.
 */
import { expect, test } from 'vitest'
import { AUTOMATION_TEMPLATES, filterAutomationTemplates, type TemplateTab } from './templates.ts'

/**
 * Positions count from 1: the first template is 1, not 0.
 */
const places = (tab: TemplateTab, event?: string) =>
  filterAutomationTemplates(tab, event).map(template => AUTOMATION_TEMPLATES.indexOf(template) + 1)

test.each<[TemplateTab, string | undefined, number[]]>([
  ['popular', undefined, [1, 7, 10, 15, 18, 19]],
  ['popular', 'customer_message', [1, 7, 10, 15, 18, 19]],
  ['popular', 'conversation_opened', []],
  ['xiaohongshu', 'conversation_opened', [13, 14, 15, 16, 17, 18, 19, 20]],
  ['video', undefined, [21, 22]],
  ['event', 'conversation_opened', [2, 9, 13, 14, 20]],
  ['event', undefined, AUTOMATION_TEMPLATES.map((_, index) => index + 1)],
])('the tab %s with the event %s offers %j', (tab, event, expected) => expect(places(tab, event)).toEqual(expected))

test('flows of one template share nothing', () => {
  const idsIn = (value: unknown) => JSON.stringify(value).match(/"id":"[^"]+"/g) ?? []
  for (const { name, build } of AUTOMATION_TEMPLATES) {
    const [one, other] = [build(), build()]
    // The set drops duplicates, so its size reaches twice the count only if no id repeats within
    // or between the two flows.
    expect(new Set([...idsIn(one), ...idsIn(other)]).size, name).toBe(2 * idsIn(one).length)
    one.trigger.conditions?.items.push({ field: 'message_content', op: 'eq', value: 'x' })
    one.nodes.length = 0
    // After one flow is changed, the other must still match a fresh build. Ids are cut out because
    // every build makes new ones.
    expect(JSON.stringify(other).replaceAll(/"id":"[^"]+"/g, '')).toBe(
      JSON.stringify(build()).replaceAll(/"id":"[^"]+"/g, ''),
    )
  }
})
