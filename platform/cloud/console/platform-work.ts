import type { PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { Core } from '../core/core.ts'
import { requestDigest } from '../core/ledger.ts'
import { refusal } from '../core/route.ts'
import type { Row, Session } from './records.ts'

/** One request to a platform, under its idempotency key. */
export type Work<Data extends PlainRecord = PlainRecord> = {
  id: string
  key: string
  status: string
  message: string
  /** The status is final. */
  ended: boolean
  data: Data
}

/** The rules of one kind of work. Its data must hold no credentials: it is stored on disk. */
type WorkRules<Data extends PlainRecord> = {
  /** The statuses before the end, each with its duration; without steps the work is done at once. */
  steps?(data: Data): readonly (readonly [status: string, ms: number])[]
  done: string
  failed: string
  /** By status. */
  messages?: Readonly<Record<string, string>>
  /** Applies the work's effect at the end. A `Failure` fails the work. */
  finish(session: Session, work: Work<Data>): void
  /** Cleans up after a failure. */
  fail?(session: Session, work: Work<Data>): void
}

const KIND = 'platform_work'
/** The status of held work that has no steps. */
const NO_STEP = 'processing'

type Stored = { key: string; digest: string; at: number; message: string; ended: boolean; data: PlainRecord }

const storedOf = ({ data }: Row) => data as Stored
const view = <Data extends PlainRecord>(row: Row): Work<Data> => {
  const { key, message, ended, data } = storedOf(row)
  return { id: row.id, key, status: row.status ?? '', message, ended, data: data as Data }
}

/**
 * Long-running requests to platforms. Work is stored under its idempotency key, proceeds by the clock and takes effect
 * once, at the end. The order `{ do: 'platform' }` holds one, fails it, or leaves it unknown until it is queried.
 */
export function createPlatformWork({ platformFaults: trouble }: Pick<Core, 'platformFaults'>) {
  const kinds = new Map<string, WorkRules<PlainRecord>>()

  function settleRow(session: Session, row: Row): Row {
    const rules = kinds.get(row.name)
    const stored = storedOf(row)
    if (!rules || stored.ended) return row
    const { messages = {} } = rules
    const write = (status: string, changes: Partial<Stored> = {}) => {
      if (status === row.status && !changes.ended) return row
      const data = { ...stored, message: messages[status] ?? '', ...changes }
      return session.records.touch(row, { status, data, updated_at: Math.floor(session.now / 1000) })
    }
    const failed = (message: string) => {
      trouble.end(row.id)
      rules.fail?.(session, view(row))
      return write(rules.failed, { ended: true, message })
    }

    const order = trouble.of(row.id)
    if (order?.as === 'fail') return failed(order.message ?? messages[rules.failed] ?? '平台未能完成，请稍后重试')
    if (order?.as === 'unknown') return write('unknown')
    const steps = rules.steps?.(stored.data) ?? []
    let left = session.now - stored.at
    const step = steps.find(([, ms]) => {
      left -= ms
      return left < 0
    })
    if (order) return write((step ?? steps.at(-1))?.[0] ?? NO_STEP)
    if (step) return write(step[0])
    try {
      rules.finish(session, view(row))
      return write(rules.done, { ended: true })
    } catch (error) {
      if (error instanceof Failure) return failed(error.message)
      throw error
    }
  }
  const rowsOf = ({ records }: Session, name: string) => records.list(KIND).filter(row => row.name === name)

  return {
    /** Does what the clock has made due. */
    settle(session: Session) {
      for (const row of session.records.list(KIND)) settleRow(session, row)
    },

    /** Registers a kind of work. All kinds must be registered before the first request. */
    kind<Data extends PlainRecord>(name: string, rules: WorkRules<Data>) {
      kinds.set(name, rules as unknown as WorkRules<PlainRecord>)
      const find = (session: Session, key: string) => rowsOf(session, name).find(row => storedOf(row).key === key)
      const get = (session: Session, key: string) => {
        const row = find(session, key)
        if (!row) throw refusal(404, '原请求不存在')
        return row
      }
      return {
        /**
         * Starts the work, or returns its state when the key is known. A different `request` under the same key is
         * refused. `begin` runs for new work only: it refuses the request, or returns the data to store.
         * Routes that call this have no `create`, which would repeat the first answer.
         */
        start(session: Session, key: string | null, request: unknown, begin: () => Data): Work<Data> {
          if (!key) throw refusal(422, '请求标识无效')
          const digest = requestDigest(name, request)
          const known = find(session, key)
          if (known && storedOf(known).digest !== digest) throw refusal(409, '该请求标识已用于不同的内容')
          if (known) return view(settleRow(session, known))
          const stored: Stored = { key, digest, at: session.now, message: '', ended: false, data: begin() }
          const row = session.records.add(KIND, name, stored, { owner: session.userId })
          trouble.meet(row.id, name)
          return view(settleRow(session, row))
        },
        /** Fails with 404 where no request had this key. */
        find: (session: Session, key: string): Work<Data> => view(settleRow(session, get(session, key))),
        /** Queries the platform again, which settles an unknown status. */
        query(session: Session, key: string): Work<Data> {
          const row = get(session, key)
          if (trouble.of(row.id)?.as === 'unknown') trouble.end(row.id)
          return view(settleRow(session, row))
        },
        /** The unfinished work, oldest first. */
        open: (session: Session): Work<Data>[] =>
          rowsOf(session, name)
            .map(row => view<Data>(settleRow(session, row)))
            .filter(({ ended }) => !ended),
      }
    },
  }
}

export type PlatformWork = ReturnType<typeof createPlatformWork>
