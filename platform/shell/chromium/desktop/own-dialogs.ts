import { randomUUID } from 'node:crypto'
import { Failure } from '#common/failure.ts'
import type { DesktopShell, Filter, Page } from '../../index.ts'
import type { BoxView } from '../page-options.ts'
import { callOf } from '../page-scripts.ts'
import type { WindowHandle } from '../windows/window.ts'

type Box = { view: BoxView; page: Page; isDrawn: boolean; answer(button: number): void }
type Asked = Parameters<DesktopShell['message']>[1]

/** A page that hasn't drawn a box by then hangs, has crashed or isn't loaded yet. */
const DRAWN_MS = 2000

/** Message boxes that the windows' pages draw. Their state is kept here, so that they survive a reload. */
export function createBoxes(options: {
  /** Opens a small window only for a box. */
  openWindow(title: string): Promise<Page>
}) {
  const open = new Map<string, Box>()
  const view = (page: Page) => [...open.values()].filter(box => box.page === page).map(box => box.view)
  const tell = (page: Page) => page.send('~boxes', view(page))

  /** Resolves to the index of the pressed button, or to null when the page can't show the box. */
  function showIn(page: Page, box: BoxView, patience: number): Promise<number | null> {
    return new Promise(resolve => {
      const settle = (button: number | null) => {
        clearTimeout(timer)
        off()
        open.delete(box.id)
        tell(page)
        resolve(button)
      }
      const entry: Box = { view: box, page, isDrawn: false, answer: settle }
      const off = page.on('closed', () => settle(box.buttons.length - 1))
      const timer = setTimeout(() => {
        // A box that is queued behind a drawn one will be shown later.
        if (!view(page).some(({ id }) => open.get(id)?.isDrawn)) settle(null)
      }, patience)
      open.set(box.id, entry)
      tell(page)
    })
  }

  return {
    view,
    drawn(id: string) {
      const box = open.get(id)
      if (box) box.isDrawn = true
    },
    answer(page: Page, id: string, button: number) {
      const box = open.get(id)
      if (box?.page === page && box.view.buttons[button] !== undefined) box.answer(button)
    },
    async message(page: Page | null, { title, message, detail, buttons = ['好'], careful }: Asked): Promise<number> {
      const box = { id: randomUUID(), message, detail, buttons, careful }
      const answer = page && !page.closed ? await showIn(page, box, DRAWN_MS) : null
      if (answer !== null) return answer
      const own = await options.openWindow(title || message)
      // The last resort, so it gets more time.
      const last = await showIn(own, box, 10 * DRAWN_MS)
      own.close()
      if (last === null) throw new Error(`No window could show the message "${message}"`)
      return last
    },
  }
}

/** Opens the browser's file dialog from an isolated world, so that the page itself doesn't see the files. */
export async function pickFiles(
  { page, session, targetId, window }: WindowHandle,
  { multiple = false, filters = [] }: { multiple?: boolean; filters?: Filter[] },
): Promise<string[]> {
  const endings = filters.flatMap(filter => filter.extensions)
  const accept = endings.includes('*') ? '' : endings.map(ending => `.${ending}`).join(',')
  try {
    // For a minimised window the browser opens no dialog, and reports a cancelled one.
    if (await page.run('document.hidden')) await window.focus()
    const world = await session.send('Page.createIsolatedWorld', { frameId: targetId, worldName: 'shell-files' })
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      contextId: world.executionContextId,
      expression: callOf('pick-files', JSON.stringify({ accept, multiple })),
      awaitPromise: true,
      userGesture: true,
    })
    if (exceptionDetails || !result.objectId) throw new Error(exceptionDetails?.text ?? 'The page gave no list')
    const { objectId } = result
    const { result: entries } = await session.send('Runtime.getProperties', { objectId, ownProperties: true })
    const files = entries.flatMap(({ name, value }) => (/^\d+$/.test(name) && value?.objectId ? value.objectId : []))
    const found = await Promise.all(files.map(file => session.send('DOM.getFileInfo', { objectId: file })))
    session.tell('Runtime.releaseObject', { objectId })
    return found.map(file => file.path)
  } catch (cause) {
    throw new Failure('文件选择窗口未能打开，请重试', { cause })
  }
}
