import { readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { isAbsolute, join } from 'node:path'

export type Folders = { appData: string; downloads: string; home: string; temp: string }

/** The operating system's folders for user data. */
export function systemFolders(): Folders {
  const { env: environment, platform } = process
  const home = homedir()
  const settings = environment.XDG_CONFIG_HOME || join(home, '.config')
  const appData =
    platform === 'darwin'
      ? join(home, 'Library', 'Application Support')
      : platform === 'win32'
        ? environment.APPDATA || join(home, 'AppData', 'Roaming')
        : settings
  const downloads = (platform === 'linux' && userFolder(settings, home, 'DOWNLOAD')) || join(home, 'Downloads')
  return { appData, downloads, home, temp: tmpdir() }
}

/** Reads a folder's path from user-dirs.dirs: Linux desktops name the user's folders in the user's language. */
function userFolder(settings: string, home: string, name: string): string | null {
  let text: string
  try {
    text = readFileSync(join(settings, 'user-dirs.dirs'), 'utf8')
  } catch {
    return null
  }
  const value = new RegExp(`^\\s*XDG_${name}_DIR="(.+)"`, 'm').exec(text)?.[1]
  const path = value?.replace(/^\$HOME(?=\/|$)/, home).replaceAll(/\\(.)/g, '$1')
  return path && isAbsolute(path) ? path : null
}

/** Whether windows can be shown. Only Linux runs programs without a display. */
export const hasDisplay = ({ DISPLAY, WAYLAND_DISPLAY }: NodeJS.ProcessEnv = process.env): boolean =>
  process.platform !== 'linux' || Boolean(DISPLAY || WAYLAND_DISPLAY)
