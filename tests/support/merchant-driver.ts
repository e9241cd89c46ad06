/*
 * Keeps one program running and runs the body of each HTTP request as an async function, with the
 * page, the cloud and shortcuts from moves.ts as parameters. Its returned value, or `FAILED` and a
 * stack, is the answer. `state` carries values between requests, which aren't queued: await one
 * answer before sending the next.
 */
import { createServer } from 'node:http'
import { writeFileSync } from 'node:fs'
import * as moves from './moves.ts'
import { startProgram } from './program.ts'

const program = await startProgram()
const state: Record<string, unknown> = {}
const shot = async (name: string, width = 1680, height = 978) => {
  await program.page.setViewportSize({ width, height })
  await program.page.waitForTimeout(250)
  writeFileSync(`/tmp/merchant/${name}-${width}.png`, await program.page.screenshot())
}
/**
 * The narrow picture comes first, so the page is left at 1680 × 978 for later requests.
 */
const both = async (name: string) => {
  await shot(name, 1000, 700)
  await shot(name)
}
const server = createServer((request, response) => {
  let body = ''
  request.on('data', part => (body += part))
  request.on('end', async () => {
    try {
      const names = ['program', 'page', 'cloud', 'state', 'shot', 'both', 'press', 'button', 'said', 'openTab']
      const AsyncFunction = Object.getPrototypeOf(async () => {}).constructor
      const run = new AsyncFunction(...names, body)
      program.page.setDefaultTimeout(8000)
      const value = await run(program, program.page, program.cloud, state, shot, both,
        (name: string | RegExp) => moves.press(program, name), (name: string | RegExp) => moves.button(program, name),
        (text: string) => moves.said(program, text), (name: string) => moves.openTab(program, name))
      response.end(`${typeof value === 'string' ? value : JSON.stringify(value, null, 1)}\n`)
    } catch (error) {
      response.end(`FAILED ${(error as Error).stack?.slice(0, 1500)}\n`)
    }
  })
})
server.listen(Number(process.env.PORT ?? 47113), '127.0.0.1')
// The listening server would keep this process alive, hence the explicit exit once the program has
// stopped.
process.on('SIGTERM', async () => {
  await program.stop()
  process.exit(0)
})
