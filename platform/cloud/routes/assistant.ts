/*
 * Passes the request body and the scripted replies to the model and sends the events it returns as
 * an event stream, which caches are told not to reuse unchecked.
 */
import { type Family, Reply, route } from '../core/route.ts'
import { answerModel } from '../model/index.ts'

/** The model behind the helper, the mentor and the articles. */
export const assistantRoutes: Family = ({ scriptedReplies }) => [
  route({
    method: 'POST',
    path: '/v1/assistant/messages',
    unlisted: true,
    handle({ body }) {
      const events = answerModel(body, scriptedReplies)
      const headers = { 'Content-Type': 'text/event-stream; charset=utf-8', 'Cache-Control': 'no-cache' }
      return new Reply(200, headers, () => events)
    },
  }),
]
