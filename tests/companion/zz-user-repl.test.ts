/*
 * Starts the program once and keeps it open for up to an hour, running the body of each HTTP
 * request as the body of an async function. The result or the error goes back as text, and calling
 * `stop` from such a request ends the test.
 */
import { createServer } from 'node:http'
import { writeFileSync } from 'node:fs'
import { test } from 'vitest'
import * as moves from '../support/moves.ts'
import * as full from './full-calendar.ts'
import { startProgram } from '../support/program.ts'
import { openHelper } from '../helper/moves.ts'

test('repl', { timeout: 3_600_000 }, async () => {
  const program = await startProgram({ clock: moves.hurriedClock(), tour: Boolean(process.env.ZZ_TOUR) })
  // The constructor of async functions isn't a global, so it's taken from the prototype of one.
  const AsyncFunction = Object.getPrototypeOf(async () => {}).constructor
  const port = Number(process.env.ZZ_PORT ?? 7911)
  const logs: string[] = []
  // Listeners belong to one page. After a restart a request has to call this again for the new
  // `program.page`.
  const listen = () => {
    program.page.on('console', m => void (m.type() === 'error' && logs.push(m.text())))
    program.page.on('pageerror', e => void logs.push(`PAGEERROR ${e.message}`))
  }
  listen()
  const size = async (width: number, height: number, page = program.page) => page.setViewportSize({ width, height })
  let n = 0
  const shot = async (name: string, page = program.page) => {
    await page.waitForTimeout(150)
    writeFileSync(`/tmp/zzu/${name}.png`, await page.screenshot({ timeout: 20_000 }))
    return ++n
  }
  let stop = () => {}
  const stopped = new Promise<void>(r => (stop = r))
  // Local variables end with their request; what a later one needs can be kept here.
  const store: Record<string, unknown> = {}
  const server = createServer(async (req, res) => {
    let body = ''
    for await (const c of req) body += c
    try {
      program.page.setDefaultTimeout(15_000)
      // The names must stand in the same order as the arguments of the call below.
      const f = new AsyncFunction('program', 'page', 'm', 'full', 'cloud', 'shot', 'size', 'logs', 'stop', 'store', 'openHelper', 'listen', body)
      const out = await f(program, program.page, moves, full, program.cloud, shot, size, logs, stop, store, openHelper, listen)
      res.end(`${typeof out === 'string' ? out : JSON.stringify(out, null, 1)}\n`)
    } catch (e) {
      res.end(`ERR ${e instanceof Error ? e.message.slice(0, 1500) : e}\n`)
    }
  }).listen(port, '127.0.0.1')
  await stopped
  server.close()
  server.closeAllConnections()
  await program.stop()
})
