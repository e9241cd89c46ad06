import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { isId } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { privateFolder } from '#platform/node/index.ts'
import { parseRecord, storedFile } from '#platform/node/stored-file.ts'
import type { MediaContext } from './call.ts'
import type { ToolFailure } from './failure.ts'

const MOST_BYTES = 200_000
/** The error code of an entry that exceeds the size limit. */
export const TOO_LARGE = 'ENTRY_TOO_LARGE'

/** A new id for an entry or a project, and the random part of idempotency keys. */
export const newId = () => randomBytes(16).toString('hex')

/** A plan or flow of one conversation, with the idempotency keys of all its orders. */
export type LedgerEntry = { id: string; owner: string; session_id: string }

export type LedgerOptions<Entry> = {
  /** What the user calls an entry. */
  name: string
  /** The folder's name in the account's home. */
  folder: string
  /** Validates the lists of a stored entry. */
  isWhole(entry: Entry): boolean
  missing(): ToolFailure
  /** The failure for an entry of another account or conversation. */
  foreign(): ToolFailure
}

/**
 * Stores plans and flows, each in two copies. Entries are never deleted, because only their idempotency keys find what
 * was ordered.
 */
export function createLedger<Entry extends LedgerEntry>({
  name,
  folder,
  isWhole,
  missing,
  foreign,
}: LedgerOptions<Entry>) {
  const fileOf = ({ home }: MediaContext, id: string) =>
    storedFile(join(home, folder, `${id}.json`), { name, parse: parseRecord, most: MOST_BYTES, copy: 'same' })

  return {
    /**
     * Doesn't check the account or a cancel: the outcome of a submission must be stored in any case. Fails, and leaves
     * the file as it was, above the size limit of `load`, so that every stored key stays readable.
     */
    async save(context: MediaContext, entry: Entry): Promise<void> {
      const text = JSON.stringify(entry)
      if (Buffer.byteLength(text) > MOST_BYTES) throw new Failure('记录过大，无法保存', { code: TOO_LARGE })
      await privateFolder(join(context.home, folder))
      await fileOf(context, entry.id).write(text)
    },

    async load(context: MediaContext, id: unknown): Promise<Entry> {
      if (!isId(id)) throw missing()
      const entry = await fileOf(context, id)
        .read()
        .catch(() => null)
      if (!entry) throw missing()
      const isOurs = entry.id === id && entry.owner === context.owner && entry.session_id === context.sessionId
      if (!isOurs || !isWhole(entry as Entry)) throw foreign()
      return entry as Entry
    },
  }
}
