import { homedir } from 'node:os'
import { join } from 'node:path'
import { hasDisplay } from '#platform/shell/chromium/folders.ts'

type Environment = Readonly<Record<string, string | undefined>>

/**
 * `MORVIA_HOME` replaces the user's home and application-data folders, so that several programs can run side by side.
 */
export function folders({ MORVIA_HOME: home }: Environment) {
  return home
    ? { home, appData: join(home, 'data'), downloads: join(home, 'Downloads'), temp: join(home, 'temp') }
    : undefined
}

/** The data folder of the local cloud for `npm start`. */
export const cloudFolder = ({ MORVIA_CLOUD_FOLDER }: Environment) =>
  MORVIA_CLOUD_FOLDER ?? join(homedir(), '.morvia-local-cloud')

/**
 * The shell's options. `MORVIA_SHELL_TEST` names the socket by which tests answer dialogs. `MORVIA_SHELL_FLAGS` are
 * flags for the browser of a headless run: each begins with "--", and may contain spaces.
 */
export function shellOptions(environment: Environment) {
  const { MORVIA_SHELL_TEST, MORVIA_SHELL_FLAGS, MORVIA_HEADLESS } = environment
  return {
    headless: MORVIA_HEADLESS === '1' || !hasDisplay(environment),
    flags: MORVIA_SHELL_FLAGS?.split(/ (?=--)/),
    debug: MORVIA_SHELL_TEST ? { socket: MORVIA_SHELL_TEST } : null,
  }
}
