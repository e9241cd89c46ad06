import type { Session } from '../browser/protocol.ts'
import { isBlankHost } from '../windows/blank.ts'

/** Tells when a navigation's document has loaded with everything in it. */
export function watchLoads(session: Session, mainFrame: string, onLoad: () => void) {
  let last = ''
  const waiting = new Map<string, { resolve(): void; reject(error: Error): void }>()
  const failOthers = (message: string, loaderId = '') => {
    for (const [id, { reject }] of waiting) if (id !== loaderId) reject(new Error(message))
  }
  session.on('Page.frameNavigated', ({ frame }) => {
    // The page that a window starts with may arrive after the load that takes its place has begun.
    const isBlank = isBlankHost(URL.parse(frame.url)?.hostname ?? '')
    if (frame.id === mainFrame && !isBlank) failOthers('net::ERR_ABORTED', frame.loaderId)
  })
  session.on('Page.lifecycleEvent', ({ frameId, loaderId, name }) => {
    if (frameId !== mainFrame || name !== 'load') return
    last = loaderId
    waiting.get(loaderId)?.resolve()
    onLoad()
  })
  session.gone.then(() => failOthers('The page has closed'))

  /** Rejects when another navigation takes its place. */
  return async function finished(loaderId: string): Promise<void> {
    if (loaderId === last) return
    const loaded = new Promise<void>((resolve, reject) => waiting.set(loaderId, { resolve, reject }))
    await loaded.finally(() => waiting.delete(loaderId))
  }
}
