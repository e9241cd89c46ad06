import { join } from 'node:path'
import { isAmong, isHash, isKey, isNumberWithin, isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { Persona } from '#common/phone/calls.ts'
import { serialQueue } from '#common/queues.ts'
import { privateFolder, readTextIfExists, writeAtomic } from '#platform/node/index.ts'
import { isPersona, isSessionId } from './input.ts'

export const MOST_RECORDS = 5000

/** "sending" is on the disk before the prompt leaves: whoever finds it there later looks, and never sends again. */
const phases = ['starting', 'sending', 'ready', 'accepted', 'failed'] as const

/** One request of the phone. */
export type LaunchRecord = {
  key: string
  fingerprint: string
  phase: (typeof phases)[number]
  /** Whether its conversation exists. */
  created: boolean
  /** Whether there was anything to send. The first versions didn't keep this, nor the persona. */
  sendRequested?: boolean
  sessionId: string
  persona?: Persona
  createdAt: number
}

/** The conversation for requests that name none. It isn't `initialized` until the host has confirmed that it made it. */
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

const unusable = (cause: unknown) => new Failure('帮手请求记录暂不可用', { cause })

function readReceipts(text: string) {
  let stored: unknown
  try {
    stored = JSON.parse(text)
  } catch (cause) {
    throw unusable(cause)
  }
  const { schema, records, shared } = isRecord(stored) ? stored : {}
  const areWhole =
    (schema === 1 || schema === 2) &&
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

/** An account's requests from the phone: one receipt each, never removed, and no text of any conversation. */
export function createReceipts(root: string) {
  const path = join(root, 'mobile-launch-receipts.json')
  const records = new Map<string, LaunchRecord>()
  const shared = new Map<Persona, SharedSlot>()
  const inOrder = serialQueue()
  let loading: Promise<void> | undefined

  async function load() {
    const text = await readTextIfExists(path).catch(cause => {
      throw unusable(cause)
    })
    if (text === null) return
    const stored = readReceipts(text)
    for (const record of stored.records) records.set(record.key, record)
    for (const [persona, slot] of stored.shared) shared.set(persona, slot)
  }

  return {
    records,
    shared,
    /** Reads the file once. One that can't be understood is left alone: it alone knows what was sent. */
    load() {
      loading ??= load()
      return loading
    },
    /** Writes what is known at this moment. */
    save(): Promise<void> {
      const content = { schema: 2, records: [...records.values()], shared: Object.fromEntries(shared) }
      const text = `${JSON.stringify(content)}\n`
      return inOrder(async () => {
        await privateFolder(root)
        await writeAtomic(path, text)
      })
    },
  }
}

export type Receipts = ReturnType<typeof createReceipts>
