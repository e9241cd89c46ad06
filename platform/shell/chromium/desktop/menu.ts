import type { Menu } from '../../index.ts'
import type { MenuView } from '../page-options.ts'
import type { PageHandle } from '../pages/page.ts'
import type { WindowHandle } from '../windows/window.ts'

/** The browser's editing commands by lower-case menu role. */
const EDITING: Record<string, string> = {
  undo: 'undo',
  redo: 'redo',
  cut: 'cut',
  copy: 'copy',
  paste: 'paste',
  selectall: 'selectAll',
}

/** The application menu. Each window's page draws it when Alt is pressed; the items are carried out here. */
export function createMenu(options: {
  quit(): void
  about(): void
  /** Sends a changed menu to the pages. */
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

  function doRole(role: string, handle: PageHandle | WindowHandle) {
    const { session, browser, targetId } = handle
    const command = EDITING[role]
    if (command) return void session.tell('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] })
    // A view has the editing commands only.
    if (!('window' in handle)) return
    const { window, fillScreen } = handle
    if (role === 'reload') session.tell('Page.reload')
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
    /** Activates an item, such as "帮助/关于", for the given window or view. */
    click(path: string, handle: PageHandle | WindowHandle | null) {
      const [label, ...rest] = path.split('/')
      const items = menus.find(menu => menu.label === label)?.items ?? []
      const item = items.find(each => each !== 'separator' && each.label === rest.join('/'))
      if (!item || item === 'separator') throw new Error(`The menu has no item "${path}"`)
      if (item.disabled) throw new Error(`The menu item "${path}" is disabled`)
      if (item.click) item.click()
      else if (handle && item.role) doRole(item.role.toLowerCase(), handle)
    },
  }
}
