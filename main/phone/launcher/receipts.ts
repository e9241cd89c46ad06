import { join } from 'node:path'
import { isAmong, isHash, isKey, isNumberWithin, isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { Persona } from '#common/phone/calls.ts'
import { serialQueue } from '#common/queues.ts'
import { privateFolder } from '#platform/node/index.ts'
import { refuseLater, storedFile } from '#platform/node/stored-file.ts'
import { isPersona, isSessionId } from './input.ts'

export const MOST_RECORDS = 5000

/**
 * Write-ahead: "sending" is stored before the prompt leaves. A request that is found in that phase is looked up, never
 * sent again.
 */
const phases = ['starting', 'sending', 'ready', 'accepted', 'failed'] as const

/** One request of the phone. */
export type LaunchRecord = {
  key: string
  fingerprint: string
  phase: (typeof phases)[number]
  /** Whether its conversation exists. */
  created: boolean
  /** Whether there was a text to send. Receipts of the first versions lack this and the persona. */
  sendRequested?: boolean
  sessionId: string
  persona?: Persona
  createdAt: number
}

/** The shared conversation for requests that name none. `initialized` once the host has confirmed its creation. */
export type SharedSlot = { sessionId: string; initialized: boolean }

const isPhase = isAmong(phases)

const isLaunchRecord = (value: unknown): value is LaunchRecord =>
  isRecord(value) &&
  isKey(value.key) &&
  isHash(value.fingerprint) &&
  isPhase(value.phase) &&
  typeof value.created === 'boolean' &&
  isSessionId(value.sessionId) &&
  isNumberWithin(value.createdAt, 0, Number.MAX_VALUE) &&
  (value.persona === undefined || isPersona(value.persona))

const isSlot = (value: unknown): value is SharedSlot =>
  isRecord(value) && isSessionId(value.sessionId) && typeof value.initialized === 'boolean'

const SCHEMA = 2

function parse(text: string) {
  const stored: unknown = JSON.parse(text)
  const { schema, records, shared } = isRecord(stored) ? stored : {}
  refuseLater(schema, SCHEMA)
  const areWhole =
    (schema === 1 || schema === SCHEMA) &&
    Array.isArray(records) &&
    records.length <= MOST_RECORDS &&
    records.every(isLaunchRecord) &&
    new Set(records.map(({ key }) => key)).size === records.length
  if (!areWhole) throw new Failure('帮手请求记录无效')
  if (schema === 1) return { records, shared: [] }
  const slots = isRecord(shared) ? Object.entries(shared) : [['', null]]
  if (!slots.every(([persona, slot]) => isPersona(persona) && isSlot(slot))) throw new Failure('共享会话记录无效')
  return { records, shared: slots as [Persona, SharedSlot][] }
}

/** The receipts of an account's requests from the phone. They are never removed and contain no conversation texts. */
export function createReceipts(root: string) {
  /** The only record of what was sent, so it is written twice. */
  const file = storedFile(join(root, 'mobile-launch-receipts.json'), {
    name: '手机任务的记录',
    parse,
    copy: 'same',
    closed: '帮手请求记录暂不可用',
  })
  const records = new Map<string, LaunchRecord>()
  const shared = new Map<Persona, SharedSlot>()
  const inOrder = serialQueue()
  let loading: Promise<void> | undefined

  async function load() {
    const stored = await file.read()
    if (!stored) return
    for (const record of stored.records) records.set(record.key, record)
    for (const [persona, slot] of stored.shared) shared.set(persona, slot)
  }

  return {
    records,
    shared,
    /** Reads the file once; a failed read is retried at the next call. */
    load() {
      loading ??= load().catch(error => {
        loading = undefined
        throw error
      })
      return loading
    },
    /** Writes the state as it is at the time of the call. */
    save(): Promise<void> {
      const content = { schema: SCHEMA, records: [...records.values()], shared: Object.fromEntries(shared) }
      const text = `${JSON.stringify(content)}\n`
      return inOrder(async () => {
        await privateFolder(root)
        await file.write(text)
      })
    },
  }
}

export type Receipts = ReturnType<typeof createReceipts>
