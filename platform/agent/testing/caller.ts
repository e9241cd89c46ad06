/*
 * Talks to a running host over HTTP and WebSocket. `signIn` opens the address once and keeps the
 * cookie, which later calls and sockets send along with the origin. A failed call becomes a thrown
 * error that carries the host's code.
 */
import { randomUUID } from 'node:crypto'
import { WebSocket } from 'ws'
import type { RemoteAnswer, SocketDown, SocketUp } from '#common/agent/wire.ts'

/** A client of the host: signs in with the URL that the host gives out, as the program does. */
export async function signIn(address: string) {
  const { origin } = new URL(address)
  // If the redirect were followed, `fetch` would show only the last response's headers, and a
  // cookie set by the redirect would be lost.
  const signedIn = await fetch(address, { redirect: 'manual' })
  const headers = { Cookie: signedIn.headers.get('set-cookie')?.split(';')[0] ?? '', Origin: origin }

  return {
    origin,
    headers,
    async call<Value>(method: string, request: object): Promise<Value> {
      const body = { type: 'client-request', rpcId: randomUUID(), method, payload: { args: { request } } }
      const response = await fetch(`${origin}/api/${method}`, { method: 'POST', headers, body: JSON.stringify(body) })
      const { result } = (await response.json()) as RemoteAnswer
      if (!result.ok) throw Object.assign(new Error(result.error.message), { code: result.error.code })
      return result.value as Value
    },
    /** A page's socket. It acknowledges every batch, unless it is silent. */
    async socket({ silent = false } = {}) {
      const lists: SocketDown[] = []
      const socket = new WebSocket(`${origin.replace('http', 'ws')}/api/remote.mux`, { headers })
      const send = (message: SocketUp) => socket.send(JSON.stringify(message))
      socket.on('message', data => {
        const list = JSON.parse(String(data)) as SocketDown
        lists.push(list)
        if (!silent) send({ ack: list.id })
      })
      // Waits for the open connection, because sending earlier throws; a refused connection
      // rejects here.
      await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
      return { lists, send, close: () => socket.close() }
    },
  }
}

export type Caller = Awaited<ReturnType<typeof signIn>>
