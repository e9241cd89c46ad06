/*
 * Checks the rules for authorising a person: the countdown of a QR code, the reuse of a stored
 * request, the renewal of a code and the choice of people to offer. Times, ids and cloud calls are
 * passed in as arguments, so no fake clock or network is needed. Cases copy the shared `group`
 * with changes and leave the original as it is.
 */
import { expect, test, vi } from 'vitest'
import type { PortraitGroup } from '#common/creation/persons.ts'
import { CloudCallError } from '#ui/kit/cloud/request.ts'
import {
  authorizationCountdown,
  authorizedPortraitPersons,
  choosePortraitGroupRequest,
  refreshPortraitAuthorization,
  stampPortraitReceipt,
} from './rules.ts'

const group: PortraitGroup = { id: 'a', name: '店长', status: 'awaiting_authorization' }
const over = { expired: true, text: '二维码已过期，请刷新二维码' }
const left = (time: string) => ({ expired: false, text: `二维码剩余有效时间 ${time}，使用后失效` })

test('the code counts down by this machine alone', () => {
  // 9000 − 7200 leaves 1800 seconds, counted from the arrival at 50,000 ms. Only the difference
  // between the server's two times matters, so the local clock needn't agree with it.
  const arrived = stampPortraitReceipt({ ...group, authorization_expires_at: 9000, server_time: 7200 }, 50_000)
  const at = (ms: number) => authorizationCountdown(arrived, 50_000 + ms)
  // A clock set back by 5 seconds counts as no time passed. Seconds are rounded up: 1799.001 still
  // reads 30:00, and the last half second reads 00:01.
  expect([at(-5000), at(999), at(1000), at(1_799_500)]).toEqual([
    left('30:00'),
    left('30:00'),
    left('29:59'),
    left('00:01'),
  ])
  // The time alone ends the code, although the status still says that it waits.
  expect(at(1_800_000)).toEqual(over)
  expect(authorizationCountdown({ ...arrived, status: 'expired' }, 50_000)).toEqual(over)
  // Without the three times there is nothing to count, so the general text is expected.
  expect(authorizationCountdown(group, 0)).toMatchObject({ expired: false, text: expect.stringContaining('30分钟') })
  expect(authorizationCountdown({ ...arrived, status: 'active' }, 0).text).toBe('')
})

test.each([
  ['no record of it', [], false, 'a'],
  ['one that still waits', [group], false, 'a'],
  ['one that still waits, given up', [group], true, 'new'],
  ['one that has agreed', [{ ...group, status: 'active' as const }], false, 'new'],
  ['an expired one', [{ ...group, status: 'expired' as const }], false, 'new'],
])('the stored request is sent again as long as it may come to something: %s', (_, groups, force, id) => {
  // The blank name matters only for a new request, which falls back to '我的形象'; a reused one keeps
  // '店长'.
  const chosen = choosePortraitGroupRequest({ id: 'a', name: '店长' }, groups, ' ', () => 'new', force)
  expect(chosen).toEqual({ id, name: id === 'a' ? '店长' : '我的形象' })
})

test('an answer that has nothing new to say leads to a new code, any other failure does not', async () => {
  const begin = vi.fn(async () => {})
  const refuse = (status: number) => async () => {
    throw new CloudCallError({ status, message: '暂时无法查询' })
  }
  // A 409 means no news, so the group stays expired and `begin` runs.
  await refreshPortraitAuthorization({ ...group, status: 'expired' }, refuse(409), begin)
  expect(begin).toHaveBeenCalledOnce()
  // A 500 is passed on to the caller, and the count below stays at one.
  await expect(refreshPortraitAuthorization(group, refuse(500), begin)).rejects.toThrow('暂时无法查询')
  expect(begin).toHaveBeenCalledOnce()
})

test('only people with a photo to show can be chosen', () => {
  const item = (place: number, group_id: string, status: 'active' | 'failed' = 'active') => ({
    id: `look-${place}`,
    asset_id: `photo-${place}`,
    name: '',
    group_id,
    status,
  })
  const groups = ['a', 'b', 'c'].map(id => ({ ...group, id, status: id === 'c' ? group.status : ('active' as const) }))
  // 'a' loses photo 1, whose item failed, and keeps 2 and 3. 'b' drops out because photo 4 has no
  // media, and 'c' because the group isn't active, though photo 5 is there.
  const items = [item(1, 'a', 'failed'), item(2, 'a'), item(3, 'a'), item(4, 'b'), item(5, 'c')]
  const media = new Map(['photo-1', 'photo-2', 'photo-3', 'photo-5'].map(id => [id, { id, name: '', url: id }]))
  const people = authorizedPortraitPersons({ groups, items, authorization_available: true }, media)
  expect(people).toMatchObject([{ id: 'a', count: 2, cover: { id: 'photo-2' } }])
})
