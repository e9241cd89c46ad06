import { join } from 'node:path'
import { type AuthorizationRecord, finishedSyncs, type SyncReceipt } from '#common/articles/records.ts'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import { privateFolder } from '#platform/node/index.ts'
import { storedFile } from '#platform/node/stored-file.ts'
import { ownerFolder } from '../store/index.ts'
import type { DraftPayload } from './draft-payload.ts'

const MOST_AUTHORIZATIONS = 5
const MOST_FINISHED = 100
/** Payloads contain all pictures of their articles, and the whole journal is rewritten at each change. */
const MOST_REFUSED_PAYLOADS = 5

export type SyncJob = {
  id: string
  receipt: SyncReceipt
  /** Kept only while a retry may need it. */
  payload?: DraftPayload
}

export type Journal = { authorizations: Omit<AuthorizationRecord, 'qrImage'>[]; jobs: SyncJob[] }

/** The account of a step. `check` fails once the account has changed. */
export type JournalScope = { ownerId: string; check(): void }

function parse(text: string): Journal {
  const value: unknown = JSON.parse(text)
  if (!isRecord(value) || !Array.isArray(value.authorizations) || !Array.isArray(value.jobs))
    throw new Error('Not a journal')
  return value as Journal
}

/** The log of authorisations and syncs, one file per user. All steps are serialised. */
export function createJournal(root: string) {
  const inOrder = serialQueue()
  /** Written twice: without a good copy the same article would be sent to the platform again. */
  const fileOf = ({ ownerId }: JournalScope) =>
    storedFile(join(ownerFolder(root, ownerId), 'platform-v1.json'), {
      name: '公众号同步记录',
      parse,
      copy: 'same',
      closed: '公众号同步记录无法读取',
    })

  async function load(scope: JournalScope): Promise<Journal> {
    scope.check()
    return (await fileOf(scope).read()) ?? { authorizations: [], jobs: [] }
  }

  return {
    read: (scope: JournalScope) =>
      inOrder(async () => {
        const journal = await load(scope)
        scope.check()
        return journal
      }),

    /** Changes the journal in one step; the change is on the disk when this resolves. */
    change: <T>(scope: JournalScope, step: (journal: Journal) => T): Promise<T> =>
      inOrder(async () => {
        const journal = await load(scope)
        const result = step(journal)
        scope.check()
        try {
          await privateFolder(ownerFolder(root, scope.ownerId))
          await fileOf(scope).write(JSON.stringify(journal))
        } catch (cause) {
          throw new Failure('同步记录未能保存到本机，请检查磁盘空间后重试', { cause })
        }
        scope.check()
        return result
      }),

    whenIdle: inOrder.idle,
  }
}

export const isFinished = ({ state }: SyncReceipt) => finishedSyncs.includes(state)

export function noteAuthorization(journal: Journal, { id, status, expiresAt }: AuthorizationRecord): void {
  journal.authorizations = [...journal.authorizations, { id, status, expiresAt }].slice(-MOST_AUTHORIZATIONS)
}

/** Stores a job's newest receipt. A refused job keeps its payload for a retry. */
export function remember(journal: Journal, receipt: SyncReceipt, payload?: DraftPayload): SyncReceipt {
  const known = journal.jobs.find(({ id }) => id === receipt.id)
  const job: SyncJob = known ?? { id: receipt.id, receipt }
  if (!known) journal.jobs.push(job)
  job.receipt = receipt
  if (payload) job.payload = payload
  const mayBeSentAgain =
    receipt.state === 'connecting' || receipt.state === 'not_submitted' || (receipt.state === 'failed' && payload)
  if (!mayBeSentAgain) delete job.payload

  const finished = journal.jobs.filter(({ receipt }) => isFinished(receipt)).slice(-MOST_FINISHED)
  const refused = finished.filter(({ payload }) => payload)
  for (const old of refused.slice(0, -MOST_REFUSED_PAYLOADS)) delete old.payload
  journal.jobs = [...finished, ...journal.jobs.filter(({ receipt }) => !isFinished(receipt))]
  return receipt
}
