import type { Menu } from '../../index.ts'
import type { MenuView } from '../page-options.ts'
import type { WindowHandle } from '../windows/window.ts'

/** What the standard items do, by the lower-case name of their role. */
const EDITING: Record<string, string> = {
  undo: 'undo',
  redo: 'redo',
  cut: 'cut',
  copy: 'copy',
  paste: 'paste',
  selectall: 'selectAll',
}

/** The application menu: drawn by each window's page when the Alt key is pressed, done here. */
export function createMenu(options: {
  quit(): void
  about(): void
  /** The menu has changed. */
  tell(view: MenuView[]): void
}) {
  let menus: Menu[] = []
  const view = (): MenuView[] =>
    menus.map(({ label, items }) => ({
      label,
      isForFields: items.some(item => item !== 'separator' && item.role === 'paste'),
      items: items.map(item =>
        item === 'separator' ? item : { label: item.label, key: item.key, disabled: item.disabled },
      ),
    }))

  function doRole(role: string, { session, browser, targetId, window, fillScreen }: WindowHandle) {
    const command = EDITING[role]
    if (command) session.tell('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] })
    else if (role === 'reload') session.tell('Page.reload')
    else if (role === 'forcereload') session.tell('Page.reload', { ignoreCache: true })
    else if (role === 'toggledevtools') browser.tell('Target.openDevTools', { targetId })
    else if (role === 'togglefullscreen') fillScreen(window.state !== 'fullscreen')
    else if (role === 'minimize') window.minimise()
    else if (role === 'close') window.close()
    else if (role === 'quit') options.quit()
    else if (role === 'about') options.about()
  }

  return {
    view,
    set(next: Menu[]) {
      menus = next
      options.tell(view())
    },
    /** `path` names the item, as "帮助/关于"; it acts on the given window. */
    click(path: string, window: WindowHandle | null) {
      const [label, ...rest] = path.split('/')
      const items = menus.find(menu => menu.label === label)?.items ?? []
      const item = items.find(each => each !== 'separator' && each.label === rest.join('/'))
      if (!item || item === 'separator') throw new Error(`The menu has no item "${path}"`)
      if (item.disabled) throw new Error(`The menu item "${path}" is disabled`)
      if (item.click) item.click()
      else if (window && item.role) doRole(item.role.toLowerCase(), window)
    },
  }
}
