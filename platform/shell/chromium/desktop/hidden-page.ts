/*
 * Runs clipboard and picture scripts in a hidden browser page, over the browser's debugging
 * protocol. The first `copy` or `recode` opens the page, and later calls share its session until
 * that is gone. A script call carries only a picture's address: the bytes wait in a map, where
 * `handler` gives them out on request and replaces them with what is posted back.
 */
import { randomUUID } from 'node:crypto'
import type { DesktopShell } from '../../index.ts'
import type { Browser } from '../browser/launch.ts'
import type { Session } from '../browser/protocol.ts'
import { evaluate } from '../browser/protocol.ts'
import { callOf } from '../page-scripts.ts'
import type { Addresses } from '../serving/addresses.ts'
import type { Handler } from '../serving/server.ts'

/** A hidden page for browser features that the main process lacks: clipboard and pictures. Opened at first use. */
export function createHiddenPage(options: {
  browser(): Promise<Browser>
  addresses(): Addresses
}): Pick<DesktopShell, 'copy' | 'recode'> & { handler: Handler } {
  const pictures = new Map<string, Uint8Array>()
  // Holds the promise, not the session, so that calls made while the page is still opening share
  // it.
  let opened: Promise<Session> | null = null

  async function open(): Promise<Session> {
    const browser = await options.browser()
    const url = options.addresses().toBrowser('file:///')
    const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank', hidden: true })
    const session = await browser.attach(targetId)
    // Once the session ends, the next call opens a new page.
    session.gone.then(() => {
      opened = null
    })
    await session.send('Page.enable')
    // Listening starts before the navigation, or a fast load could be missed.
    const loaded = session.once('Page.loadEventFired')
    await session.send('Page.navigate', { url })
    await loaded
    // The clipboard only works in a focused page.
    await session.send('Emulation.setFocusEmulationEnabled', { enabled: true })
    return session
  }
  const session = () => {
    opened ??= open()
    return opened
  }

  return {
    /** Serves the page, and exchanges pictures with it. */
    async handler(request, url) {
      // The bare address is the page itself; whatever follows it is the key of a picture.
      const key = url.slice('file:///'.length)
      if (!key) return new Response('<!doctype html>', { headers: { 'content-type': 'text/html' } })
      const picture = pictures.get(key)
      if (!picture) return new Response(null, { status: 404 })
      if (request.method !== 'POST') return new Response(picture as Uint8Array<ArrayBuffer>)
      // Only a key that `recode` still holds gets this far, so a late post can't leave bytes
      // behind.
      pictures.set(key, new Uint8Array(await request.arrayBuffer()))
      return new Response(null, { status: 204 })
    },

    async copy(content) {
      const copied = await evaluate(await session(), callOf('copy-content', JSON.stringify(content)), {
        userGesture: true,
      })
      if (!copied) throw new Error('The clipboard took nothing')
    },

    async recode(bytes, wanted) {
      const key = randomUUID()
      // Must be stored before the script runs, as the script gets only the key.
      pictures.set(key, bytes)
      try {
        const call = callOf('recode-picture', JSON.stringify(`/${key}`), JSON.stringify(wanted))
        const size = await evaluate<{ width: number; height: number } | null>(await session(), call)
        // Looked up again, because a post replaces the entry under the same key.
        const result = pictures.get(key)
        return size && result ? { bytes: result, ...size } : null
      } finally {
        // Also after a failure, or the bytes would stay in memory.
        pictures.delete(key)
      }
    },
  }
}
