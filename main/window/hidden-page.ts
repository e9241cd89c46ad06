import { randomUUID } from 'node:crypto'
import { within } from '#common/waiting.ts'
import type { DesktopShell, Page, PageOptions } from '#platform/shell/index.ts'

export type HiddenPages = Pick<DesktopShell, 'partition' | 'createWindow'>

type Setting = Pick<PageOptions, 'scripts' | 'throttle'> & {
  /** Begins the name of the page's own partition. */
  purpose: string
  width: number
  height: number
  /** Asked for every request, redirects included. */
  mayLoad(url: string): boolean | Promise<boolean>
  ms: number
  late(): Error
}

/** Lends a page that nobody sees, with storage of its own that is gone afterwards. It may take `ms` in all. */
export async function withHiddenPage<T>(
  shell: HiddenPages,
  { purpose, width, height, mayLoad, ms, late, ...options }: Setting,
  work: (page: Page) => Promise<T>,
): Promise<T> {
  const name = `${purpose}-${randomUUID()}`
  const partition = shell.partition(name)
  partition.allow(() => false)
  partition.filter(mayLoad)
  try {
    const bounds = { x: 0, y: 0, width, height }
    const window = await shell.createWindow({ ...options, bounds, hidden: true, partition: name })
    try {
      return await within(ms, work(window.page), late)
    } finally {
      window.destroy()
    }
  } finally {
    await partition.clear()
  }
}
