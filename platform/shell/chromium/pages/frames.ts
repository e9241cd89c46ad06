import type { Session } from '../browser/protocol.ts'
import { isBlankHost } from '../windows/blank.ts'

/** The frames of a page and their worlds of scripts, as the browser itself reports them: nothing a page says is used. */
export function watchFrames(session: Session, mainFrame: string) {
  const addresses = new Map<string, string>([[mainFrame, '']])
  const worlds = new Map<number, { frame: string; name: string }>()

  session.on('Page.frameNavigated', ({ frame }) => {
    // The page that a window starts with is none of the program's.
    const isBlank = isBlankHost(URL.parse(frame.url)?.hostname ?? '')
    addresses.set(frame.id, isBlank ? '' : frame.url + (frame.urlFragment ?? ''))
  })
  session.on('Page.navigatedWithinDocument', ({ frameId, url }) => addresses.set(frameId, url))
  session.on('Page.frameDetached', ({ frameId, reason }) => reason === 'remove' && addresses.delete(frameId))
  session.on('Runtime.executionContextCreated', ({ context }) => {
    const { frameId } = (context.auxData ?? {}) as { frameId?: string }
    if (frameId) worlds.set(context.id, { frame: frameId, name: context.name })
  })
  session.on('Runtime.executionContextDestroyed', event => worlds.delete(event.executionContextId))
  session.on('Runtime.executionContextsCleared', () => worlds.clear())

  return {
    /** As the browser has it. */
    address: (frame = mainFrame) => addresses.get(frame) ?? '',
    world: (context: number) => worlds.get(context),
    isMain: (frame: string) => frame === mainFrame,
  }
}

export type Frames = ReturnType<typeof watchFrames>
