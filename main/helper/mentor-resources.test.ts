/*
 * Checks that lookups stay bound to the account and generation they were started for, and that a
 * refusal by the cloud rejects. `start` gives each test a fake request and an account that it can
 * change midway.
 */
import { expect, test, vi } from 'vitest'
import { cloudError } from '#common/cloud/exchange.ts'
import { createMentorResources } from './mentor-resources.ts'

const scope = { ownerId: 'a'.repeat(32), generation: 1 }

function start(answer: unknown = { rules: '' }) {
  // A copy, so that raising the generation leaves `scope` at 1.
  const account = { ...scope }
  const request = vi.fn(async (): Promise<unknown> => answer)
  const resources = createMentorResources({
    snapshot: () => ({ generation: account.generation, user: { id: account.ownerId } }),
    request,
  })
  return { account, request, resources }
}

test('the mentor looks things up only for the account of her host', async () => {
  const { account, request, resources } = start()
  expect(await resources('search', ' \n', scope)).toEqual({ status: 'available', mode: 'none', items: [] })
  expect(request).not.toHaveBeenCalled()
  expect(await resources('prepare', '', scope)).toEqual({
    config: { rules: '' },
    knowledge: { status: 'not_searched', items: [] },
  })
  // The account changes while the request is under way, so its answer has to be discarded.
  request.mockImplementationOnce(async () => {
    account.generation++
    return {}
  })
  await expect(resources('prepare', '', scope)).rejects.toThrow('登录账号已变化')
  await expect(resources('search', '定位', scope)).rejects.toThrow('登录账号已变化')
  // The two `prepare` calls. The last search is rejected before it sends anything.
  expect(request).toHaveBeenCalledTimes(2)
})

test('what the cloud refuses is no knowledge', async () => {
  // The error is returned as a value, not thrown, and must not pass for a search result.
  const { resources } = start(cloudError(503, '稍后再试'))
  await expect(resources('search', '定位', scope)).rejects.toThrow('稍后再试')
})
