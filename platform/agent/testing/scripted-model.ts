import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import type { PlainRecord } from '#common/checks.ts'
import { messageOf, statusOf } from '#common/failure.ts'
import { answerModel } from '#platform/cloud/model/index.ts'
import { createSays, type Reply } from '#platform/cloud/model/scripted-replies.ts'

/** The local cloud's scripted model by itself, without accounts. */
export async function scriptedModel(pieceMs = 0) {
  const says = createSays()
  const requests: PlainRecord[] = []
  const server = createServer(async (request, response) => {
    try {
      const asked = (await json(request)) as PlainRecord
      requests.push(asked)
      const answer = answerModel(asked, says, pieceMs)
      response.writeHead(200, { 'Content-Type': 'text/event-stream' })
      for await (const part of answer) response.write(part)
      response.end()
    } catch (error) {
      if (!response.headersSent) response.writeHead(statusOf(error) || 500, { 'Content-Type': 'application/json' })
      response.end(JSON.stringify({ error: { type: 'invalid_request_error', message: messageOf(error) } }))
    }
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** What it was asked, the oldest first. */
    requests,
    /** Lays the next answers in its mouth. */
    say: (...replies: Reply[]) =>
      says.give(
        replies,
        () => {},
        () => {},
      ),
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}
