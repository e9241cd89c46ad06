import type { Readable, Writable } from 'node:stream'
import { messageOf } from '#common/failure.ts'
import { pendingTable } from '#common/queues.ts'
import type { Protocol } from '../../../../node_modules/playwright-core/types/protocol.d.ts'
import type { Off } from '../../index.ts'

export type { Protocol }

type Commands = Protocol.CommandParameters
type Events = Protocol.Events
type Message = {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}

/** A session with one target: a page, a frame in its own process, or the browser itself. */
export type Session = {
  send<Name extends keyof Commands>(
    name: Name,
    parameters?: Commands[Name],
  ): Promise<Protocol.CommandReturnValues[Name]>
  /** Sends a command and ignores its failure, as when the target has closed meanwhile. */
  tell<Name extends keyof Commands>(name: Name, parameters?: Commands[Name]): Promise<void>
  on<Name extends keyof Events>(name: Name, listener: (event: Events[Name]) => void): Off
  once<Name extends keyof Events>(name: Name): Promise<Events[Name]>
  /** Resolves when the target has closed. */
  readonly gone: Promise<void>
}

export type Connection = Session & {
  session(id: string): Session
  attach(targetId: string): Promise<Session>
}

/** The Chrome DevTools Protocol over two pipes: JSON messages, each followed by a NUL byte. */
export function connect(input: Readable, output: Writable): Connection {
  const requests = pendingTable<unknown>()
  const sessions = new Map<string, ReturnType<typeof createSession>>()

  function createSession(sessionId?: string) {
    const listeners = new Map<string, Set<(event: never) => void>>()
    const asked = new Set<number>()
    let close = () => {}
    const gone = new Promise<void>(resolve => {
      close = resolve
    })
    const send: Session['send'] = async (method, params) => {
      if (!output.writable) throw new Error(`${method}: the browser has ended`)
      const { id, answer } = requests.open()
      asked.add(id)
      output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
      try {
        return (await answer) as never
      } catch (error) {
        throw new Error(`${method}: ${messageOf(error)}`)
      } finally {
        asked.delete(id)
      }
    }
    const on: Session['on'] = (name, listener) => {
      const group = listeners.get(name) ?? new Set()
      listeners.set(name, group.add(listener))
      return () => void group.delete(listener)
    }
    const session: Session = {
      send,
      on,
      gone,
      tell: (name, parameters) =>
        send(name, parameters).then(
          () => {},
          () => {},
        ),
      once: name =>
        new Promise(resolve => {
          const off = on(name, event => {
            off()
            resolve(event)
          })
        }),
    }
    return {
      session,
      close() {
        // The browser doesn't answer the pending commands of a closed target.
        for (const id of asked) requests.fail(id, new Error('the page has closed'))
        close()
      },
      emit(name: string, event: unknown) {
        for (const listener of [...(listeners.get(name) ?? [])]) listener(event as never)
      },
    }
  }

  const browser = createSession()

  function receive(message: Message) {
    if (message.id !== undefined) {
      if (message.error) requests.fail(message.id, new Error(message.error.message))
      else requests.settle(message.id, message.result)
      return
    }
    if (!message.method) return
    const { sessionId: target } = (message.params ?? {}) as { sessionId?: string }
    if (message.method === 'Target.attachedToTarget' && target) sessions.set(target, createSession(target))
    const receiver = message.sessionId ? sessions.get(message.sessionId) : browser
    receiver?.emit(message.method, message.params)
    if (message.method === 'Target.detachedFromTarget' && target) {
      // A page's last calls may arrive in one piece with its end: their handlers still have to find it there.
      setImmediate(() => {
        sessions.get(target)?.close()
        sessions.delete(target)
      })
    }
  }

  let parts: Buffer[] = []
  input.on('data', (chunk: Buffer) => {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      parts.push(chunk.subarray(start, end))
      const text = parts.length === 1 ? parts[0]?.toString() : Buffer.concat(parts).toString()
      parts = []
      start = end + 1
      receive(JSON.parse(text ?? ''))
    }
    if (start < chunk.length) parts.push(chunk.subarray(start))
  })
  const end = () => {
    requests.failAll(new Error('the browser has ended'))
    for (const { close } of sessions.values()) close()
    browser.close()
  }
  input.on('close', end)
  input.on('error', end)
  output.on('error', end)

  const session = (id: string) => {
    const found = sessions.get(id)
    if (!found) throw new Error('The page has closed')
    return found.session
  }
  return {
    ...browser.session,
    session,
    async attach(targetId) {
      const { sessionId } = await browser.session.send('Target.attachToTarget', { targetId, flatten: true })
      return session(sessionId)
    },
  }
}

/** Evaluates a script in the page's main world and awaits its value. */
export async function evaluate<T>(
  session: Session,
  expression: string,
  options: Partial<Protocol.Runtime.evaluateParameters> = {},
): Promise<T> {
  const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
    ...options,
  })
  if (exceptionDetails) {
    const { exception, text } = exceptionDetails
    const told = exception?.description ?? String(exception?.value ?? text)
    // The description of an error is its name, message and stack: only the message is kept.
    throw new Error(told.replace(/\n\s+at [\s\S]*$/, '').replace(/^Error: /, ''))
  }
  return result.value as T
}
