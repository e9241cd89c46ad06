/*
 * Checks the validators that guard requests to the mentor, to the host and to the tour. Accepted
 * and refused inputs share two id forms, so most refused ones differ from a valid one in a single
 * respect. The tour's functions throw, while the other validators return false.
 */
import { expect, test } from 'vitest'
import { validHostInput } from './article-request.ts'
import { resourceSessionId, valid } from './mentor-policy.ts'
import { action, presentation } from './tour.ts'

const id = 'a'.repeat(32)
const uuid = '12345678-1234-1234-1234-123456789abc'

// The fields must match exactly, so `workspace` with an id fails. `toString` fails because only
// the table's own keys count as operations, not inherited ones.
test.each([
  [true, { operation: 'workspace' }],
  [false, { operation: 'workspace', id }],
  [true, { operation: 'ask', id, text: '问', key: 'question.1' }],
  [false, { operation: 'ask', id, text: ' ', key: 'question.1' }],
  [true, { operation: 'companion', action: 'read', input: {} }],
  [false, { operation: 'companion', action: 'drop', input: {} }],
  [false, { operation: 'companion', action: 'read', input: { note: '长'.repeat(200_000) } }],
  [false, { operation: 'toString' }],
])('the mentor takes it: %s %j', (expected, input) => expect(valid(input)).toBe(expected))

test('what else may cross to the host', () => {
  const ask = {
    operation: 'ask',
    key: uuid,
    sessionId: uuid,
    instruction: '',
    context: '',
    allowSearch: true,
    referenceUrl: '',
  }
  expect([ask, { ...ask, resultSpec: 1 }, { operation: 'cancel', key: uuid }].map(validHostInput)).toEqual([
    true,
    true,
    true,
  ])
  const { context: _, ...partial } = ask
  const long = { ...ask, instruction: 'x'.repeat(30_001) }
  // The last input would pass the mentor's `valid`, as 32 letters fit its key pattern, but the
  // host refuses it.
  expect([partial, long, { ...ask, more: 1 }, { operation: 'request', key: id }].map(validHostInput)).toEqual([
    false,
    false,
    false,
    false,
  ])
  // A UUID needs the prefix, and 32 letters after the prefix lack the dashed groups.
  expect([id, `session-${uuid}`, uuid, `session-${id}`].map(resourceSessionId)).toEqual([true, true, false, false])
})

test('a press in the helper’s tip counts only for the step that is shown', () => {
  expect(action({ token: uuid, action: 'next' }, uuid)).toEqual({ token: uuid, action: 'next' })
  for (const input of [
    { token: uuid, action: 'edit' },
    { token: id, action: 'next' },
  ]) {
    expect(() => action(input, uuid)).toThrow('无效的新手引导操作')
  }
  // Two equal tokens don't suffice when both are null.
  expect(() => action({ token: null, action: 'next' }, null)).toThrow()
  expect(() => presentation({ token: id, active: true })).toThrow('无效的新手引导请求')
})
