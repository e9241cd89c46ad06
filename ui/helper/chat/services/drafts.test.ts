import { afterEach, expect, test, vi } from 'vitest'
import { createRemote } from '../wire/remote.ts'
import { createDrafts } from './drafts.ts'

afterEach(() => {
  vi.unstubAllGlobals()
})

test('what the host keeps is there again, though it could not be reached at first', async () => {
  vi.stubGlobal('addEventListener', () => {})
  const send = vi.fn<typeof fetch>(async () => Response.json({ result: { ok: true, value: { draft: '端午礼盒' } } }))
  send.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const draft = createDrafts(createRemote(send)).of('session-1')
  await expect.poll(() => draft.read()).toMatchObject({ phase: 'ready', text: '端午礼盒' })
})
