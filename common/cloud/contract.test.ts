import { expect, test } from 'vitest'
import { type CallerOf, type CloudRequests, readAnswer } from './contract.ts'
import type { ConsoleRequests } from './policies/private-customer-policy.ts'

const id = 'a'.repeat(32)

/** Checked by the compiler: it must report an error for each of these lines. */
const held = async (call: CallerOf<CloudRequests>) => {
  const { progress } = await call('GET', `/v1/jobs/${id}`)
  const found = await call('GET', `/v1/jobs/by-key/${id}`)
  await call('DELETE', `/v1/assets/${id}`)
  await call('POST', '/v1/commerce/portrait-groups', { id, name: '小禾' })
  // @ts-expect-error a misspelt path
  await call('GET', '/v1/storage/usag')
  // @ts-expect-error the method of another request
  await call('PUT', `/v1/jobs/${id}`)
  // @ts-expect-error a missing member of the body
  await call('POST', '/v1/commerce/portrait-groups', { id })
  // @ts-expect-error a body where none belongs
  await call('DELETE', `/v1/assets/${id}`, { id })
  // @ts-expect-error a paid order without a key
  await call('POST', '/v1/remix/jobs', { id })
  // @ts-expect-error a member that the answer doesn't have
  return [progress, found.result]
}

const heldConsole = async (call: CallerOf<ConsoleRequests>) => {
  const { version } = await call('PUT', `/customers/${id}/tags`, { tag_ids: [id], expected_version: 1 })
  // @ts-expect-error a missing member of the body
  await call('PUT', '/team/settings', { name: '面包房' })
  // @ts-expect-error a message without a key
  await call('POST', `/conversations/${id}/messages`, { text: '您好', expected_version: version })
  // @ts-expect-error a member that the answer doesn't have
  return (await call('GET', '/conversations')).rows
}

void [held, heldConsole]

test('an answer is read by the row of its request, whatever ids stand in the path', () => {
  expect(readAnswer('GET', '/v1/jobs/j', { id: 'j', status: 'queued' })).toMatchObject({ snapshot: {} })
  expect(readAnswer('GET', '/v1/jobs/by-key/k?x=1', { status: 'unknown' })).toEqual({ status: 'unknown' })
  expect(() => readAnswer('GET', '/v1/jobs/j', {})).toThrow('云端返回的内容不完整')
  expect(readAnswer('DELETE', '/v1/jobs/j', 'whatever')).toBe('whatever')
})

test.each([
  [
    '/v1/creation/models',
    { models: [{ id: 'm', capabilities: { commerceDurations: null } }], scenes: [] },
    { models: [{ id: 'm', capabilities: {} }], scenes: [] },
  ],
  ['/v1/packaging-templates', { templates: [{ id: 't', preview: null }] }, { templates: [{ id: 't' }] }],
  ['/v1/cover-templates/static', { templates: [{ id: 't', categories: null }] }, { templates: [{ id: 't' }] }],
  ['/v1/heartfelt/library/i', { category: '客户感恩', music: null, sources: null }, { category: '客户感恩' }],
])('null in the answer of %s is absent', (path, answer, expected) =>
  expect(readAnswer('GET', path, answer)).toEqual(expected),
)
