import { isRecord } from '#common/checks.ts'
import type { Found } from '#common/send-once.ts'
import { refusal } from './route.ts'
import { sha256 } from './secrets.ts'
import type { Store } from './store.ts'

type Entry = { id: string; route: string; request: string; answer: unknown }

/** Left out of the comparison: after a conflict the client repeats the same request with a newer version. */
const versionFields = ['expected_version', 'expected_revision']

function sorted(_: string, value: unknown) {
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
}

/** A digest that is equal for equal requests, whatever the order of their members. */
export function requestDigest(path: string, body: unknown): string {
  const compared = isRecord(body)
    ? Object.fromEntries(Object.entries(body).filter(([name]) => !versionFields.includes(name)))
    : body
  return sha256(JSON.stringify([path, compared], sorted))
}

/** Deduplicates requests by user and idempotency key: a repeat gets the first answer and has no second effect. */
export function createLedger({ store }: { store: Store }) {
  const entries = store.table<Entry>('ledger')
  const running = new Map<string, { request: string; answer: Promise<unknown> }>()
  const idOf = (owner: string, key: string) => sha256(`${owner}:${key}`)

  return {
    /** Runs `work`, or returns its earlier answer. A refusal leaves the key unused. */
    async once(
      { owner, key, route, path, body }: { owner: string; key: string; route: string; path: string; body: unknown },
      work: () => unknown,
    ): Promise<unknown> {
      const id = idOf(owner, key)
      const request = requestDigest(path, body)
      const earlier = entries.get(id) ?? running.get(id)
      if (earlier && earlier.request !== request) throw refusal(409, '该请求标识已用于不同的内容')
      if (earlier) return earlier.answer
      const answer = (async () => work())()
      running.set(id, { request, answer })
      try {
        const value = await answer
        entries.put({ id, route, request, answer: value })
        return value
      } finally {
        running.delete(id)
      }
    },

    /** The answer of `route` under this key; unclear while the request is still running. */
    find(owner: string, key: string, route: string): Found<unknown> {
      const id = idOf(owner, key)
      const entry = entries.get(id)
      if (entry?.route === route) return { state: 'found', value: entry.answer }
      return { state: running.has(id) ? 'unclear' : 'none' }
    },
  }
}
