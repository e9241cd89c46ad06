import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isSea } from 'node:sea'
import { startProgram } from '#main/start-up.ts'
import type { UpdateSystem } from '#main/updater/system.ts'
import { createChromiumShell } from '#platform/shell/chromium/index.ts'
import { folders, shellOptions } from './settings.ts'

/**
 * Node's fetch gives up after five minutes without a byte. Every request of the program has a limit of its own,
 * and an upload or a long video may well be silent for longer.
 */
function liftFetchLimits(): void {
  // The HTTP client loads at its first use and leaves its settings under this name.
  new Response()
  const slot = Symbol.for('undici.globalDispatcher.1')
  const holder = globalThis as { [slot]?: { constructor: new (options: object) => object } }
  const current = holder[slot]
  if (current) Object.assign(holder, { [slot]: new current.constructor({ headersTimeout: 0, bodyTimeout: 0 }) })
}

/** Runs the program from the folder where it was built, beside everything that ships with it. */
export async function runProgram(here: string, system: UpdateSystem): Promise<void> {
  const read = (path: string) => JSON.parse(readFileSync(join(here, path), 'utf8'))

  // An installed program is one executable, which finds this folder by itself.
  const packaged = isSea()
  const shell = createChromiumShell({
    program: {
      packaged,
      executable: process.execPath,
      entry: packaged ? null : join(here, 'program.js'),
      resources: packaged ? join(here, '../..') : here,
    },
    folders: folders(process.env),
    ...shellOptions(process.env),
  })
  // Loading the HTTP client takes a moment, which the browser's start leaves.
  shell.launched.then(liftFetchLimits)

  // Windows moves no folder in which a program works, or one that was started from there: an update has to.
  const { home } = shell.folders
  if (packaged && existsSync(home)) process.chdir(home)

  // Ctrl+C in a terminal, its closing, and the word or the end of whoever has started the program end it as properly as
  // a terminate signal does.
  const end = () => process.emit('SIGTERM') || process.exit(0)
  for (const signal of ['SIGINT', 'SIGHUP'] as const) process.on(signal, end)
  process.on('disconnect', end)
  process.on('message', message => message === 'end' && end())
  // Node would end the process at once, before the user's work is saved.
  process.on('unhandledRejection', error => console.error('后台任务失败', error))

  await startProgram({
    shell,
    system,
    process,
    readFiles() {
      const candidate = packaged ? undefined : process.env.MORVIA_WEB_CANDIDATE_CONFIG
      const webSettings = candidate ? JSON.parse(readFileSync(candidate, 'utf8')) : read('web-resource-config.json')
      const { productName, version, testLoginPackage } = read('../package.json')
      return {
        manifest: { productName, version, testLoginPackage: testLoginPackage === true },
        // A checkout runs the interface that was built in it; only a configuration of its own names a feed.
        webSettings: packaged || candidate ? webSettings : { ...webSettings, feedURL: undefined },
        web: {
          builtinRoot: join(here, 'ui'),
          builtinEnvelope: join(here, 'web-resource-builtin.json'),
          worker: join(here, 'web-worker.js'),
        },
        bridge: join(here, 'bridge.js'),
        icon: join(here, '../icons/morvia-desktop.png'),
        updater: here,
      }
    },
  })
}
