// What a fresh machine lacks. Only Node's own modules here: nothing is installed yet when this runs.
import { execFileSync, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'

export const root = dirname(dirname(fileURLToPath(import.meta.url)))
/** Where the program is built. `MORVIA_DIST=dist-<name>` lets several people build and test in one checkout. */
export const dist = join(root, process.env.MORVIA_DIST ?? 'dist')
const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm'

/** Runs one of the built programs in this process. */
export const runBuilt = name => import(pathToFileURL(join(dist, `${name}.js`)).href)

/** Installs the packages when they are missing or the lock file has changed since. */
export function installPackages() {
  const lock = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex')
  const stamp = join(root, 'node_modules', '.morvia-lock')
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return
  console.log('正在安装依赖…')
  const { status } = spawnSync(npm, ['ci', '--no-audit', '--no-fund'], {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  if (status !== 0) giveUp('依赖安装失败，请检查网络后重试。')
  mkdirSync(dirname(stamp), { recursive: true })
  writeFileSync(stamp, lock)
}

const chromiumPlaces = [
  process.env.SHELL_CHROMIUM,
  '/usr/lib/chromium/chromium',
  '/usr/lib/chromium-browser/chromium-browser',
  '/usr/bin/chromium',
  '/usr/bin/chromium-browser',
  '/usr/bin/google-chrome-stable',
  '/usr/bin/google-chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
]
const findChromium = () => chromiumPlaces.find(place => place && existsSync(place))

function hasChineseFont() {
  const { status, stdout } = spawnSync('fc-list', [':lang=zh', 'family'], { encoding: 'utf8' })
  return status !== 0 || stdout.trim() !== ''
}

/** On a Linux desktop: what shows and places the program's windows, and what asks for files. */
const desktopTools = ['xdotool', 'zenity']
const lackingTools = () =>
  process.platform === 'linux' && process.env.DISPLAY
    ? desktopTools.filter(tool => spawnSync(tool, ['--version'], { stdio: 'ignore' }).error)
    : []

/**
 * Finds Chromium, or installs it with a Chinese font where the system's packages may be used; for somebody who wants to
 * see the program, also the tools of its windows.
 */
export function installChromium({ visible = false } = {}) {
  const missing = [
    ...(findChromium() ? [] : ['chromium']),
    ...(process.platform !== 'linux' || hasChineseFont() ? [] : ['fonts-noto-cjk']),
    ...(visible ? lackingTools() : []),
  ]
  if (
    missing.length > 0 &&
    process.platform === 'linux' &&
    process.getuid?.() === 0 &&
    existsSync('/usr/bin/apt-get')
  ) {
    console.log(`正在安装 ${missing.join('、')}…`)
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    try {
      execFileSync('apt-get', ['update', '-qq'], { stdio: 'inherit', env })
      execFileSync('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing], {
        stdio: ['ignore', 'ignore', 'inherit'],
        env,
      })
    } catch {
      // What is still missing is said below.
    }
  }
  const tools = visible ? lackingTools() : []
  const chromium = findChromium()
  if (!chromium)
    giveUp(
      process.platform === 'linux'
        ? '没有找到 Chromium，请先安装：sudo apt-get install chromium fonts-noto-cjk'
        : '没有找到 Chromium，请先安装 Chromium 或 Chrome，或用 SHELL_CHROMIUM 指明它的位置。',
    )
  if (tools.length > 0) giveUp(`显示窗口还需要 ${tools.join('、')}，请先安装：sudo apt-get install ${tools.join(' ')}`)
  if (process.platform === 'linux' && !hasChineseFont())
    console.error('缺少中文字体，文字会显示为方框，请安装：sudo apt-get install fonts-noto-cjk')
  process.env.SHELL_CHROMIUM = chromium
}

function giveUp(sentence) {
  console.error(sentence)
  process.exit(1)
}
