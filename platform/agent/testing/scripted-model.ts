import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import type { PlainRecord } from '#common/checks.ts'
import { Failure, messageOf, statusOf } from '#common/failure.ts'
import { createScriptedReplies, type ScriptedReply } from '#platform/cloud/core/scripted-replies.ts'
import { answerModel } from '#platform/cloud/model/index.ts'

/**
 * The local cloud's scripted model as a service of its own, without accounts. `look` is awaited after each piece of an
 * answer.
 */
export async function scriptedModel(pieceMs = 0, look = async () => {}) {
  const scripted = createScriptedReplies()
  const requests: PlainRecord[] = []
  const troubles = new Map<number, number | 'cut'>()
  const server = createServer(async (request, response) => {
    try {
      const asked = (await json(request)) as PlainRecord
      requests.push(asked)
      const trouble = troubles.get(requests.length)
      if (trouble === 'cut') return void response.destroy()
      if (trouble) throw new Failure('Out of order', { status: trouble })
      const answer = answerModel(asked, scripted, pieceMs)
      response.writeHead(200, { 'Content-Type': 'text/event-stream' })
      for await (const part of answer) {
        response.write(part)
        await look()
      }
      response.end()
    } catch (error) {
      if (!response.headersSent) response.writeHead(statusOf(error) || 500, { 'Content-Type': 'application/json' })
      response.end(JSON.stringify({ error: { type: 'invalid_request_error', message: messageOf(error) } }))
    }
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** The requests so far, the oldest first. */
    requests,
    /** Queues the answers to the next calls. */
    say: (...replies: ScriptedReply[]) =>
      scripted.add(
        replies,
        () => {},
        () => {},
      ),
    /** The call with this number, from 1 on, is refused with a status or its connection is cut. */
    fail: (call: number, trouble: number | 'cut') => void troubles.set(call, trouble),
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}
