import { execFileSync, spawn, spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** The commands for tests with real windows, and their Debian packages. */
const TOOLS = { Xvfb: 'xvfb', xdotool: 'xdotool', xwininfo: 'x11-utils' }
const MANAGER = { jwm: 'jwm' }
/** Focus by click; by default it follows the mouse. */
const MANNERS = '<JWM><FocusModel>click</FocusModel><Key mask="A" key="F4">close</Key></JWM>'

/**
 * Starts a virtual X11 screen for a test, with a window manager if `managed`. Returns the reason as a text when this
 * machine can't.
 */
export async function startScreen({ managed = false } = {}) {
  if (process.platform !== 'linux') return 'tests have a screen of their own on X11 only'
  const tools = { ...TOOLS, ...(managed && MANAGER) }
  const lacking = Object.entries(tools).flatMap(([tool, name]) => (spawnSync(tool, ['-help']).error ? name : []))
  if (lacking.length > 0) return `real windows need: sudo apt-get install ${lacking.join(' ')}`

  // The server picks a free display and prints its number. Without -noreset it resets when its last client leaves.
  const server = spawn('Xvfb', ['-displayfd', '1', '-noreset', '-screen', '0', '1920x1080x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const display = await new Promise<string>((resolve, reject) => {
    server.stdout.once('data', number => resolve(`:${String(number).trim()}`))
    server.once('exit', code => reject(new Error(`Xvfb ended with code ${code}`)))
  })
  function run(tool: string, ...words: (string | number)[]): string {
    try {
      return execFileSync(tool, words.map(String), {
        encoding: 'utf8',
        env: { ...process.env, DISPLAY: display },
      }).trim()
    } catch (error) {
      // A search fails when any other window goes while it runs.
      if (words[0] === 'search' && String(error).includes('BadWindow')) return run(tool, ...words)
      throw error
    }
  }

  const settings = managed ? mkdtempSync(join(tmpdir(), 'screen-')) : ''
  if (managed) writeFileSync(join(settings, 'jwmrc'), MANNERS)
  const manager = managed
    ? spawn('jwm', ['-f', join(settings, 'jwmrc')], { stdio: 'ignore', env: { ...process.env, DISPLAY: display } })
    : null

  return {
    display,
    /** For a program on this screen. By the session's bus its file dialog would open on the developer's own desktop. */
    env: { DISPLAY: display, DBUS_SESSION_BUS_ADDRESS: 'disabled:' },
    /** Runs xdotool, for mouse and keyboard input. */
    xdotool: (...words: (string | number)[]) => run('xdotool', ...words),
    /** The id, visibility and area of the X11 window with this title. */
    window(title: string) {
      const id = run('xdotool', 'search', '--name', `^${title}$`).split('\n').at(-1) ?? ''
      const text = run('xwininfo', '-all', '-id', id)
      const measures = ['Absolute upper-left X', 'Absolute upper-left Y', 'Width', 'Height']
      const area = measures.map(name => Number(new RegExp(`${name}: +(-?\\d+)`).exec(text)?.[1]))
      return { id, isShown: text.includes('Map State: IsViewable'), area }
    },
    stop() {
      manager?.kill()
      if (settings) rmSync(settings, { recursive: true })
      server.kill()
    },
  }
}

/** Skips a test and prints the reason, which the runner's report leaves out. */
export function skipWithReason(skip: (note: string) => never, reason: string): never {
  console.warn(`Skipped: ${reason}`)
  return skip(reason)
}
