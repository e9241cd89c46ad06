// Plain JavaScript, since scripts/setup.mjs imports it before any package is installed.
import { existsSync } from 'node:fs'

/** The usual paths of suitable browsers, the preferred ones first. `%NAME%` stands for an environment variable. */
const PLACES = {
  // The executables come before Debian's wrapper scripts, which add flags and extensions.
  linux: [
    '/usr/lib/chromium/chromium',
    '/usr/lib/chromium-browser/chromium-browser',
    '/usr/lib64/chromium-browser/chromium-browser',
    // Not /usr/bin/chromium-browser: on Ubuntu it starts a snap, which can't open the program's profile.
    '/usr/bin/chromium',
    '/opt/google/chrome/chrome',
    '/usr/bin/google-chrome-stable',
    '/usr/bin/google-chrome',
    '/opt/microsoft/msedge/msedge',
  ],
  darwin: [
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '%HOME%/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
  ],
  win32: [
    '%ProgramFiles%\\Google\\Chrome\\Application\\chrome.exe',
    '%ProgramFiles(x86)%\\Google\\Chrome\\Application\\chrome.exe',
    '%LOCALAPPDATA%\\Google\\Chrome\\Application\\chrome.exe',
    '%ProgramFiles(x86)%\\Microsoft\\Edge\\Application\\msedge.exe',
    '%ProgramFiles%\\Microsoft\\Edge\\Application\\msedge.exe',
    '%LOCALAPPDATA%\\Chromium\\Application\\chrome.exe',
  ],
}

/** The message when there is no suitable browser, or only an outdated one. */
export const BROWSER_WANTED = '本程序需要新版的 Chrome、Edge 或 Chromium 浏览器，请安装或更新后再打开。'

/** Finds the browser's executable. `SHELL_CHROMIUM` overrides the usual paths. */
export function findBrowser({ environment = process.env, platform = process.platform, exists = existsSync } = {}) {
  const places = (PLACES[platform] ?? PLACES.linux).map(place =>
    place.replace(/%(.+?)%/, (unknown, name) => environment[name] ?? unknown),
  )
  return [environment.SHELL_CHROMIUM, ...places].find(place => place && exists(place))
}
