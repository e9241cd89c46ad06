import type { BridgeHost } from '../../index.ts'
import type { MenuView } from '../page-options.ts'

type Item = Exclude<MenuView['items'][number], 'separator'>

/** Gives the page of a window what a desktop window has around it: the menu and its keys, message boxes, its size. */
export default function windowFrame(host: BridgeHost) {
  const tellSize = () => host.invoke('~size', innerWidth, innerHeight)
  addEventListener('resize', tellSize)
  tellSize()

  // The browser's own boxes name the page's address.
  host.expose('alert', (message?: unknown) => void host.ask(`~alert ${message ?? ''}`))
  host.expose('confirm', (message?: unknown) => host.ask(`~confirm ${message ?? ''}`) === true)

  let menus: MenuView[] = []
  const click = (menu: MenuView, item: Item) => host.invoke('~menu-click', `${menu.label}/${item.label}`)
  const items = (menu: MenuView) => menu.items.filter(item => item !== 'separator')

  const keyOf = (event: KeyboardEvent) => {
    const parts = [(event.ctrlKey || event.metaKey) && 'ctrl', event.altKey && 'alt', event.shiftKey && 'shift']
    return [...parts, event.key.toLowerCase()].filter(Boolean).join('+')
  }
  const itemKey = ({ key = '' }: Item) =>
    key.toLowerCase().replace(/^(cmdorctrl|commandorcontrol|control|command|cmd)\b/, 'ctrl')
  /** They'd lead into the browser's own pages and tabs. */
  const browserKeys = [
    'ctrl+d',
    'ctrl+h',
    'ctrl+j',
    'ctrl+n',
    'ctrl+o',
    'ctrl+s',
    'ctrl+t',
    'ctrl+u',
    'ctrl+shift+n',
    'f1',
  ]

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
  const root = box.attachShadow({ mode: 'closed' })
  root.adoptedStyleSheets = [sheet]
  const isOpen = () => box.matches(':popover-open')
  /** Edit actions are for whatever the user was in. */
  let focused: Element | null = null

  function close() {
    if (!isOpen()) return
    box.hidePopover()
    if (focused instanceof HTMLElement) focused.focus()
  }
  function open() {
    if (menus.length === 0) return
    focused = document.activeElement
    const bar = document.createElement('nav')
    for (const menu of menus) {
      const column = document.createElement('div')
      column.setAttribute('role', 'menu')
      column.append(Object.assign(document.createElement('b'), { textContent: menu.label }))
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
    box.showPopover()
    root.querySelector<HTMLElement>('button:enabled')?.focus()
  }
  /** Up and down go through all items, whatever their column. */
  function step(by: number) {
    const buttons = [...root.querySelectorAll<HTMLElement>('button:enabled')]
    const index = buttons.indexOf(root.activeElement as HTMLElement)
    buttons.at((index + by) % buttons.length)?.focus()
  }

  let altAlone = false
  const onKeyDown = (event: KeyboardEvent) => {
    altAlone = event.key === 'Alt' && !event.repeat && !event.ctrlKey && !event.shiftKey
    if (isOpen()) {
      const by = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }[event.key]
      if (by) step(by)
      else if (event.key === 'Escape') close()
      else return
      event.preventDefault()
      event.stopPropagation()
      return
    }
    const pressed = keyOf(event)
    for (const menu of menus) {
      const item = items(menu).find(each => each.key && itemKey(each) === pressed)
      if (!item) continue
      event.preventDefault()
      if (!item.disabled) click(menu, item)
      return
    }
    if (browserKeys.includes(pressed)) event.preventDefault()
  }
  const onKeyUp = (event: KeyboardEvent) => {
    if (event.key !== 'Alt' || !altAlone) return
    event.preventDefault()
    if (isOpen()) close()
    else open()
  }
  addEventListener('keydown', onKeyDown, true)
  addEventListener('keyup', onKeyUp, true)
  addEventListener('blur', close)
  addEventListener('pointerdown', event => event.target !== box && close(), true)

  host.on('~menu', (next: MenuView[]) => {
    menus = next
  })
  host.invoke('~menu').then(known => {
    menus = known as MenuView[]
  })
}
