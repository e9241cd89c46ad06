// Installs what a new machine lacks. Imports only Node's own modules, since this runs before anything is installed.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { BROWSER_WANTED, findBrowser } from '../platform/shell/systems/browsers.js'

export const root = dirname(dirname(fileURLToPath(import.meta.url)))
/** The build folder. `MORVIA_DIST=dist-<name>` lets several people build and test in one checkout. */
export const dist = join(root, process.env.MORVIA_DIST || 'dist')
const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm'

/** Runs one of the built programs in this process. */
export const runBuilt = name => import(pathToFileURL(join(dist, `${name}.js`)).href)

const isRunning = pid => {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

/** A lock file against parallel installations, which would remove each other's packages. */
function oneAtATime(work) {
  const turn = join(root, 'dist-installing')
  const isMine = () => {
    try {
      writeFileSync(turn, String(process.pid), { flag: 'wx' })
      return true
    } catch ({ code }) {
      // Without write access there's no lock to wait for: the installation will report the reason.
      return ['EACCES', 'EROFS', 'ENOSPC'].includes(code)
    }
  }
  while (!isMine()) {
    // Until the owner has written its process id the file reads as 0, which counts as running.
    if (!isRunning(Number(existsSync(turn) && readFileSync(turn, 'utf8')))) rmSync(turn, { force: true })
    else Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 300)
  }
  try {
    work()
  } finally {
    rmSync(turn, { force: true })
  }
}

/** Installs the packages when they are missing or the lock file has changed since. */
function installPackages() {
  const lock = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex')
  const stamp = join(root, 'node_modules', '.morvia-lock')
  const isInstalled = () => existsSync(stamp) && readFileSync(stamp, 'utf8') === lock
  if (isInstalled()) return
  oneAtATime(() => {
    if (isInstalled()) return
    console.log('正在安装依赖…')
    // Only errors: npm's warnings suggest things that aren't needed here.
    const { status } = spawnSync(npm, ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
      cwd: root,
      stdio: 'inherit',
      shell: process.platform === 'win32',
    })
    if (status !== 0) return
    mkdirSync(dirname(stamp), { recursive: true })
    writeFileSync(stamp, lock)
  })
  if (!isInstalled()) giveUp('依赖安装失败。原因见上，多半是网络或文件夹的权限；解决后请重试。')
}

const DEBIAN_CHROMIUM = '/usr/lib/chromium/chromium'

const hasCommand = name => (process.env.PATH ?? '').split(delimiter).some(folder => existsSync(join(folder, name)))
const hasFont = (...pattern) => Boolean(spawnSync('fc-list', pattern, { encoding: 'utf8' }).stdout?.trim())
const hasChineseFont = () => hasFont(':lang=zh', 'family')
/** Without an emoji font, emoji in customers' messages are empty boxes. */
const hasEmojiFont = () => hasFont(':lang=und-zsye', 'family')
/** Debian splits Chromium into several packages; other browsers are complete. */
const hasChromiumPart = part => {
  const chromium = findBrowser()
  return chromium === DEBIAN_CHROMIUM ? existsSync(join(dirname(chromium), part)) : chromium !== undefined
}

/** The portal by which the browser opens the desktop's own file dialog. Larger desktops bring it along. */
const hasPortal = () => existsSync('/usr/share/dbus-1/services/org.freedesktop.portal.Desktop.service')

/**
 * The required Debian packages, each with a check for what it provides. `needed` lists the uses that fail without it,
 * `wanted` those that only work less well. "start" is a start with a display, "tools" everything headless;
 * "checks" need no browser.
 */
const PACKAGES = {
  chromium: { has: findBrowser, needed: ['start', 'tests', 'tools'] },
  fontconfig: { has: () => hasCommand('fc-list'), wanted: ['start', 'tests', 'tools', 'checks'] },
  'fonts-noto-cjk': { has: hasChineseFont, wanted: ['start', 'tests', 'tools', 'checks'] },
  'fonts-noto-color-emoji': { has: hasEmojiFont, wanted: ['start', 'tests', 'tools'] },
  'chromium-l10n': { has: () => hasChromiumPart('locales/zh-CN.pak'), wanted: ['start', 'tests'] },
  // For kernels that don't allow ordinary users a sandbox by themselves.
  'chromium-sandbox': { has: () => hasChromiumPart('chrome-sandbox'), wanted: ['start', 'tests'] },
  xdotool: { has: () => hasCommand('xdotool'), wanted: ['tests'] },
  zenity: { has: () => hasCommand('zenity'), needed: ['start'] },
  // In the file dialog that the browser draws without a portal, Enter and a double click cancel.
  'xdg-desktop-portal-gtk': { has: hasPortal, wanted: ['start'] },
  xvfb: { has: () => hasCommand('Xvfb'), wanted: ['tests'] },
  jwm: { has: () => hasCommand('jwm'), wanted: ['tests'] },
  'x11-utils': { has: () => hasCommand('xwininfo'), wanted: ['tests'] },
  procps: { has: () => hasCommand('pgrep'), needed: ['tests'] },
}

const lackingFor = use =>
  Object.entries(PACKAGES)
    .filter(([, { has, needed = [], wanted = [] }]) => [...needed, ...wanted].includes(use) && !has())
    .map(([name]) => name)

/** Runs an installer as root. Its failure is ignored: the caller reports what is still missing. */
const install = line =>
  spawnSync(line, {
    cwd: root,
    shell: true,
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  })

function installAsRoot(names) {
  console.log(`正在安装 ${names.join('、')}…`)
  install('apt-get update -qq')
  install(`apt-get install -y -qq --no-install-recommends -o DPkg::Lock::Timeout=300 ${names.join(' ')}`)
}

const isUbuntu = () =>
  existsSync('/etc/os-release') && /^ID=["']?ubuntu["']?$/m.test(readFileSync('/etc/os-release', 'utf8'))

/** For Ubuntu, which has Chromium only as a snap: that can't open the program's profile. */
function installChrome() {
  const line = 'npx playwright-core install chrome'
  installPackages()
  if (process.getuid() === 0) {
    console.log('正在安装 Chrome…')
    install(line)
  }
  if (!findBrowser()) giveUp(`${BROWSER_WANTED}可以这样安装：\n${line}`)
}

/** Installs missing Debian packages as root; otherwise prints the command that installs them. */
function setUpLinux(use) {
  if (use !== 'checks' && !findBrowser() && isUbuntu()) installChrome()
  let lacking = lackingFor(use)
  if (lacking.length > 0 && process.getuid() === 0 && hasCommand('apt-get')) {
    installAsRoot(lacking)
    lacking = lackingFor(use)
  }
  if (lacking.length === 0) return
  const line = `sudo apt-get install ${lacking.join(' ')}`
  if (lacking.some(name => PACKAGES[name].needed?.includes(use))) giveUp(`还缺少系统软件，请先安装再重试：\n${line}`)
  console.error(`缺少部分系统软件，中文、窗口或测试可能受影响。建议安装：\n${line}`)
}

/** Sets up a machine for one of the uses in `PACKAGES`. The system's packages come first, as they may need the user. */
export function setUp(use) {
  const { node } = process.versions
  const [major, minor] = node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19)) giveUp(`本程序需要 Node 20.19 或更新的版本，当前是 ${node}。`)
  const { DISPLAY, WAYLAND_DISPLAY, MORVIA_HEADLESS } = process.env
  const isHeadless = !(DISPLAY || WAYLAND_DISPLAY) || MORVIA_HEADLESS === '1'
  if (process.platform === 'linux') setUpLinux(use === 'start' && isHeadless ? 'tools' : use)
  if (use !== 'checks') process.env.SHELL_CHROMIUM = findBrowser() ?? giveUp(BROWSER_WANTED)
  installPackages()
}

/** Prints a message that says what to do, and exits. */
export function giveUp(sentence) {
  console.error(sentence)
  process.exit(1)
}
