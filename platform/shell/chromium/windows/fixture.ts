import { execFileSync, spawn, spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** The commands that a test with real windows needs, and Debian's packages of them. */
const TOOLS = { Xvfb: 'xvfb', xdotool: 'xdotool', xwininfo: 'x11-utils' }
const MANAGER = { jwm: 'jwm' }
/** By default the keyboard goes wherever the pointer is. */
const MANNERS = '<JWM><FocusModel>click</FocusModel><Key mask="A" key="F4">close</Key></JWM>'

/**
 * A screen of a test's own, with its mouse and keyboard, and a window manager where one is wanted. A text instead says
 * why this machine has none to give.
 */
export async function startScreen({ managed = false } = {}) {
  if (process.platform !== 'linux') return 'tests have a screen of their own on X11 only'
  const tools = { ...TOOLS, ...(managed && MANAGER) }
  const lacking = Object.entries(tools).flatMap(([tool, name]) => (spawnSync(tool, ['-help']).error ? name : []))
  if (lacking.length > 0) return `real windows need: sudo apt-get install ${lacking.join(' ')}`

  // The server picks a free display and tells its number. By default it would begin anew after each short visit.
  const server = spawn('Xvfb', ['-displayfd', '1', '-noreset', '-screen', '0', '1920x1080x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const display = await new Promise<string>((resolve, reject) => {
    server.stdout.once('data', number => resolve(`:${String(number).trim()}`))
    server.once('exit', code => reject(new Error(`Xvfb ended with code ${code}`)))
  })
  const run = (tool: string, ...words: (string | number)[]) =>
    execFileSync(tool, words.map(String), { encoding: 'utf8', env: { ...process.env, DISPLAY: display } }).trim()

  const settings = managed ? mkdtempSync(join(tmpdir(), 'screen-')) : ''
  if (managed) writeFileSync(join(settings, 'jwmrc'), MANNERS)
  const manager = managed
    ? spawn('jwm', ['-f', join(settings, 'jwmrc')], { stdio: 'ignore', env: { ...process.env, DISPLAY: display } })
    : null

  return {
    display,
    /** Moves the mouse and presses keys. */
    xdotool: (...words: (string | number)[]) => run('xdotool', ...words),
    /** The window under this title as the X server has it, with everything in it. */
    window(title: string) {
      const id = run('xdotool', 'search', '--name', `^${title}$`)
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

/** The runner's short report leaves a skip's reason out. */
export function skipAloud(skip: (note: string) => never, reason: string): never {
  console.warn(`Skipped: ${reason}`)
  return skip(reason)
}
