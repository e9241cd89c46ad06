import { isBlankHost } from '../browser/blank.ts'
import type { Session } from '../browser/protocol.ts'

/** A JavaScript world, main or isolated, in one document of a frame. */
export type World = { name: string; frame: string; document: { url: string } }

/** Tracks a page's frames and JavaScript worlds as the browser reports them, which a page can't forge. */
export function watchFrames(session: Session, mainFrame: string) {
  const documents = new Map<string, { url: string }>()
  let worlds = new Map<number, World>()
  /** The worlds of the previous documents, whose last messages may still arrive. */
  let former = new Map<number, World>()

  session.on('Page.frameNavigated', ({ frame }) => {
    // The initial blank page doesn't count as one of the program's.
    const isBlank = isBlankHost(URL.parse(frame.url)?.hostname ?? '')
    documents.set(frame.id, { url: isBlank ? '' : frame.url + (frame.urlFragment ?? '') })
  })
  session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
    const document = documents.get(frameId)
    if (document) document.url = url
  })
  session.on('Page.frameDetached', ({ frameId, reason }) => reason === 'remove' && documents.delete(frameId))
  session.on('Runtime.executionContextCreated', ({ context }) => {
    const { frameId: frame = '' } = (context.auxData ?? {}) as { frameId?: string }
    worlds.set(context.id, { name: context.name, frame, document: documents.get(frame) ?? { url: '' } })
  })
  session.on('Runtime.executionContextDestroyed', ({ executionContextId: id }) => {
    const world = worlds.get(id)
    worlds.delete(id)
    if (world) former.set(id, world)
  })
  session.on('Runtime.executionContextsCleared', () => {
    if (worlds.size) former = worlds
    worlds = new Map()
  })

  return {
    /** The main frame's URL in the browser's form. */
    address: () => documents.get(mainFrame)?.url ?? '',
    world: (context: number) => worlds.get(context) ?? former.get(context),
    isThere: (context: number) => worlds.has(context),
    isMain: (frame: string) => frame === mainFrame,
  }
}

export type Frames = ReturnType<typeof watchFrames>

/** Tracks when navigations have finished loading. */
export function watchLoads(session: Session, mainFrame: string, onLoad: () => void) {
  let last = ''
  const waiting = new Map<string, { resolve(): void; reject(error: Error): void }>()
  session.on('Page.frameNavigated', ({ frame }) => {
    // The initial blank page may arrive after the first load has begun: it doesn't abort that.
    const isBlank = isBlankHost(URL.parse(frame.url)?.hostname ?? '')
    if (frame.id !== mainFrame || isBlank) return
    for (const [id, { reject }] of waiting) if (id !== frame.loaderId) reject(new Error('net::ERR_ABORTED'))
  })
  session.on('Page.lifecycleEvent', ({ frameId, loaderId, name }) => {
    if (frameId !== mainFrame || name !== 'load') return
    last = loaderId
    waiting.get(loaderId)?.resolve()
    onLoad()
  })

  /** Resolves when the navigation has loaded; rejects when another one replaces it. */
  return async function finished(loaderId: string): Promise<void> {
    if (loaderId === last) return
    const loaded = new Promise<void>((resolve, reject) => waiting.set(loaderId, { resolve, reject }))
    await loaded.finally(() => waiting.delete(loaderId))
  }
}
