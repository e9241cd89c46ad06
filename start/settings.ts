import { homedir } from 'node:os'
import { join } from 'node:path'
import { hasDisplay } from '#platform/shell/chromium/folders.ts'

type Environment = Readonly<Record<string, string | undefined>>

/** `MORVIA_HOME` stands for the user's home and application-data folders, so that several programs run side by side. */
export function folders({ MORVIA_HOME: home }: Environment) {
  return home
    ? { home, appData: join(home, 'data'), downloads: join(home, 'Downloads'), temp: join(home, 'temp') }
    : undefined
}

/** Where the local cloud of `npm start` keeps its accounts and works. */
export const cloudFolder = ({ MORVIA_CLOUD_FOLDER }: Environment) =>
  MORVIA_CLOUD_FOLDER ?? join(homedir(), '.morvia-local-cloud')

/** How the shell runs: `MORVIA_SHELL_TEST` names the socket through which tests answer dialogs. */
export function shellOptions(environment: Environment) {
  const { MORVIA_SHELL_TEST, MORVIA_SHELL_SCREENS, MORVIA_HEADLESS } = environment
  return {
    headless: MORVIA_HEADLESS === '1' || !hasDisplay(environment),
    screens: MORVIA_SHELL_SCREENS,
    debug: MORVIA_SHELL_TEST ? { socket: MORVIA_SHELL_TEST } : null,
  }
}
