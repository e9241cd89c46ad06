/*
 * Feeds protocol messages to a connection through in-memory streams, to check the order in which a
 * closing page's last event and its end take effect.
 */
import { PassThrough } from 'node:stream'
import { expect, test } from 'vitest'
import { connect } from './protocol.ts'

test('a page that calls as it closes is still there when its call is answered', async () => {
  const input = new PassThrough()
  const browser = connect(input, new PassThrough())
  const told = (...messages: object[]) => input.write(messages.map(message => `${JSON.stringify(message)}\0`).join(''))
  told({ method: 'Target.attachedToTarget', params: { sessionId: 'page' } })
  await expect.poll(() => browser.session('page')).toBeTruthy()
  const page = browser.session('page')
  const seen: string[] = []
  page.gone.then(() => seen.push('end'))
  page.on('Runtime.bindingCalled', async ({ payload }) => {
    // The program has several steps before it looks at the window.
    for (let step = 0; step < 20; step++) await null
    seen.push(payload)
  })

  // Both messages go out in one write, so they are handled in the same pass. The handler's 20
  // awaits are microtasks, which finish before the `setImmediate` that removes the session.
  told(
    { method: 'Runtime.bindingCalled', sessionId: 'page', params: { payload: 'save' } },
    { method: 'Target.detachedFromTarget', params: { sessionId: 'page' } },
  )
  await page.gone
  expect(seen).toEqual(['save', 'end'])
  expect(() => browser.session('page')).toThrow('The page has closed')
})
