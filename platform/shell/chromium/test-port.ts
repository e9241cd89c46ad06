/*
 * Lets tests steer a running program through a named local socket. Each line is parsed as a
 * request, run on the scripted user or the menu, and answered with one line that holds `value` or
 * `error`, so a client can pair replies with requests by order alone.
 */
import { createServer } from 'node:net'
import { createInterface } from 'node:readline'
import type { DialogAnswer, DialogKind, ScriptedUser } from './desktop/scripted-user.ts'
import { namedSocket } from './instance.ts'

export type TestRequest =
  | { answer: { dialog: DialogKind; result: DialogAnswer } }
  | { hold: boolean }
  | { click: string }
  | { reset: true }
  | { log: true }

/** A socket by which tests answer dialogs, click in the menu and read the log: JSON lines in both directions. */
export function openTestPort(name: string, scriptedUser: ScriptedUser, click: (path: string) => void) {
  const run = (request: TestRequest) => {
    if ('answer' in request) scriptedUser.answer(request.answer.dialog, request.answer.result)
    else if ('hold' in request) scriptedUser.hold(request.hold)
    else if ('click' in request) click(request.click)
    else if ('reset' in request) scriptedUser.reset()
    // Each request returns the log, so `log` needs no branch.
    return scriptedUser.log
  }
  const server = createServer(client => {
    // Without a listener, a broken connection would raise an uncaught error.
    client.on('error', () => {})
    createInterface(client).on('line', line => {
      let reply: object
      try {
        reply = { value: run(JSON.parse(line)) }
      } catch (error) {
        reply = { error: error instanceof Error ? error.message : String(error) }
      }
      client.write(`${JSON.stringify(reply)}\n`)
    })
  })
  server.listen(namedSocket(`test:${name}`))
  return server.unref()
}
