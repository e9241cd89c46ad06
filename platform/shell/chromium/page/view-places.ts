/*
 * Covers the area of each listed view with a fixed element, whose button asks the host by '~bring'
 * to show that view's window. The lists come from one '~places' call at the start and from
 * '~places' events later. Both go to draw, which compares the list with the drawn map, removes the
 * elements that are no longer in it, then creates or moves the others. Separately, the page
 * reports by '~front' when it gets the focus or a press.
 */
import type { BridgeHost } from '../../index.ts'
import type { PlaceView } from '../page-options.ts'

/** Draws a placeholder for each view in a separate window, with a button that brings that window to the front. */
export default function viewPlaces(host: BridgeHost) {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(`
    :host { all: initial; position: fixed; z-index: 10; display: grid; place-content: center; justify-items: center;
      gap: 16px; overflow: hidden; background: #f7f7f7; color: #1a1a1a; text-align: center;
      font: 400 14px/22px "PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC", sans-serif }
    b { font-size: 20px; line-height: 28px; font-weight: 600 }
    p { margin: -8px 16px 0; color: #67615b }
    button { all: unset; height: 40px; padding: 0 20px; border-radius: 999px; background-color: #ff6a00;
      font-weight: 600; line-height: 40px }
    button:hover { background-image: linear-gradient(rgb(74 48 22 / 0.06) 0 0) }
    button:active { background-image: linear-gradient(rgb(74 48 22 / 0.13) 0 0) }
    button:focus-visible { outline: 2px solid #c2410c; outline-offset: 2px }`)
  const drawn = new Map<string, HTMLElement>()

  function create(id: string) {
    const place = document.createElement('div')
    // Tells the page that the view doesn't cover its dialogs and menus.
    place.dataset.viewApart = ''
    const root = place.attachShadow({ mode: 'open' })
    root.adoptedStyleSheets = [sheet]
    const heading = Object.assign(document.createElement('b'), { textContent: '已在单独的窗口中打开' })
    const hint = Object.assign(document.createElement('p'), {
      textContent: '窗口被挡住、最小化或关闭后，可以从这里找回。',
    })
    const button = Object.assign(document.createElement('button'), { textContent: '显示窗口' })
    button.onclick = () => void host.invoke('~bring', id)
    root.append(heading, hint, button)
    drawn.set(id, place)
    document.documentElement.append(place)
    return place
  }

  function draw(places: PlaceView[]) {
    // A Map allows deleting the current entry while it is iterated. An empty list removes all
    // placeholders.
    for (const [id, place] of drawn) {
      if (places.some(view => view.id === id)) continue
      place.remove()
      drawn.delete(id)
    }
    for (const { id, area } of places) {
      const { style } = drawn.get(id) ?? create(id)
      // Inline styles win over the sheet's :host rule, so these lengths apply in spite of its
      // "all: initial".
      for (const [name, length] of Object.entries({
        left: area.x,
        top: area.y,
        width: area.width,
        height: area.height,
      }))
        style.setProperty(name, `${length}px`)
    }
  }
  const tell = () => void host.invoke('~front')
  addEventListener('focus', tell)
  addEventListener('pointerdown', tell, true)
  host.on('~places', draw)
  const start = () => host.invoke('~places').then(places => draw(places as PlaceView[]))
  // While the document is loading, it may have no root element yet, to which create appends.
  if (document.readyState === 'loading') addEventListener('DOMContentLoaded', start, { once: true })
  else start()
}
