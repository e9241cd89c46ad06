/*
 * Covers a handler that answers only once its client has gone: the body it returns must still be
 * cancelled, or its source would stay open.
 */
import { request } from 'node:http'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startServer } from './server.ts'

test('what is answered after the browser has turned away is closed', async () => {
  const cancel = vi.fn()
  const server = await startServer({
    site: () => ({
      prefix: 'app://ui',
      headers: () => ({}),
      toBrowser: text => text,
      async handler({ signal }) {
        const gone = new Promise(resolve => signal.addEventListener('abort', resolve))
        // `asked` is assigned further down, but before its request can reach this handler.
        asked.destroy()
        await gone
        return new Response(new ReadableStream({ cancel }))
      },
    }),
    onSocket() {},
  })
  onTestFinished(server.close)
  const asked = request({ host: '127.0.0.1', port: server.port }).on('error', () => {})
  asked.end()
  await expect.poll(() => cancel.mock.calls.length).toBe(1)
})
