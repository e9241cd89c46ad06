import { execFileSync, spawnSync } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ffmpeg } from '#platform/cloud/studio/cutter.ts'
import { findChromium } from '#platform/shell/chromium/browser/launch.ts'
import { startScreen } from '#platform/shell/chromium/windows/fixture.ts'
import { dist, type RunningProgram, startProgram } from './program.ts'

const NOBODY = 65_534

/**
 * Starts the built program in a real window on a virtual screen, as an ordinary user with the browser's sandbox.
 * `managed`: with a window manager, which hands the keyboard on when a window goes.
 * Returns the reason as a text when this machine can't do that.
 */
export async function startOnScreen({ managed = false } = {}) {
  const screen = await startScreen({ managed })
  if (typeof screen === 'string') return screen
  const user = process.getuid?.() === 0 ? NOBODY : undefined
  // A copy in /tmp: other users may not be able to read the checkout or root's temporary folder.
  const folder = mkdtempSync(join(user ? '/tmp' : tmpdir(), 'morvia-screen-'))
  const home = join(folder, 'home')
  for (const part of ['package.json', 'icons', dist]) cpSync(part, join(folder, part), { recursive: true })
  mkdirSync(join(home, 'Downloads'), { recursive: true })
  if (user) execFileSync('chown', ['-R', `${user}:${user}`, folder])
  const env = {
    ...screen.env,
    MORVIA_HEADLESS: '0',
    HOME: home,
    TMPDIR: folder,
    XDG_CONFIG_HOME: home,
    XDG_CACHE_HOME: home,
    XDG_RUNTIME_DIR: home,
  }
  const clear = () => {
    screen.stop()
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }

  try {
    const program = await startProgram({ folder, home, env, user })
    return { program, screen, ...handleWindow(program, screen), stop: () => program.stop().finally(clear) }
  } catch (error) {
    const bare = spawnSync(findChromium(), ['--headless=new', `--user-data-dir=${home}/bare`, '--dump-dom', 'data:,'], {
      uid: user,
      gid: user,
      cwd: folder,
      env: { ...process.env, ...env },
      timeout: 30_000,
    })
    clear()
    if (bare.status === 0) throw error
    return `Chromium doesn't run for an ordinary user here: ${bare.error ?? String(bare.stderr).slice(0, 400)}`
  }
}

type Screen = Exclude<Awaited<ReturnType<typeof startScreen>>, string>

/** What a user does with the window itself, and sees of it. */
function handleWindow({ page }: RunningProgram, { display, window, xdotool }: Screen) {
  const main = () => window('Morvia AI')
  return {
    async resize(width: number, height: number) {
      xdotool('windowsize', main().id, width, height)
      await page.waitForFunction(
        size =>
          Math.hypot(innerWidth * devicePixelRatio - size.width, innerHeight * devicePixelRatio - size.height) < 3,
        { width, height },
      )
    },

    /** Zooms the page by its keys, in percent. The browser's steps are 50, 67, 75, 80, 90, 100, 110, 125, 150, 175, 200. */
    async zoom(percent: number) {
      xdotool('windowfocus', '--sync', main().id)
      for (;;) {
        const scale = await page.evaluate(() => devicePixelRatio)
        if (Math.round(scale * 100) === percent) return
        xdotool('key', scale * 100 < percent ? 'ctrl+plus' : 'ctrl+minus')
        await page.waitForFunction(before => devicePixelRatio !== before, scale, { timeout: 5000 }).catch(() => {})
      }
    },

    /** A picture of the window, as PNG. */
    picture() {
      const [x, y, width, height] = main().area
      const from = [
        '-f',
        'x11grab',
        '-draw_mouse',
        0,
        '-video_size',
        `${width}x${height}`,
        '-i',
        `${display}+${x},${y}`,
      ]
      return ffmpeg([...from, '-frames:v', 1, '-f', 'image2pipe', '-c:v', 'png', '-'])
    },
  }
}
