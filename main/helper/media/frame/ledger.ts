import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { isId } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { privateFolder } from '#platform/node/index.ts'
import { parseRecord, storedFile } from '#platform/node/stored-file.ts'
import type { MediaContext } from './call.ts'
import type { ToolFailure } from './failure.ts'

const MOST_BYTES = 200_000
/** The code of a save that was refused for its size. */
export const TOO_LARGE = 'ENTRY_TOO_LARGE'

/** For an entry, for a project that it creates, and at the end of every key. */
export const newId = () => randomBytes(16).toString('hex')

/** What one conversation of one account has planned, with the keys of everything that it orders. */
export type LedgerEntry = { id: string; owner: string; session_id: string }

export type LedgerOptions<Entry> = {
  /** What an entry is to the user. */
  name: string
  /** Its name in the account's home. */
  folder: string
  /** Whether a file's lists are what they should be. */
  isWhole(entry: Entry): boolean
  missing(): ToolFailure
  /** For another account's or conversation's. */
  foreign(): ToolFailure
}

/** Plans and flows, two files each. They are never removed: their keys are all that finds what was ordered. */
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
     * Looks at neither account nor caller: what a submission brought must reach the disk whatever has happened since.
     * Fails, and leaves the file as it was, for more than `load` would read: every saved key stays within reach.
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
