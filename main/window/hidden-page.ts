import { randomUUID } from 'node:crypto'
import { within } from '#common/waiting.ts'
import type { DesktopShell, Page, PageOptions } from '#platform/shell/index.ts'

export type HiddenPages = Pick<DesktopShell, 'partition' | 'createWindow'>

type Setting = Pick<PageOptions, 'scripts' | 'throttle'> & {
  /** The prefix of the partition's name. */
  purpose: string
  width: number
  height: number
  /** Called for every request, redirects included. */
  mayLoad(url: string): boolean | Promise<boolean>
  ms: number
  late(): Error
}

/** Runs `work` with a hidden page that has its own temporary storage; fails after `ms`. */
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
