import type { BridgeHost } from '../../index.ts'
import type { FrameView } from '../page-options.ts'

/**
 * Draws the window's views as frames of its page, below the page's own menus, dialogs and notices. Moving a frame in the
 * document would load it anew, so a hidden one stays where it is.
 */
export default function viewFrames(host: BridgeHost) {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync('iframe { width: 100%; height: 100%; border: 0 }')
  const drawn = new Map<string, { place: HTMLElement; frame: HTMLIFrameElement }>()
  // Tells the page that views cover none of its own menus, dialogs, notices and tooltips.
  const mark = () => {
    document.documentElement.dataset.viewsBelow = ''
  }
  if (document.documentElement) mark()
  else addEventListener('DOMContentLoaded', mark, { once: true })

  function create({ id, address }: FrameView) {
    const place = document.createElement('div')
    const frame = document.createElement('iframe')
    frame.allow = 'microphone *; clipboard-write *'
    frame.src = address
    // A dialog of the page gives the focus back to the place, which passes it on to the frame.
    const root = place.attachShadow({ mode: 'closed', delegatesFocus: true })
    root.adoptedStyleSheets = [sheet]
    root.append(frame)
    document.body.append(place)
    drawn.set(id, { place, frame })
    return place
  }

  host.on('~views', (views: FrameView[]) => {
    for (const [id, { place }] of drawn) {
      if (views.some(view => view.id === id)) continue
      place.remove()
      drawn.delete(id)
    }
    for (const view of views) {
      const { x, y, width, height } = view.area
      const place = drawn.get(view.id)?.place ?? create(view)
      place.style.cssText = `position: fixed; z-index: 5; left: ${x}px; top: ${y}px; width: ${width}px; height: ${height}px;
        visibility: ${view.isShown ? 'visible' : 'hidden'}`
    }
  })

  /** Where the user may have gone while the view was opening: the page's content, a dialog or a menu. */
  const others = 'main, dialog, [role="dialog"], [role="alertdialog"], [role="menu"], [data-message-box]'
  /** `asks`: not while one of the `others` has the focus. */
  host.on('~focus-view', (id: string, asks: boolean) => {
    if (!asks || !document.activeElement?.closest(others)) drawn.get(id)?.frame.focus()
  })
  // The page closes its menus when the user presses something else, which it can't see in a frame of another origin.
  host.on('~view-pressed', (id: string) =>
    drawn.get(id)?.place.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, composed: true })),
  )

  // A frame isn't told that its window closes: the program has it save its work before. windows/leaving.ts learns by an
  // event of its own, which isn't trusted, whether the page itself has unsaved work.
  addEventListener('beforeunload', event => event.isTrusted && drawn.size > 0 && event.preventDefault())
}
