import type { Session } from '../browser/protocol.ts'
import { isBlankHost } from '../windows/blank.ts'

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
