/*
 * Checks that a caller made by `accountCaller` sends a request for the account it was set up with,
 * converts broken or refused answers into failures, and stops once that account has changed.
 * `setUp` wires a mocked request to a scope over a mutable account, which a test changes to end
 * the scope.
 */
import { expect, test, vi } from 'vitest'
import { accountScope } from '#common/account.ts'
import { cloudError } from '#common/cloud/exchange.ts'
import { accountCaller, refusal } from './account-caller.ts'

const job = `/v1/jobs/${'a'.repeat(32)}` as const

function setUp(answer: unknown) {
  const account = { generation: 1, user: { id: 'ann' } }
  const request = vi.fn(async (): Promise<unknown> => answer)
  // Hands out a copy, so that a later `account.generation++` can't alter an object that was read
  // before.
  const work = accountScope(() => ({ ...account }), '账号已变化')
  return { account, request, call: accountCaller(request, work, refusal('暂时不可用')) }
}

test('a call is sent for its account, and its answer read as the row says', async () => {
  const { request, call } = setUp({ id: 'a', status: 'queued' })
  expect(await call('GET', job)).toMatchObject({ status: 'queued', snapshot: {} })
  expect(request).toHaveBeenCalledWith({ method: 'GET', path: job }, { ownerId: 'ann', generation: 1 })
  // A broken answer counts as none: an order stays unclear and is looked up.
  await expect(setUp({}).call('GET', job)).rejects.toMatchObject({ status: 0, code: 'BROKEN_ANSWER' })
  await expect(setUp(cloudError(409, '')).call('GET', job)).rejects.toMatchObject({
    message: '暂时不可用',
    status: 409,
  })
})

test('neither an answer nor a refusal reaches the work of an account that has gone, and nothing more is sent', async () => {
  for (const answer of [{ id: 'a', status: 'queued' }, cloudError(401, '登录已失效')]) {
    const { account, request, call } = setUp(answer)
    request.mockImplementationOnce(async () => {
      account.generation++
      return answer
    })
    await expect(call('GET', job)).rejects.toThrow('账号已变化')
    // This second call fails at the check before sending, hence still one request; the first fails
    // at the check after its answer.
    await expect(call('GET', job)).rejects.toThrow('账号已变化')
    expect(request).toHaveBeenCalledTimes(1)
  }
})
