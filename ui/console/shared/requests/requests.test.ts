/*
 * Tests the reading of catalogues, the rules for unclear writes, the memory of open writes and the
 * building of queries. Page fetchers and a stubbed desktop bridge stand in for the cloud. The user
 * binding and the open writes are module state that outlasts a test, so the order of the
 * `bindUser` calls counts.
 */
import { expect, test, vi } from 'vitest'
import { cloudError } from '#common/cloud/exchange.ts'
import { fetchCatalogPages } from './catalog.ts'
import {
  bindUser,
  CustomerRequestError,
  customerRequest,
  isUnclear,
  type OutcomeRule,
  openBodies,
  queryOf,
  settlesBy,
} from './request.ts'

const rows = (from: number, count: number) => Array.from({ length: count }, (_, place) => ({ id: `${from + place}` }))

// Each triple is the total, the first id and the number of rows of one page. [250, 99, 100] thus
// repeats id 99, which the first page already had.
test.each([
  [
    'a list that ends',
    [
      [250, 0, 100],
      [250, 100, 100],
      [250, 200, 50],
    ],
    250,
  ],
  ['nothing', [[0, 0, 0]], 0],
  ['too many', [[1001, 0, 100]], '记录过多，请缩小搜索范围'],
  [
    'a new total',
    [
      [250, 0, 100],
      [251, 100, 100],
    ],
    '列表已更新，请重新加载',
  ],
  [
    'a row on two pages',
    [
      [250, 0, 100],
      [250, 99, 100],
    ],
    '列表已更新，请重新加载',
  ],
  ['a short page', [[250, 0, 99]], '列表已更新，请重新加载'],
] as [string, [number, number, number][], number | string][])('a catalogue reads %s', async (_, pages, expected) => {
  const fetchPage = async (offset: number) => {
    // The offset picks the page: 200 leads to the third triple.
    const [total, from, count] = pages[offset / 100] ?? [0, 0, 0]
    return { total, items: rows(from, count) }
  }
  const read = fetchCatalogPages(fetchPage, () => 'one')
  if (typeof expected === 'string') await expect(read).rejects.toThrow(expected)
  else expect((await read).items).toHaveLength(expected)
})

test('a catalogue stops when the enterprise changes under it', async () => {
  // The scope is still "one" at the start and at the check before the fetch; the fetch changes it,
  // so the check after it must throw.
  const scope = vi.fn(() => 'one')
  const fetchPage = async () => {
    scope.mockReturnValue('two')
    return { total: 250, items: rows(0, 100) }
  }
  await expect(fetchCatalogPages(fetchPage, scope)).rejects.toThrow('企业已切换，请重新加载')
})

test.each([
  ['standard', [0, 500, 'broken']],
  ['with time-out', [0, 408, 500, 'broken']],
  ['cloud-only', [0, 500]],
  ['upload', [0, 401, 408, 423, 500, 'broken']],
  ['with conflict', [0, 409, 500, 'broken']],
] as [OutcomeRule, (number | string)[]][])('what leaves a write open: %s', (rule, expected) => {
  const failures = [0, 400, 401, 408, 409, 422, 423, 500, 'broken']
  // A string becomes a plain `Error`, which stands for a failure without an answer; "cloud-only"
  // is the one rule that doesn't count it as open.
  const errorOf = (failure: number | string) =>
    typeof failure === 'number' ? new CustomerRequestError('', failure) : new Error(failure)
  expect(failures.filter(failure => isUnclear(rule, errorOf(failure)))).toEqual(expected)
})

test('a request that is sent again and not let in may have been done the first time', () => {
  const settled = (status: number, resent: boolean) =>
    settlesBy('with time-out')({ status }, resent, new CustomerRequestError('', status))
  // A 401 settles the first attempt as refused, but after a resend it says nothing about the
  // earlier one. A 409 is an answer to the request itself, so it stays refused even then.
  expect([settled(401, false), settled(401, true), settled(409, true)]).toEqual(['refused', 'unclear', 'refused'])
})

test.each([
  ['正在安装更新，请稍候', true],
  ['请求内容过大', false],
])('“%s” is told in these words, and leaves a write open: %s', async (message, isOpen) => {
  // The transport's prefix must be gone from the message. The second text also turns into a
  // `CustomerRequestError` with status 413, which is why it doesn't leave a write open.
  const refusal = new Error(`Error invoking remote method 'x': Error: ${message}`)
  vi.stubGlobal('window', { dovrelDesktop: { privateCustomerRequest: () => Promise.reject(refusal) } })
  const error = await customerRequest('GET', '/channels').catch((error: Error) => error)
  expect(error).toMatchObject({ message })
  expect(isUnclear('standard', error)).toBe(isOpen)
})

test.each([
  ['stored', { id: 'a' }, []],
  ['refused', cloudError(422, '内容不符合要求'), []],
  ['lost', cloudError(503, '云端连接中断'), ['周六新品']],
  ['cut off by the end of the session', cloudError(401, '登录已失效', 'AUTH_SESSION_EXPIRED'), ['周六新品']],
])('which writes may have been stored unseen: one that was %s', async (_, answer, expected) => {
  vi.stubGlobal('window', { dovrelDesktop: { privateCustomerRequest: async () => answer } })
  bindUser('ann')
  const body = { name: '周六新品', data: {} }
  await customerRequest('POST', '/records/mass_send', body, 'key-00000001').catch(() => {})
  // Signing out keeps the open bodies so that they can still be read; the sign-in of bob then
  // clears them.
  bindUser('')
  expect(openBodies()).toEqual(expected.map(name => ({ ...body, name })))
  bindUser('bob')
  expect(openBodies()).toEqual([])
  bindUser('')
})

test('what is copied from a sheet can be searched for, and what is empty stays away', () =>
  expect(queryOf({ q: '林\t知夏\t', offset: 0, member_id: '', spoken: undefined })).toBe(
    `?q=${encodeURIComponent('林 知夏')}&offset=0`,
  ))
