import { randomUUID } from 'node:crypto'
import { within } from '#common/waiting.ts'
import type { Page, View } from '../../index.ts'
import { VIEW_ORIGIN } from '../browser/blank.ts'
import type { FrameView } from '../page-options.ts'
import type { PageHandle, ViewFrame } from '../pages/page.ts'

export type ViewHandle = PageHandle & {
  frame: ViewFrame
  view: View
  /** Adds the view to its window, or removes it. */
  attach(on: boolean): void
}

/** The page may be busy, or forbid frames. */
const DRAWN_MS = 20_000

type Change = (part: Partial<FrameView>) => void

/** The frames that the windows' pages draw for their views. */
export function createViewFrames() {
  const frames = new Map<string, { window: Page; drawn: FrameView }>()
  const tell = (window: Page) =>
    window.send(
      '~views',
      [...frames.values()].filter(frame => frame.window === window).map(({ drawn }) => drawn),
    )

  return {
    /** Has the window's page draw a hidden frame for a view, which lasts until that page goes. */
    async open({ page: window, session, targetId, frameAt, address: around }: PageHandle) {
      const id = randomUUID()
      const address = `${VIEW_ORIGIN}/${id}`
      const drawn: FrameView = { id, address, area: { x: 0, y: 0, width: 0, height: 0 }, isShown: false }
      function remove() {
        frames.delete(id)
        tell(window)
      }
      const gone = new Promise<never>((_, reject) => {
        const fail = () => reject(new Error('The page around the view has gone'))
        session.on('Page.frameNavigated', ({ frame }) => frame.id === targetId && fail())
        session.gone.then(fail)
      })
      gone.catch(remove)
      const found = frameAt(address)
      frames.set(id, { window, drawn })
      tell(window)
      const frame: ViewFrame = {
        around,
        focus: asks => window.send('~focus-view', id, asks),
        pressed: () => window.send('~view-pressed', id),
        remove,
      }
      const change: Change = part => {
        Object.assign(drawn, part)
        tell(window)
      }
      const late = () => new Error('The page has drawn no frame for the view')
      const place = await within(DRAWN_MS, Promise.race([found, gone]), late).catch(error => {
        remove()
        throw error
      })
      return { ...place, frame, change }
    },
  }
}

/** A page in such a frame. Its window can hide it, but it can't be added to another one. */
export function openView(handle: PageHandle, frame: ViewFrame, change: Change): ViewHandle {
  let isAdded = false
  let isWanted = true
  const follow = () => change({ isShown: isAdded && isWanted })
  return {
    ...handle,
    frame,
    view: {
      page: handle.page,
      place: area => change({ area }),
      show(on) {
        isWanted = on
        follow()
      },
      takeKeyboard: () => frame.focus(true),
      destroy: handle.destroy,
    },
    attach(on) {
      isAdded = on
      follow()
    },
  }
}
