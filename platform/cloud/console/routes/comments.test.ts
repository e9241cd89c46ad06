/*
 * Answers one comment three times with the version from a single search. The second reply passes
 * although the first has raised the version, because it is the first private one; the third
 * repeats the public reply and needs the current version.
 */
import { expect, test } from 'vitest'
import { cloudForEachTest } from '../../fixture.ts'

const local = cloudForEachTest()

test('a comment that was answered in public can be answered in private, but by no older view in public again', async () => {
  const token = local.signIn()
  const ask = (path: string, body: unknown, key?: string) =>
    local.ask('POST', `/v1/private-customer/comments/${path}`, { token, body, key })
  const filter = { platform: 'wx_video', q: '', start: 0, end: 0, channel_ids: [], states: ['unreplied'] }
  const { value } = await ask('search', { ...filter, limit: 1, offset: 0 })
  const [{ id, version }] = value.items
  const reply = async (action: string, key: string) =>
    (await ask(`${id}/actions`, { expected_version: version, action, text: '有的' }, key)).status

  expect(await reply('public_reply', 'reply-01')).toBe(200)
  // Lets the platform finish the first reply, which is when the version rises.
  local.pass(10_000)
  expect([await reply('private_reply', 'reply-02'), await reply('public_reply', 'reply-03')]).toEqual([200, 409])
})
