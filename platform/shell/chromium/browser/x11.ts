import { execFile, execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'
import { Failure } from '#common/failure.ts'
import type { Rect } from '../../index.ts'

const run = promisify(execFile)
const xdotool = async (...words: (string | number)[]) => (await run('xdotool', words.map(String))).stdout.trim()

/** Whether X11 and xdotool are available: with them windows can be hidden, raised and nested. */
export const nestsWindows = (): boolean =>
  Boolean(process.env.DISPLAY) &&
  (process.env.PATH ?? '').split(delimiter).some(folder => existsSync(join(folder, 'xdotool')))

export type SystemWindow = Awaited<ReturnType<typeof findSystemWindow>>

/** Finds the X11 window with this title, to hide and nest it: Chromium itself can't do that. */
export async function findSystemWindow(title: string) {
  let id = ''
  for (let tries = 0; !id; tries++) {
    id = await xdotool('search', '--name', title).then(
      text => text.split('\n').at(-1) ?? '',
      error => {
        if (error.code === 'ENOENT') throw new Failure('窗口需要 xdotool，请先安装：sudo apt install xdotool')
        if (tries > 200) throw new Error('The browser opened no window')
        return ''
      },
    )
    if (!id) await wait(10)
  }
  return {
    id,
    show: () => xdotool('windowmap', id),
    hide: () => xdotool('windowunmap', id),
    /** Activates the window; without a window manager it only gets the focus. */
    raise: () => xdotool('windowactivate', id).catch(() => xdotool('windowfocus', id)),
    takeKeyboard: () => xdotool('windowfocus', id),
    hasKeyboard: async () => (await xdotool('getwindowfocus')) === id,
    /** Nests it in another window. */
    async moveInto(owner: string) {
      await xdotool('windowunmap', '--sync', id)
      await xdotool('windowreparent', id, owner)
    },
    place({ x, y, width, height }: Rect, scale: number) {
      const [left = 0, top = 0] = [x, y].map(length => Math.round(length * scale))
      const size = [width, height].map(length => Math.max(1, Math.round(length * scale)))
      return xdotool('windowmove', id, left, top, 'windowsize', id, ...size)
    },
  }
}

/** The mouse position in screen pixels. */
export function cursorPosition(): { x: number; y: number } {
  const text = execFileSync('xdotool', ['getmouselocation'], { encoding: 'utf8' })
  const [, x = 0, y = 0] = /x:(\d+) y:(\d+)/.exec(text) ?? []
  return { x: Number(x), y: Number(y) }
}
