import { expect, test } from 'vitest'
import { cloudForEachTest } from '../fixture.ts'

const local = cloudForEachTest()
test('x', async () => {
  const token = local.signIn()
  const root = '/v1/private-customer'
  const ask = async (m: string, p: string) => {
    const t = performance.now()
    const a = await local.ask(m, root + p, { token })
    console.log(m, p, a.status, Math.round(performance.now() - t) + 'ms', JSON.stringify(a.value).slice(0, 700))
    return a
  }
  await ask('GET', '/capabilities')
  await ask('POST', '/bootstrap')
  await ask('GET', '/workspaces')
  await ask('GET', '/members')
  await ask('GET', '/events?after=0')
  await ask('POST', '/presence')
  const l = await ask('GET', '/conversations?filter=all&limit=100&offset=0')
  await ask('GET', '/conversations/' + l.value.items[0].id)
  await ask('GET', '/conversations/' + l.value.items[0].id + '/messages?limit=100')
  for (const k of ['customer', 'channel', 'tag', 'tag_group', 'field', 'quick_reply', 'staff', 'smart_card'])
    await ask('GET', '/records/' + k + '?limit=2')
  await ask('GET', '/records/customer?limit=100&offset=200')
})
