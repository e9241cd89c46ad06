import { isBlankHost } from '../browser/blank.ts'
import type { Session } from '../browser/protocol.ts'

/** A world of scripts in one document of a frame. */
export type World = { name: string; frame: string; document: { url: string } }

/** The frames of a page and their worlds of scripts, as the browser itself reports them: nothing a page says is used. */
export function watchFrames(session: Session, mainFrame: string) {
  const documents = new Map<string, { url: string }>()
  let worlds = new Map<number, World>()
  /** Those of the last documents, whose last words may still be on their way. */
  let former = new Map<number, World>()

  session.on('Page.frameNavigated', ({ frame }) => {
    // The page that a window starts with is none of the program's.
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
    /** As the browser has it. */
    address: () => documents.get(mainFrame)?.url ?? '',
    world: (context: number) => worlds.get(context) ?? former.get(context),
    isThere: (context: number) => worlds.has(context),
    isMain: (frame: string) => frame === mainFrame,
  }
}

export type Frames = ReturnType<typeof watchFrames>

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
