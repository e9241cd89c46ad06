/*
 * Checks how the assistant stream deals with a refused token and with a change of account before,
 * during and after the request. The fixture answers the requests, and signing in again raises its
 * generation even for the same user.
 */
import { expect, test } from 'vitest'
import { id, json, otherId, setUp } from './fixture.ts'

const ask = ({ client }: ReturnType<typeof setUp>, owner = id) =>
  client.assistantStream('{}', 'key-12345', owner, new AbortController().signal)

test('a model stream is sent again after one 401 and belongs to its session to the end', async () => {
  const cloud = setUp([json({}, 401), new Response('event')])
  const answer = await ask(cloud)
  expect(cloud.sent.map(({ call, token, headers }) => [call, token, headers.get('idempotency-key')])).toEqual([
    ['POST /v1/assistant/messages', 'Bearer token-1', 'key-12345'],
    ['POST /v1/assistant/messages', 'Bearer token-2', 'key-12345'],
  ])
  if (!('body' in answer)) throw new Error('No stream')
  expect(await new Response(answer.body).text()).toBe('event')
  answer.verify()
  // The copy reports the same user and generation, yet a replaced credential source already ends
  // the stream's validity.
  cloud.client.configureAuth({ ...cloud.account })
  expect(answer.verify).toThrow('账号已变化')
  cloud.signIn(id)
  expect(answer.verify).toThrow('登录账号已变化')
})

test('a second 401 is an answer like any other and ends no session', async () => {
  const cloud = setUp([json({}, 401), json({ detail: '额度已用完' }, 401)])
  expect(await ask(cloud)).toEqual({ status: 401, error: { status: 401, message: '额度已用完' } })
  expect(cloud.account.snapshot().user?.id).toBe(id)
})

test('a model answer for somebody else is let go unread', async () => {
  // With no answer prepared, a request would fail with the fixture's own message, so this text
  // shows that none was sent.
  await expect(ask(setUp(), otherId)).rejects.toThrow('账号已变化')
  let cancelled = false
  const body = new ReadableStream({
    cancel() {
      cancelled = true
    },
  })
  const cloud = setUp([
    () => {
      // The account changes while the request is under way, after the session was found valid.
      cloud.signIn(id)
      return new Response(body)
    },
  ])
  await expect(ask(cloud)).rejects.toThrow('登录账号已变化')
  expect(cancelled).toBe(true)
})
