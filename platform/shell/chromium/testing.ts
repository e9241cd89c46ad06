import { readFile } from 'node:fs/promises'
import { connect, type Socket } from 'node:net'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as wait } from 'node:timers/promises'
import { serialQueue } from '#common/queues.ts'
import { MAIN_PROFILE } from './browser/browsers.ts'
import type { DialogAnswer, DialogKind, LogEntry } from './desktop/scripted-user.ts'
import { namedSocket } from './instance.ts'
import type { TestRequest } from './test-port.ts'

export type { DialogAnswer, DialogKind, LogEntry }

/** Only guards against hanging: a busy machine takes several times as long as usual. */
const START_MS = 120_000

async function eventually<T>(attempt: () => Promise<T | null>, failure: string): Promise<T> {
  for (const latest = Date.now() + START_MS; Date.now() < latest; await wait(20)) {
    const result = await attempt().catch(() => null)
    if (result !== null) return result
  }
  throw new Error(failure)
}

/** Connects to a program that runs with `debug: { socket }`, to act as its user; waits until it has started. */
export async function connectToShell(socket: string) {
  const client = await eventually(
    () =>
      new Promise<Socket | null>(resolve => {
        const attempt = connect(namedSocket(`test:${socket}`), () => resolve(attempt))
        attempt.once('error', () => resolve(null))
      }),
    `No program listens as "${socket}"`,
  )
  const lines = createInterface(client)[Symbol.asyncIterator]()
  const inOrder = serialQueue()
  const ask = (request: TestRequest) =>
    inOrder(async () => {
      client.write(`${JSON.stringify(request)}\n`)
      const { value } = await lines.next()
      if (!value) throw new Error('The program has ended')
      const reply = JSON.parse(value) as { value?: LogEntry[]; error?: string }
      if (reply.error !== undefined) throw new Error(reply.error)
      return reply.value ?? []
    })

  return {
    /** Answers the open dialog of this kind, or the next one. */
    answer: async (dialog: DialogKind, result: DialogAnswer) => void (await ask({ answer: { dialog, result } })),
    /** Keeps dialogs without an answer open until they get one. By default they are cancelled. */
    hold: async (on = true) => void (await ask({ hold: on })),
    /** Clicks an item of the application menu, such as "帮助/关于". */
    clickMenu: async (path: string) => void (await ask({ click: path })),
    /** Cancels open dialogs, and clears prepared answers and the log. */
    reset: async () => void (await ask({ reset: true })),
    /** All dialogs, opened URLs and revealed files since the program's start. */
    log: () => ask({ log: true }),
    close: () => void client.destroy(),
  }
}

/**
 * The endpoint for Playwright's `connectOverCDP` of a program that runs with `debug`. Playwright would look up an `http:`
 * address through the proxy that the environment names.
 */
export const playwrightAddress = (userData: string) =>
  eventually(async () => {
    const [port, path] = (await readFile(join(userData, MAIN_PROFILE, 'DevToolsActivePort'), 'utf8')).split('\n')
    return port && path ? `ws://127.0.0.1:${port}${path}` : null
  }, 'The browser opened no debugging port')
