import { readFile } from 'node:fs/promises'
import { connect, type Socket } from 'node:net'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as wait } from 'node:timers/promises'
import { serialQueue } from '#common/queues.ts'
import type { DialogAnswer, DialogKind, LogEntry } from './desktop/rehearsal.ts'
import { namedSocket } from './instance.ts'
import type { TestRequest } from './test-port.ts'

export type { DialogAnswer, DialogKind, LogEntry }

/** Ends a hang, and nothing else: a busy machine takes several times as long. */
const START_MS = 120_000

async function eventually<T>(attempt: () => Promise<T | null>, failure: string): Promise<T> {
  for (const latest = Date.now() + START_MS; Date.now() < latest; await wait(20)) {
    const result = await attempt().catch(() => null)
    if (result !== null) return result
  }
  throw new Error(failure)
}

/** Takes the user's part in a program that runs with `debug: { socket }`; waits until it has started. */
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
    /** Answers the dialog of this kind that stands open, else the next one. */
    answer: async (dialog: DialogKind, result: DialogAnswer) => void (await ask({ answer: { dialog, result } })),
    /** From now on, dialogs without an answer stay open until they get one; else they're cancelled. */
    hold: async (on = true) => void (await ask({ hold: on })),
    /** Chooses from the application menu, as in "帮助/关于". */
    clickMenu: async (path: string) => void (await ask({ click: path })),
    /** Cancels open dialogs and forgets all answers and the log. */
    reset: async () => void (await ask({ reset: true })),
    /** Dialogs, opened addresses and revealed files, from the program's start. */
    log: () => ask({ log: true }),
    close: () => void client.destroy(),
  }
}

/** Where Playwright's `connectOverCDP` reaches the pages of a program that runs with `debug`. */
export const playwrightAddress = (userData: string, profile = 'chromium') =>
  eventually(async () => {
    const [port, path] = (await readFile(join(userData, profile, 'DevToolsActivePort'), 'utf8')).split('\n')
    return port && path ? `http://127.0.0.1:${port}` : null
  }, 'The browser opened no debugging port')
