/*
 * Checks two picked videos, hashes them and keeps them under a random ticket, which an upload
 * later trades for their byte sources. `prepare` makes a ticket, `take` looks it up without using
 * it up, and `release` ends it. Tickets exist only in memory and are bound to the user and
 * generation they were made for. The files aren't copied: each read opens them again and compares
 * them with what was examined at the start.
 */
import { createHash, randomUUID } from 'node:crypto'
import type { Stats } from 'node:fs'
import { lstat, open } from 'node:fs/promises'
import { isAbsolute } from 'node:path'
import { accountScope, isSessionScope, type SessionScope, type SnapshotSource } from '#common/account.ts'
import type { AvatarPairTicket } from '#common/bridge/records.ts'
import { hasControlCharacters } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { type ByteSource, PIECE_BYTES } from './multipart.ts'

export const MAX_PAIR_FILE = 1024 * 1024 * 1024
const MAX_TICKETS = 8
const TICKET_MS = 900_000

export type PairFiles = readonly [front: ByteSource, side: ByteSource]

const selectionGone = () => new Failure('素材选择已失效，请重新选择上传')

/** A file that is streamed from disk at each attempt, and fails if it has changed since it was examined. */
function fileSource(path: string, examined: Stats): ByteSource {
  return {
    size: examined.size,
    async *pieces() {
      const file = await open(path)
      const check = async () => {
        // Asks the open handle, not the path, so the check concerns the very file that is being
        // read.
        const { ino, size, mtimeMs } = await file.stat()
        if (ino !== examined.ino || size !== examined.size || mtimeMs !== examined.mtimeMs) throw selectionGone()
      }
      try {
        await check()
        // `end` is inclusive: a file of 5 bytes is read from 0 to 4. Without `autoClose: false`
        // the handle would be closed before the second check.
        yield* file.createReadStream({ highWaterMark: PIECE_BYTES, end: examined.size - 1, autoClose: false })
        // Finds a change made during the reading. The pieces are already handed out by then, so
        // the reader must take the stream as valid only once it ends without an error.
        await check()
      } finally {
        // Also runs when the reader stops early and returns the generator.
        await file.close()
      }
    },
  }
}

async function pickedVideo(path: unknown): Promise<ByteSource> {
  const fits =
    typeof path === 'string' &&
    isAbsolute(path) &&
    !hasControlCharacters(path) &&
    /\.(?:mp4|avi|mov|mkv|webm)$/i.test(path)
  if (!fits) throw new Failure('请选择支持的视频文件')
  // `lstat` doesn't follow a symbolic link, so a link is refused as not being a regular file.
  const status = await lstat(path)
  if (!status.isFile() || status.size === 0 || status.size >= MAX_PAIR_FILE)
    throw new Failure('每份视频须非空且小于1GB')
  return fileSource(path, status)
}

async function hashOf(source: ByteSource, check: () => void): Promise<string> {
  const hash = createHash('sha256')
  for await (const piece of source.pieces()) {
    // Checked at each piece, so that a change of account ends the hashing of a large video early.
    check()
    hash.update(piece)
  }
  return hash.digest('hex')
}

/**
 * Holds the two camera files that a user has picked under short-lived tickets, so that their bytes never pass through
 * the page.
 */
export function createPairFiles({ snapshot, clock }: { snapshot: SnapshotSource; clock: () => number }) {
  const tickets = new Map<string, { files: PairFiles; owner: SessionScope; expiresAt: number }>()
  let preparing = 0

  function accountOf(expectedSession: unknown) {
    // No timer removes old tickets; they are cleared here, before `prepare` counts them or `take`
    // looks one up.
    for (const [ticket, { expiresAt }] of tickets) if (expiresAt <= clock()) tickets.delete(ticket)
    const changed = '账号已切换，请重新选择上传素材'
    if (!isSessionScope(expectedSession)) throw new Failure(changed)
    return accountScope(snapshot, changed, expectedSession)
  }

  return {
    async prepare({ paths, expectedSession }: { paths: unknown; expectedSession: unknown }): Promise<AvatarPairTicket> {
      const { ownerId, generation, check } = accountOf(expectedSession)
      if (tickets.size + preparing >= MAX_TICKETS || !Array.isArray(paths) || paths.length !== 2)
        throw new Failure('双镜头素材选择无效，请重新选择')
      // Counted before the first `await`, so that calls running at the same time can't all pass
      // the limit above.
      preparing++
      try {
        const files = [await pickedVideo(paths[0]), await pickedVideo(paths[1])] as const
        const hashes: AvatarPairTicket['hashes'] = [await hashOf(files[0], check), await hashOf(files[1], check)]
        // The account may have changed since the last piece was checked. From here to the stored
        // ticket nothing is awaited.
        check()
        const ticket = randomUUID()
        // The 15 minutes start after the hashing, however long that took.
        tickets.set(ticket, { files, owner: { ownerId, generation }, expiresAt: clock() + TICKET_MS })
        return { ticket, hashes }
      } finally {
        preparing--
      }
    },

    take(ticket: string, expectedSession: unknown): { files: PairFiles; owner: SessionScope } {
      const { ownerId, generation } = accountOf(expectedSession)
      const held = tickets.get(ticket)
      // An unknown ticket has no owner and so fails the same comparison as one of another session.
      if (held?.owner.ownerId !== ownerId || held.owner.generation !== generation) throw selectionGone()
      return held
    },

    release(ticket: string): void {
      tickets.delete(ticket)
    },
  }
}
