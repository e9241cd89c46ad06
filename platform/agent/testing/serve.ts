import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import type { PlainRecord } from '#common/checks.ts'
import { messageOf, statusOf } from '#common/failure.ts'
import { answerModel } from '#platform/cloud/model/index.ts'
import { createSays } from '#platform/cloud/model/says.ts'
import { startTestHost } from './host.ts'

/** Serves the runtime with the scripted model until the process is stopped. */
const says = createSays()
const model = createServer(async (request, response) => {
  try {
    const answer = answerModel((await json(request)) as PlainRecord, says)
    response.writeHead(200, { 'Content-Type': 'text/event-stream' })
    for await (const part of answer) response.write(part)
    response.end()
  } catch (error) {
    if (!response.headersSent) response.writeHead(statusOf(error) || 500, { 'Content-Type': 'application/json' })
    response.end(JSON.stringify({ error: { type: 'invalid_request_error', message: messageOf(error) } }))
  }
})
await new Promise<void>(resolve => model.listen(0, '127.0.0.1', resolve))
const host = await startTestHost({
  modelUrl: `http://127.0.0.1:${(model.address() as AddressInfo).port}`,
  home: process.argv[2],
  runtimeRoot: process.env.MORVIA_HARNESS_RUNTIME,
})
console.log(host.address)
for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.once(signal, () => {
    model.close()
    model.closeAllConnections()
    host.stop()
  })
