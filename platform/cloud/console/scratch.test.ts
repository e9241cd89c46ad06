/*
 * Walks through the console's endpoints as one signed-in user and prints each status, duration and
 * the start of the answer. It asserts nothing, so the test fails only when something throws. The
 * requests run one after another, with the bootstrap ahead of those that read the shop's data.
 */
import { test } from 'vitest'
import { cloudForEachTest } from '../fixture.ts'

const local = cloudForEachTest()
test('x', async () => {
  const token = local.signIn()
  const root = '/v1/private-customer'
  // `cut` limits how many characters of the JSON are printed; the whole answer is returned for the
  // calls that look into it.
  const ask = async (m: string, p: string, body?: unknown, key?: string, cut = 300) => {
    const t = performance.now()
    const a = await local.ask(m, root + p, { token, body, key })
    console.log(m, p, a.status, Math.round(performance.now() - t) + 'ms', JSON.stringify(a.value).slice(0, cut))
    return a
  }
  await ask('GET', '/capabilities')
  await ask('POST', '/bootstrap')
  await ask('GET', '/dashboard', undefined, undefined, 2600)
  const l = await ask('GET', '/conversations?filter=all&limit=100&offset=0')
  console.log(
    l.value.total,
    l.value.counts,
    l.value.items
      .slice(0, 30)
      .map((i: any) => [i.name, i.data.last_message, i.data.mode, i.response_reminder?.phase].join(' | '))
      .join('\n'),
  )
  const now = 1_800_000_000
  // The start of the day at UTC+8, in Unix seconds: shift by eight hours, round down to a day,
  // shift back. Here that is 1,799,942,400, sixteen hours before `now`.
  const day = Math.floor((now + 28800) / 86400) * 86400 - 28800
  // Two spans of seven days that touch without overlapping: the earlier one ends one second before
  // the later begins.
  await ask(
    'POST',
    '/reports',
    {
      current_start_time: day - 6 * 86400,
      current_end_time: day + 86399,
      previous_start_time: day - 13 * 86400,
      previous_end_time: day - 6 * 86400 - 1,
      sub_sources: [],
    },
    undefined,
    3000,
  )
  await ask('GET', `/usage?start=${day - 86400 * 6}&end=${day + 86399}`, undefined, undefined, 1200)
  const c = await ask('GET', '/records/customer?limit=100')
  console.log(c.value.total, c.value.items.map((i: any) => i.name).join(' '))
  await ask('GET', '/customer-resources', undefined, undefined, 1500)
  await ask('GET', '/customer-columns', undefined, undefined, 1500)
  for (const p of [
    '/materials/tag?scope=enterprise&offset=0&limit=100',
    '/materials/quick_reply?scope=personal&offset=0&limit=100',
    '/smart-cards/resources',
    '/smart-cards?q=&channel_id=&offset=0&limit=100',
    '/channel-cards/resources',
    '/settings/conversation_rules',
    '/conversation-resources/channel',
    '/usage/exports',
    '/customer-exports?offset=0&limit=100',
  ])
    await ask('GET', p)
})
