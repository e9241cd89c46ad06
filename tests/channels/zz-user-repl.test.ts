/*
 * Keeps one program open behind a local HTTP server: the body of a request is run as the inside of
 * an async function, and its result comes back as text. The helpers are handed to that function by
 * name and work on the same page, cloud and shelf, so one request can go on where the last one
 * stopped. The test ends when a request calls `done`, or at the timeout.
 */
import { createServer } from 'node:http'
import { join } from 'node:path'
import { test } from 'vitest'
import { isOnline, openPhone } from '../phone/phone.ts'
import { hurriedClock } from '../support/moves.ts'
import { samples, startProgram } from '../support/program.ts'
import { audit, barriers } from '../tools/audit.ts'

test('repl', { timeout: 3_000_000 }, async () => {
  const _codes = new Map<string, string>()
  // The clock is hurried only if HURRY is set; otherwise the program gets no clock option.
  const program = await startProgram({ tour: false, ...(process.env.HURRY ? { clock: hurriedClock() } : {}) })
  const logs: string[] = []
  program.page.on('console', m => {
    if (m.type() === 'error' || m.type() === 'warning') logs.push(`${m.type()}: ${m.text().slice(0, 400)}`)
  })
  program.page.on('pageerror', e => logs.push(`pageerror: ${String(e.stack).slice(0, 600)}`))
  program.page.setDefaultTimeout(8000)
  // The same object is handed to each request, so what is put here is there for the next one.
  const shelf: Record<string, unknown> = {}
  const { cloud } = program
  const button = (name: string | RegExp) => program.page.getByRole('button', { name, exact: true })
  const press = (name: string | RegExp) => button(name).first().click()
  const said = (text: string, timeout = 8000) =>
    program.page.getByText(text, { exact: true }).first().waitFor({ timeout })
  const shot = async (name: string) => {
    await program.page.waitForTimeout(350)
    await program.page.screenshot({ path: `/tmp/ushop/${name}.png` })
    return name
  }
  const size = (big: boolean) =>
    program.page.setViewportSize(big ? { width: 1680, height: 978 } : { width: 1000, height: 700 })
  // Puts the text of open dialogs and menus before that of the page, so they survive the cut at
  // 2500 characters.
  const look = async () =>
    program.page
      .evaluate(() => {
        const d = [...document.querySelectorAll('dialog[open],[role=dialog],[role=alertdialog],[role=menu]')].map(
          e => (e as HTMLElement).textContent,
        )
        return `${d.length ? `DIALOG: ${d.join('\n---\n')}\n` : ''}PAGE: ${(document.querySelector('main') ?? document.body).textContent}`
      })
      .then(t => t.replace(/\n+/g, ' | ').slice(0, 2500))
  const faults = async () => [...(await program.page.evaluate(audit)), ...(await barriers(program.page))]
  const wait = (ms: number) => program.page.waitForTimeout(ms)
  // `from` counts in `cloud.requests` before the GETs are dropped: with the list's length noted
  // before a step, `sent(length)` shows what that step has changed.
  const sent = (from = 0) =>
    cloud.requests
      .slice(from)
      .filter(r => r.method !== 'GET')
      .map(r => `${r.method} ${r.path} ${r.key ?? ''} ${JSON.stringify(r.body ?? '').slice(0, 300)}`)
  // The promise's function runs at once, so `done` is the real resolver before a request can ask
  // for it.
  let done = () => {}
  const ended = new Promise<void>(r => {
    done = r
  })
  const server = createServer(async (req, res) => {
    let text = ''
    for await (const part of req) text += part
    try {
      const AsyncFunction = (async () => {}).constructor as never as new (
        ...a: string[]
      ) => (...a: unknown[]) => Promise<unknown>
      const names = {
        program,
        page: program.page,
        cloud,
        button,
        press,
        said,
        shot,
        size,
        look,
        faults,
        wait,
        sent,
        openPhone,
        isOnline,
        samples,
        join,
        logs,
        shelf,
        done,
      }
      // Keys and values come in the same order, which ties each name to its helper. A script has
      // to use `return` to get a result back.
      const out = await new AsyncFunction(...Object.keys(names), text)(...Object.values(names))
      // splice(0) empties the log, so an answer carries just what was logged since the one before.
      res.end(
        `${typeof out === 'string' ? out : JSON.stringify(out, null, 1)}\n${logs.length ? `LOGS ${logs.splice(0).join('\n')}\n` : ''}`,
      )
    } catch (e) {
      // A failing screenshot is ignored, or it would hide the error that is to be reported.
      await program.page.screenshot({ path: '/tmp/ushop/error.png' }).catch(() => {})
      res.end(
        `ERROR ${String((e as Error).stack ?? e).slice(0, 1500)}\n${await look().catch(() => '')}\n${logs.splice(0).join('\n')}\n`,
      )
    }
  }).listen(Number(process.env.REPL_PORT ?? 47311), '127.0.0.1')
  // After `done`, close() takes no new connections but lets the open answer finish; then the
  // program stops.
  await ended
  server.close()
  await program.stop()
})
