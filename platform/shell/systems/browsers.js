// Plain JavaScript: the set-up looks for a browser, too, before anything is installed that reads types.
import { existsSync } from 'node:fs'

/** Where each system keeps the browsers that can show the program, the best first. `%NAME%` is the environment's. */
const PLACES = {
  // A browser itself comes before the system's wrapper script, which adds flags and extensions of its own.
  linux: [
    '/usr/lib/chromium/chromium',
    '/usr/lib/chromium-browser/chromium-browser',
    '/usr/bin/chromium',
    '/usr/bin/chromium-browser',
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

/** For a machine that has no such browser, or one that doesn't know all that the program asks of it. */
export const BROWSER_WANTED = '本程序需要新版的 Chrome、Edge 或 Chromium 浏览器，请安装或更新后再打开。'

/** The browser's program. `SHELL_CHROMIUM` names one that lies elsewhere. */
export function findBrowser({ environment = process.env, platform = process.platform, exists = existsSync } = {}) {
  const places = (PLACES[platform] ?? PLACES.linux).map(place =>
    place.replace(/%(.+?)%/, (unknown, name) => environment[name] ?? unknown),
  )
  return [environment.SHELL_CHROMIUM, ...places].find(place => place && exists(place))
}
