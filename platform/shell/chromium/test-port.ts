import { createServer } from 'node:net'
import { createInterface } from 'node:readline'
import type { DialogAnswer, DialogKind, Rehearsal } from './desktop/rehearsal.ts'
import { namedSocket } from './instance.ts'

export type TestRequest =
  | { answer: { dialog: DialogKind; result: DialogAnswer } }
  | { hold: boolean }
  | { click: string }
  | { reset: true }
  | { log: true }

/** Lets a test take the user's part: a line of JSON in, a line of JSON out. */
export function openTestPort(name: string, rehearsal: Rehearsal, click: (path: string) => void) {
  const run = (request: TestRequest) => {
    if ('answer' in request) rehearsal.answer(request.answer.dialog, request.answer.result)
    else if ('hold' in request) rehearsal.hold(request.hold)
    else if ('click' in request) click(request.click)
    else if ('reset' in request) rehearsal.reset()
    return rehearsal.log
  }
  const server = createServer(client => {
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
