import { afterEach, expect, test } from 'vitest'
import { startTestHost } from './testing/host.ts'
import { testModel } from './testing/model.ts'

const ends: (() => unknown)[] = []
afterEach(async () => {
  for (const end of ends.splice(0).reverse()) await end()
})

test('an answer grows in the log and on the socket', async () => {
  const model = await testModel(() => '你好，我在。')
  ends.push(model.close)
  const host = await startTestHost({ modelUrl: model.url })
  ends.push(host.stop)
  await host.create('talk')
  const socket = await host.socket()
  socket.send({ watch: 'talk', afterSeq: 0 })
  await host.say('talk', '你好')
  const events = await host.settled('talk')
  console.log(events.map(e => JSON.stringify(e)).join('\n'))
  await new Promise(r => setTimeout(r, 50))
  console.log(socket.items.map(e => JSON.stringify(e)).join('\n'))
  console.log(JSON.stringify(model.requests))
  expect(events.at(-1)).toMatchObject({ type: 'turn/end', data: { reason: { kind: 'completed' } } })
})
