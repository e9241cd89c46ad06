import type { PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { Core } from '../core/core.ts'
import { requestDigest } from '../core/ledger.ts'
import { refusal } from '../core/route.ts'
import type { Desk, Row } from './store/records.ts'

/** One thing that a platform was asked for, under the key it was sent with. */
export type Work<Data extends PlainRecord = PlainRecord> = {
  id: string
  key: string
  status: string
  message: string
  /** Nothing changes any more. */
  ended: boolean
  data: Data
}

/** What sets one kind of work apart. Credentials don't belong in its data: it lies on the disk. */
export type WorkRules<Data extends PlainRecord> = {
  /** What it passes through before the end, and for how many milliseconds; by default it is done at once. */
  steps?(data: Data): readonly (readonly [status: string, ms: number])[]
  done: string
  failed: string
  /** By status. */
  messages?: Readonly<Record<string, string>>
  /** What becomes true at the end. A `Failure` fails the work. */
  finish(desk: Desk, work: Work<Data>): void
  /** What a failure leaves behind. */
  fail?(desk: Desk, work: Work<Data>): void
}

const KIND = 'platform_work'
/** Where work without steps stands while it is held. */
const HELD = 'processing'

type Stored = { key: string; digest: string; at: number; message: string; ended: boolean; data: PlainRecord }

const storedOf = ({ data }: Row) => data as Stored
const view = <Data extends PlainRecord>(row: Row): Work<Data> => {
  const { key, message, ended, data } = storedOf(row)
  return { id: row.id, key, status: row.status ?? '', message, ended, data: data as Data }
}

/**
 * Everything for which a platform takes its time. Work is kept by its key, goes on by the clock, and has its effect at
 * the end, once. The order `{ do: 'platform' }` holds the next piece, leaves it unknown until somebody asks, or fails it.
 */
export function createPlatformWork({ platformTrouble: trouble }: Pick<Core, 'platformTrouble'>) {
  const kinds = new Map<string, WorkRules<PlainRecord>>()

  function settleRow(desk: Desk, row: Row): Row {
    const rules = kinds.get(row.name)
    const stored = storedOf(row)
    if (!rules || stored.ended) return row
    const { messages = {} } = rules
    const write = (status: string, changes: Partial<Stored> = {}) => {
      if (status === row.status && !changes.ended) return row
      const data = { ...stored, message: messages[status] ?? '', ...changes }
      return desk.records.touch(row, { status, data, updated_at: Math.floor(desk.now / 1000) })
    }
    const failed = (message: string) => {
      trouble.end(row.id)
      rules.fail?.(desk, view(row))
      return write(rules.failed, { ended: true, message })
    }

    const order = trouble.of(row.id)
    if (order?.as === 'fail') return failed(order.message ?? messages[rules.failed] ?? '平台未能完成，请稍后重试')
    if (order?.as === 'unknown') return write('unknown')
    const steps = rules.steps?.(stored.data) ?? []
    let left = desk.now - stored.at
    const step = steps.find(([, ms]) => {
      left -= ms
      return left < 0
    })
    if (order) return write((step ?? steps.at(-1))?.[0] ?? HELD)
    if (step) return write(step[0])
    try {
      rules.finish(desk, view(row))
      return write(rules.done, { ended: true })
    } catch (error) {
      if (error instanceof Failure) return failed(error.message)
      throw error
    }
  }
  const rowsOf = ({ records }: Desk, name: string) => records.list(KIND).filter(row => row.name === name)

  return {
    /** Does what the clock has made due. */
    settle(desk: Desk) {
      for (const row of desk.records.list(KIND)) settleRow(desk, row)
    },

    /** Names a kind of work; its rules must stand before the first request. */
    kind<Data extends PlainRecord>(name: string, rules: WorkRules<Data>) {
      kinds.set(name, rules as unknown as WorkRules<PlainRecord>)
      const find = (desk: Desk, key: string) => rowsOf(desk, name).find(row => storedOf(row).key === key)
      const get = (desk: Desk, key: string) => {
        const row = find(desk, key)
        if (!row) throw refusal(404, '原请求不存在')
        return row
      }
      return {
        /**
         * Begins the work, or tells how it stands when the key is known. `request` is what was sent: another one under the
         * same key is refused. `begin` is asked for new work alone: it refuses what can't be, or says what is to be kept.
         * Routes that call this have no `create`, which would repeat the first answer.
         */
        start(desk: Desk, key: string | null, request: unknown, begin: () => Data): Work<Data> {
          if (!key) throw refusal(422, '请求标识无效')
          const digest = requestDigest(name, request)
          const known = find(desk, key)
          if (known && storedOf(known).digest !== digest) throw refusal(409, '该请求标识已用于不同的内容')
          if (known) return view(settleRow(desk, known))
          const stored: Stored = { key, digest, at: desk.now, message: '', ended: false, data: begin() }
          const row = desk.records.add(KIND, name, stored, { owner: desk.userId })
          trouble.meet(row.id, name)
          return view(settleRow(desk, row))
        },
        /** Fails with 404 where no request had this key. */
        find: (desk: Desk, key: string): Work<Data> => view(settleRow(desk, get(desk, key))),
        /** Asks the platform again: what was unknown is then known. */
        query(desk: Desk, key: string): Work<Data> {
          const row = get(desk, key)
          if (trouble.of(row.id)?.as === 'unknown') trouble.end(row.id)
          return view(settleRow(desk, row))
        },
        /** What hasn't ended yet, oldest first. */
        open: (desk: Desk): Work<Data>[] =>
          rowsOf(desk, name)
            .map(row => view<Data>(settleRow(desk, row)))
            .filter(({ ended }) => !ended),
      }
    },
  }
}

export type PlatformWork = ReturnType<typeof createPlatformWork>
