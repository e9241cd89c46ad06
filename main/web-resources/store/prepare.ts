import { lstat, mkdir, mkdtemp, open, realpath, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { codeOf, messageOf } from '#common/failure.ts'
import { limiter, type SerialQueue } from '#common/queues.ts'
import { ifExists, retryWhileLocked, syncFolder, syncName } from '#platform/node/index.ts'
import { boundedFetch, isSignedBy, requireThat } from '../../releases.ts'
import {
  artifactURL,
  type ContractConfig,
  LIMITS,
  OBJECT_RELEASE,
  type ParsedEnvelope,
  parseEnvelope,
  type ReleaseFile,
  type WebRelease,
} from '../contract.ts'
import type { PreparedRelease } from '../records.ts'
import { type Entry, fits, readListed, verifyTree } from '../tree.ts'
import { unpack } from '../zip.ts'
import type { StoreFolder } from './folder.ts'

/** The free space that a download must leave. */
const MARGIN = 64 * 1024 * 1024
const MOST_SIGNATURE = 256
const DOWNLOAD = { timeoutMs: 60 * 60 * 1000 }
const FLUSHES = 8

type Transfer = PreparedRelease['transfer']

export type Preparation = {
  check(feedURL: string): Promise<PreparedRelease>
  prepare(envelope: Uint8Array, archive?: Uint8Array): Promise<PreparedRelease>
}

/**
 * Downloads the feed's release and makes it the pending one. Downloads run outside the store's queue; only the
 * admission and the final commit are serialised with its other changes.
 */
export function createPreparation(options: {
  folder: StoreFolder
  inOrder: SerialQueue
  /** Releases in preparation, which pruning must not touch. */
  preparing: Set<WebRelease>
  config: ContractConfig
  publicKey?: string
  fetcher: typeof fetch
  now: () => number
  freeBytes: (folder: string) => Promise<bigint>
}): Preparation {
  const { folder, inOrder, preparing, config, publicKey, fetcher, now, freeBytes } = options
  const parse = (envelope: Uint8Array) => parseEnvelope(envelope, config, { now: now() })

  async function requireSignature(url: string, envelope: Uint8Array, key: string): Promise<void> {
    const signature = await boundedFetch(`${url}.sig`, MOST_SIGNATURE, fetcher).catch(error => {
      // An answer that is no signature counts as an invalid one.
      if (['UPDATE_HTTP_ERROR', 'RESPONSE_TOO_LARGE'].includes(messageOf(error))) return Buffer.alloc(0)
      throw error
    })
    requireThat(isSignedBy(key, envelope, signature.toString('latin1').replace(/\n$/, '')), 'INVALID_SIGNATURE')
  }

  /** Checks replay protection, bans and free space, and returns the state. */
  async function eligible(envelope: Uint8Array, reserved: number) {
    const state = await folder.load()
    const { sequence, revision } = parse(envelope).payload
    requireThat(sequence > state.highest, 'REPLAYED_RELEASE')
    requireThat(!state.quarantined.includes(revision), 'QUARANTINED_RELEASE')
    requireThat((await freeBytes(folder.epoch)) >= BigInt(reserved + MARGIN), 'INSUFFICIENT_DISK_SPACE')
    return state
  }

  async function stageArchive(stage: string, { archive, files }: WebRelease, given?: Uint8Array): Promise<Transfer> {
    const bytes = given ?? (await boundedFetch(artifactURL(archive.url, config), archive.bytes, fetcher, DOWNLOAD))
    requireThat(fits(bytes, archive), 'ARCHIVE_CHECKSUM')
    for (const entry of unpack(bytes, files)) await place(stage, entry)
    const downloadedBytes = given ? 0 : archive.bytes
    return { mode: 'archive', downloadedBytes, downloadedFiles: 0, reusedFiles: 0, reusedBytes: 0 }
  }

  async function stageObjects(stage: string, { files }: WebRelease): Promise<Transfer> {
    const transfer: Transfer = {
      mode: 'objects',
      downloadedBytes: 0,
      downloadedFiles: 0,
      reusedFiles: 0,
      reusedBytes: 0,
    }
    const known = await knownFiles(folder)
    for (const row of files) {
      const object = `${row.sha256}.blob`
      let bytes = await firstSound([{ root: folder.objects, path: object }, ...(known.get(row.sha256) ?? [])], row)
      if (bytes) {
        transfer.reusedFiles++
        transfer.reusedBytes += row.bytes
      } else {
        const url = artifactURL(new URL(`objects/${object}`, config.artifactBase).href, config)
        bytes = await boundedFetch(url, row.bytes, fetcher, DOWNLOAD)
        requireThat(fits(bytes, row), 'OBJECT_CHECKSUM')
        // Stored at once, so that a later retry doesn't download it again.
        await folder.saveObject(row.sha256, bytes)
        transfer.downloadedFiles++
        transfer.downloadedBytes += row.bytes
      }
      await place(stage, { path: row.path, bytes })
      known.set(row.sha256, [{ root: stage, path: row.path }])
    }
    return transfer
  }

  /** Makes the staged release the pending one, in place of an earlier one. */
  async function commit(parsed: ParsedEnvelope, stage: string, existed: boolean): Promise<void> {
    const { payload, id, bytes } = parsed
    const state = await eligible(bytes, 0)
    if (!existed) await moveTo(join(folder.revisions, payload.revision), stage, payload.files)
    await folder.saveMetadata(parsed)
    state.highest = payload.sequence
    state.pending = { id, revision: payload.revision, attempted: false }
    await folder.save(state)
  }

  async function prepare(envelope: Uint8Array, archive?: Uint8Array): Promise<PreparedRelease> {
    const parsed = parse(envelope)
    const { payload, id } = parsed
    const isObjects = payload.schema === OBJECT_RELEASE
    const unpacked = payload.files.reduce((total, { bytes }) => total + bytes, 0)
    await inOrder(() => eligible(envelope, (isObjects ? unpacked : payload.archive.bytes) + unpacked))

    preparing.add(payload)
    let stage: string | undefined
    try {
      stage = await mkdtemp(join(folder.epoch, 'stage-'))
      requireThat(!isObjects || !archive, 'OBJECT_RELEASE_NOT_ARCHIVE')
      const transfer = await (isObjects ? stageObjects(stage, payload) : stageArchive(stage, payload, archive))
      await verifyTree(stage, payload.files)
      const existed = await isPlaced(join(folder.revisions, payload.revision), payload.files)
      if (!existed) await flush(stage, payload.files)
      const staged = stage
      await inOrder(() => commit(parsed, staged, existed))
      return { status: 'ready', revision: payload.revision, id, transfer }
    } finally {
      if (stage) await rm(stage, { recursive: true, force: true })
      preparing.delete(payload)
    }
  }

  return {
    prepare,
    async check(feedURL) {
      const url = artifactURL(feedURL, config)
      const envelope = await boundedFetch(url, LIMITS.envelope, fetcher)
      if (publicKey !== undefined) await requireSignature(url, envelope, publicKey)
      return prepare(envelope)
    },
  }
}

type Source = { root: string; path: string }

/** Finds local files by the hash of their content. */
async function knownFiles(folder: StoreFolder): Promise<Map<string, Source[]>> {
  const known = new Map<string, Source[]>()
  const add = ({ files }: WebRelease, root: string) => {
    for (const { sha256, path } of files) {
      const sources = known.get(sha256)
      if (sources) sources.push({ root, path })
      else known.set(sha256, [{ root, path }])
    }
  }
  add(folder.builtinRelease(), folder.builtinRoot)
  for (const release of await folder.manifests()) add(release, join(folder.revisions, release.revision))
  return known
}

/** The bytes from the first source with the right hash; null where there is none. */
async function firstSound(sources: readonly Source[], row: ReleaseFile): Promise<Buffer | null> {
  for (const { root, path } of sources) {
    try {
      const file = join(root, path)
      const isItself = (await lstat(file)).isFile() && (await realpath(file)) === join(await realpath(root), path)
      const bytes = isItself ? await readListed(file, row) : null
      if (bytes) return bytes
    } catch {
      // Missing or unreadable: try the next source.
    }
  }
  return null
}

async function place(stage: string, { path, bytes }: Entry): Promise<void> {
  const file = join(stage, path)
  await mkdir(dirname(file), { recursive: true, mode: 0o700 })
  await writeFile(file, bytes, { flag: 'wx', mode: 0o600 })
}

const foldersOf = (path: string): string[] => (path === '.' ? [] : [dirname(path), ...foldersOf(dirname(path))])

/**
 * Flushes all files. Otherwise a power cut could leave empty files in a release that the state already refers to, which
 * would be banned as damaged. Hundreds of parallel flushes take hardly longer than a few.
 */
async function flush(stage: string, files: readonly ReleaseFile[]): Promise<void> {
  const inTurn = limiter(FLUSHES)
  async function sync(path: string) {
    const file = await open(join(stage, path), 'r+')
    await file.sync().finally(() => file.close())
  }
  const folders = new Set(files.flatMap(({ path }) => foldersOf(path)))
  await Promise.all([
    ...files.map(({ path }) => inTurn(() => sync(path))),
    ...[...folders].map(folder => inTurn(() => syncFolder(join(stage, folder)))),
  ])
}

/** Whether the revision's folder exists; fails when it holds other files, since revisions are immutable. */
async function isPlaced(target: string, files: readonly ReleaseFile[]): Promise<boolean> {
  if (!(await ifExists(lstat(target)))) return false
  await verifyTree(target, files).catch(() => {
    throw new Error('IMMUTABLE_REVISION_CONFLICT')
  })
  return true
}

async function moveTo(target: string, stage: string, files: readonly ReleaseFile[]): Promise<void> {
  try {
    await retryWhileLocked(() => rename(stage, target))
    await syncName(target)
  } catch (error) {
    const code = codeOf(error)
    // Race: the same release was placed meanwhile.
    if (code === 'EEXIST' || code === 'ENOTEMPTY') return verifyTree(target, files)
    throw code ? new Error(code) : error
  }
}
