import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isSea } from 'node:sea'
import { startProgram } from '#main/start-up.ts'
import type { UpdateSystem } from '#main/updater/system.ts'
import { createChromiumShell } from '#platform/shell/chromium/index.ts'
import { folders, shellOptions } from './settings.ts'

type HttpClient = { constructor: new (options: object) => HttpClient }

/**
 * Removes the timeouts of Node's fetch, which gives up after five minutes without a byte. Uploads and long videos may
 * take longer, and every request of the program has its own timeout.
 */
function liftFetchLimits(): void {
  // Loads the HTTP client, which registers itself under one or both of these symbols, by Node's version.
  new Response()
  const holder = globalThis as Record<symbol, HttpClient | undefined>
  for (const version of [1, 2]) {
    const slot = Symbol.for(`undici.globalDispatcher.${version}`)
    const Client = holder[slot]?.constructor
    // What isn't a client only wraps the other one. HTTP/2 would go on using a connection that the network has lost.
    if (Client?.name.endsWith('Agent')) holder[slot] = new Client({ headersTimeout: 0, bodyTimeout: 0, allowH2: false })
  }
}

/** Runs the program. `here` is the folder with the built files. */
export async function runProgram(here: string, system: UpdateSystem): Promise<void> {
  const read = (path: string) => JSON.parse(readFileSync(join(here, path), 'utf8'))

  // An installed program is a single executable.
  const packaged = isSea()
  const shell = createChromiumShell({
    program: {
      packaged,
      executable: process.execPath,
      entry: packaged ? null : join(here, 'program.cjs'),
      resources: packaged ? join(here, '../..') : here,
    },
    folders: folders(process.env),
    ...shellOptions(process.env),
  })
  // Loading the HTTP client takes a moment: it's done while the browser starts.
  shell.launched.then(liftFetchLimits)

  // An update moves the program's folder. Windows refuses that while it is some process's working directory.
  const { home } = shell.folders
  if (packaged && existsSync(home)) process.chdir(home)

  // Ctrl+C, a closed terminal, and the message or the end of the parent process shut the program down properly, like
  // SIGTERM.
  const end = () => process.emit('SIGTERM') || process.exit(0)
  for (const signal of ['SIGINT', 'SIGHUP'] as const) process.on(signal, end)
  process.on('disconnect', end)
  process.on('message', message => message === 'end' && end())
  // By default Node would exit at once, before the user's work is saved.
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
        // In a checkout the built interface is used without updates, unless a candidate configuration names a feed.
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
