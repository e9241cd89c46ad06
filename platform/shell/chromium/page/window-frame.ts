import type { BridgeHost } from '../../index.ts'
import type { MenuView } from '../page-options.ts'

type Item = Exclude<MenuView['items'][number], 'separator'>

/**
 * Adds to a page what its window's frame lacks: the menu with its shortcuts, text fields' context menu, resize events. A
 * view gets the context menu only.
 */
export default function windowFrame(host: BridgeHost) {
  const tellSize = () => host.invoke('~size', innerWidth, innerHeight)
  addEventListener('resize', tellSize)
  // A new window's page gets its stored zoom after this script has run, and without a resize event.
  addEventListener('load', tellSize)
  tellSize()

  let menus: MenuView[] = []
  const click = (menu: MenuView, item: Item) => host.invoke('~menu-click', `${menu.label}/${item.label}`)
  const items = (menu: MenuView) => menu.items.filter(item => item !== 'separator')

  const keyOf = (event: KeyboardEvent) => {
    const parts = [(event.ctrlKey || event.metaKey) && 'ctrl', event.altKey && 'alt', event.shiftKey && 'shift']
    return [...parts, event.key.toLowerCase()].filter(Boolean).join('+')
  }
  const itemKey = ({ key = '' }: Item) =>
    key.toLowerCase().replace(/^(cmdorctrl|commandorcontrol|control|command|cmd)\b/, 'ctrl')

  const sheet = new CSSStyleSheet()
  sheet.replaceSync(`
    :host { all: initial; position: fixed; inset: 44px auto auto 8px; border: 0; padding: 8px; overflow: visible;
      border-radius: 12px; background: #fff; color: #1a1a1a;
      box-shadow: 0 0 0 1px rgb(74 48 22 / 0.05), 0 1px 2px rgb(74 48 22 / 0.05), 0 8px 24px rgb(74 48 22 / 0.06);
      font: 400 14px/22px "PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC", sans-serif }
    :host(:not(:popover-open)) { display: none }
    nav { display: flex; align-items: start; gap: 8px }
    div { display: grid; min-width: 128px }
    b { padding: 6px 12px; color: #67615b; font-weight: 400; font-size: 12px }
    hr { width: calc(100% - 24px); margin: 4px 12px; border: 0; border-top: 1px solid #ece9e5 }
    button { all: unset; display: flex; justify-content: space-between; gap: 24px; padding: 6px 12px;
      border-radius: 8px; white-space: nowrap }
    button:hover, button:focus-visible { background: rgb(74 48 22 / 0.06) }
    button:active { background: rgb(74 48 22 / 0.13) }
    button:disabled { color: #67615b; background: none; opacity: 0.6 }
    small { color: #67615b; font-size: 12px }`)
  const box = document.createElement('div')
  box.popover = 'manual'
  // By this role the page knows that a menu is open, and hides views that would cover it.
  box.setAttribute('role', 'menu')
  const root = box.attachShadow({ mode: 'closed' })
  root.adoptedStyleSheets = [sheet]
  const isOpen = () => box.matches(':popover-open')
  /** The element that was focused before, which editing actions are for. */
  let focused: Element | null = null
  /** Looks into frames: focusing the frame itself would take the focus from its field. */
  function focusedIn(page: Document): Element | null {
    const element = page.activeElement as (Element & Partial<HTMLIFrameElement>) | null
    return element?.contentDocument ? focusedIn(element.contentDocument) : element
  }

  function close() {
    if (!isOpen()) return
    // Only a menu that still has the focus gives it back. A field's menu never took it, and a press elsewhere moved it.
    const hasFocus = root.activeElement !== null
    box.hidePopover()
    box.remove()
    if (hasFocus) (focused as HTMLElement | null)?.focus?.({ preventScroll: true })
  }
  /** Opens the whole menu in the corner, or a field's context menu at the mouse: then the field keeps the focus. */
  function open(shown: MenuView[], at?: { x: number; y: number }) {
    if (shown.length === 0) return
    focused = focusedIn(document)
    const bar = document.createElement('nav')
    for (const menu of shown) {
      const column = document.createElement('div')
      column.setAttribute('role', 'group')
      if (!at) column.append(Object.assign(document.createElement('b'), { textContent: menu.label }))
      for (const item of menu.items) {
        if (item === 'separator') {
          column.append(document.createElement('hr'))
          continue
        }
        const button = document.createElement('button')
        button.setAttribute('role', 'menuitem')
        button.disabled = item.disabled === true
        const key = itemKey(item).replace(/\b[a-z]/g, letter => letter.toUpperCase())
        button.append(item.label, Object.assign(document.createElement('small'), { textContent: key }))
        button.onclick = () => {
          close()
          click(menu, item)
        }
        column.append(button)
      }
      bar.append(column)
    }
    root.replaceChildren(bar)
    document.documentElement.append(box)
    box.style.inset = ''
    box.showPopover()
    if (!at) return root.querySelector<HTMLElement>('button:enabled')?.focus()
    box.style.left = `${Math.max(0, Math.min(at.x, innerWidth - box.offsetWidth))}px`
    box.style.top = `${Math.max(0, Math.min(at.y, innerHeight - box.offsetHeight))}px`
  }
  /** Moves the focus through the items of all columns. */
  function step(by: number) {
    const buttons = [...root.querySelectorAll<HTMLElement>('button:enabled')]
    const index = buttons.indexOf(root.activeElement as HTMLElement)
    buttons.at((Math.max(index, by < 0 ? 0 : -1) + by) % buttons.length)?.focus()
  }

  let altAlone = false
  const onKeyDown = (event: KeyboardEvent) => {
    altAlone = event.key === 'Alt' && !event.repeat && !event.ctrlKey && !event.shiftKey
    if (isOpen()) {
      const by = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }[event.key]
      if (by) step(by)
      else if (event.key === 'Escape') close()
      else if (root.activeElement) return
      // Typing in the field closes its context menu.
      else return close()
      event.preventDefault()
      event.stopPropagation()
      return
    }
    // Escape would stop loading the page, and there is no reload button.
    if (event.key === 'Escape' && document.readyState !== 'complete') return event.preventDefault()
    const pressed = keyOf(event)
    for (const menu of menus) {
      const item = items(menu).find(each => each.key && itemKey(each) === pressed)
      if (!item) continue
      event.preventDefault()
      if (!item.disabled) click(menu, item)
      return
    }
  }
  const onKeyUp = (event: KeyboardEvent) => {
    if (event.key !== 'Alt' || !altAlone) return
    event.preventDefault()
    if (isOpen()) close()
    else if (menus.some(menu => !menu.isForFields)) open(menus)
  }
  /** The point of an event in the page, which may come from a frame in it. */
  const pointOf = ({ clientX, clientY, view }: MouseEvent) => {
    const point = { x: clientX, y: clientY }
    for (let frame = view?.frameElement; frame; frame = frame.ownerDocument.defaultView?.frameElement) {
      const { left, top } = frame.getBoundingClientRect()
      point.x += left + frame.clientLeft
      point.y += top + frame.clientTop
    }
    return point
  }
  const onContextMenu = (event: MouseEvent) => {
    // An element of a frame is no instance of this window's classes.
    const [target] = event.composedPath() as Partial<Element>[]
    const shown = menus.filter(menu => menu.isForFields)
    if (event.defaultPrevented || !target?.matches?.(':read-write, input, textarea') || shown.length === 0) return
    event.preventDefault()
    open(shown, pointOf(event))
  }
  // A click in the menu mustn't move the focus or selection, nor count as a click outside one of the page's dialogs.
  for (const name of ['pointerdown', 'mousedown', 'click']) {
    box.addEventListener(name, event => {
      event.preventDefault()
      event.stopPropagation()
    })
  }
  const onPointerDown = ({ target }: Event) => target !== box && close()
  /** The focus may only move between the page's frames and the menu, or come back. */
  const onBlur = () => {
    altAlone = false
    setTimeout(() => document.hasFocus() || close(), 100)
  }
  // Some desktops keep the F4 of Alt+F4 for themselves: the Alt that is released then opens no menu.
  addEventListener('beforeunload', () => {
    altAlone = false
  })
  // A question of the program takes the keys.
  addEventListener(
    'focusin',
    ({ target }) => (target as HTMLElement).dataset?.messageBox === undefined || close(),
    true,
  )
  const onLoad = ({ target }: Event) => {
    const { contentDocument, contentWindow } = target as Partial<HTMLIFrameElement>
    if (contentDocument && contentWindow) serve(contentWindow)
  }
  /** Opens the menu from a frame, too: each has its own events. */
  function serve(frame: Window) {
    frame.addEventListener('contextmenu', onContextMenu)
    frame.addEventListener('keydown', onKeyDown, true)
    frame.addEventListener('keyup', onKeyUp, true)
    frame.addEventListener('blur', onBlur)
    frame.addEventListener('pointerdown', onPointerDown, true)
    frame.document.addEventListener('load', onLoad, true)
  }
  serve(window)

  host.on('~menu', (next: MenuView[]) => {
    menus = next
  })
  host.invoke('~menu').then(known => {
    menus = known as MenuView[]
  })
}
