import { lstat, readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isHash, isRecord, isWhole } from '#common/checks.ts'
import { codeOf } from '#common/failure.ts'
import { privateFolder, retryWhileLocked, type writeAtomic } from '#platform/node/index.ts'
import { requireThat } from '../../releases.ts'
import {
  type ContractConfig,
  isRevision,
  LIMITS,
  type ParsedEnvelope,
  parseEnvelope,
  sha,
  type WebRelease,
} from '../contract.ts'
import type { ResourceSource } from '../records.ts'
import { isRealFolder, verifyBoot, verifyTree } from '../tree.ts'

export type ReleaseRef = { id: string; revision: string }

export type ResourceState = {
  schema: 1
  epoch: number
  /** Replay protection: releases up to this sequence are refused. */
  highest: number
  /** The release that windows start with; null for the built-in interface. */
  active: ReleaseRef | null
  /** The releases to fall back to, the most recent first. */
  previous: ReleaseRef[]
  /**
   * `attempted` is set while the trial runs. Found at a later start, it means that the trial has crashed the program.
   */
  pending: (ReleaseRef & { attempted: boolean }) | null
  quarantined: string[]
}

const MOST_PREVIOUS = 2
const MOST_QUARANTINED = 1000

const emptyState = (epoch: number, highest: number): ResourceState => ({
  schema: 1,
  epoch,
  highest,
  active: null,
  previous: [],
  pending: null,
  quarantined: [],
})

const isRef = (value: unknown): value is ReleaseRef => isRecord(value) && isHash(value.id) && isRevision(value.revision)
const isPending = (value: unknown): value is ReleaseRef & { attempted: boolean } =>
  isRecord(value) && typeof value.attempted === 'boolean' && isRef(value)
const refOf = ({ id, revision }: ReleaseRef): ReleaseRef => ({ id, revision })

/** The stored state; fails unless it belongs to this epoch and to no program newer than this one. */
function parseState(text: string, epoch: number, floor: number): ResourceState {
  const value: unknown = JSON.parse(text)
  requireThat(isRecord(value), 'INVALID_STATE')
  const { highest, active, previous, pending, quarantined } = value
  requireThat(value.schema === 1 && value.epoch === epoch && isWhole(highest, floor), 'INVALID_STATE')
  requireThat(active === null || isRef(active), 'INVALID_STATE')
  requireThat(Array.isArray(previous) && previous.length <= MOST_PREVIOUS && previous.every(isRef), 'INVALID_STATE')
  requireThat(pending === null || isPending(pending), 'INVALID_STATE')
  requireThat(
    Array.isArray(quarantined) && quarantined.length <= MOST_QUARANTINED && quarantined.every(isRevision),
    'INVALID_STATE',
  )
  return {
    ...emptyState(epoch, highest),
    active: active && refOf(active),
    previous: previous.map(refOf),
    pending: pending && { ...refOf(pending), attempted: pending.attempted },
    quarantined,
  }
}

export function quarantine(state: ResourceState, revision: string): void {
  if (!state.quarantined.includes(revision)) state.quarantined.push(revision)
}

/** The previous releases that aren't banned. */
export const trusted = ({ previous, quarantined }: ResourceState) =>
  previous.filter(({ revision }) => !quarantined.includes(revision))

/** Moves the active release to the front of the previous ones, without duplicates. */
export function retire(state: ResourceState, successor?: string): void {
  const refs = [...(state.active ? [state.active] : []), ...state.previous]
  state.previous = refs
    .filter(({ id }, at) => id !== successor && refs.findIndex(ref => ref.id === id) === at)
    .slice(0, MOST_PREVIOUS)
}

const MOST_STATE = 65536
const STAGING = /^stage-[0-9A-Za-z]{6}$/
const OBJECT_LEFTOVER = /^[0-9a-f]{64}\.blob\.[0-9a-f-]{36}\.tmp$/

export type StoreFolder = ReturnType<typeof createStoreFolder>

/**
 * The store's files, one folder per epoch: the state, the manifests of all releases ever prepared, the files of those
 * that may still run, and downloaded files. A program of another epoch uses another folder.
 */
export function createStoreFolder(options: {
  root: string
  builtinRoot: string
  builtinEnvelope: Uint8Array
  config: ContractConfig
  now: () => number
  write: typeof writeAtomic
}) {
  const { root, builtinRoot, builtinEnvelope, config, now, write } = options
  const epoch = join(root, `epoch-${config.epoch}`)
  const stateFile = join(epoch, 'state.json')
  const metadataFolder = join(epoch, 'metadata')
  const revisions = join(epoch, 'revisions')
  const objects = join(epoch, 'objects')
  let builtin: WebRelease | undefined
  let ready = false
  /** The stored state couldn't be read: it is kept as damaged when the next one is written. */
  let unread = false

  function builtinRelease(): WebRelease {
    builtin ??= parseEnvelope(builtinEnvelope, config, { fresh: false }).payload
    return builtin
  }

  /** Creates the folders and removes unfinished files of a killed program. */
  async function init(): Promise<void> {
    if (ready) return
    for (const folder of [root, epoch, metadataFolder, revisions, objects]) {
      await privateFolder(folder)
      requireThat(await isRealFolder(folder), 'UNSAFE_DIRECTORY')
    }
    const leftovers = [
      ...(await readdir(epoch)).filter(name => STAGING.test(name)).map(name => join(epoch, name)),
      ...(await readdir(objects)).filter(name => OBJECT_LEFTOVER.test(name)).map(name => join(objects, name)),
    ]
    for (const path of leftovers) await rm(path, { recursive: true, force: true })
    builtinRelease()
    ready = true
  }

  async function readState(): Promise<ResourceState> {
    const status = await lstat(stateFile)
    requireThat(status.isFile(), 'UNSAFE_STATE')
    requireThat(status.size < MOST_STATE, 'STATE_TOO_LARGE')
    return parseState(await readFile(stateFile, 'utf8'), config.epoch, builtinRelease().sequence)
  }

  /** Reads a stored manifest and verifies that its hash is its id. */
  async function metadata(id: string, fresh = false): Promise<ParsedEnvelope> {
    requireThat(isHash(id), 'INVALID_METADATA_ID')
    const file = join(metadataFolder, `${id}.json`)
    const status = await lstat(file)
    requireThat(status.isFile() && status.size <= LIMITS.envelope, 'INVALID_METADATA')
    const bytes = await readFile(file)
    requireThat(sha(bytes) === id, 'METADATA_CHANGED')
    return parseEnvelope(bytes, config, { now: now(), fresh })
  }

  /** All stored manifests that are still readable. */
  async function manifests(): Promise<WebRelease[]> {
    const ids = (await readdir(metadataFolder)).flatMap(name => /^([0-9a-f]{64})\.json$/.exec(name)?.[1] ?? [])
    const found: WebRelease[] = []
    for (const id of ids) {
      const parsed = await metadata(id).catch(() => null)
      if (parsed) found.push(parsed.payload)
    }
    return found
  }

  return {
    epoch,
    revisions,
    objects,
    builtinRoot,
    builtinRelease,
    metadata,
    manifests,

    /**
     * The stored state. Without a readable one the built-in interface runs, and the replay protection is rebuilt from
     * the manifests.
     */
    async load(): Promise<ResourceState> {
      await init()
      try {
        const state = await retryWhileLocked(readState)
        unread = false
        return state
      } catch (error) {
        unread = codeOf(error) !== 'ENOENT'
        const sequences = (await manifests()).map(({ sequence }) => sequence)
        return emptyState(config.epoch, Math.max(builtinRelease().sequence, ...sequences))
      }
    },

    /** Whether the last `load` has found a state that it couldn't read. */
    isUnread: () => unread,

    async save(state: ResourceState): Promise<void> {
      await write(stateFile, `${JSON.stringify(state)}\n`, { damaged: unread })
      unread = false
    },

    saveMetadata: ({ id, bytes }: ParsedEnvelope) => write(join(metadataFolder, `${id}.json`), bytes),

    saveObject: (digest: string, bytes: Uint8Array) => write(join(objects, `${digest}.blob`), bytes),

    /** A release (null: the built-in one) with verified files: quickly with `fast`, else completely. */
    async resource(ref: ReleaseRef | null, { fast = false, fresh = false } = {}): Promise<ResourceSource> {
      const payload = ref ? (await metadata(ref.id, fresh)).payload : builtinRelease()
      requireThat(!ref || payload.revision === ref.revision, 'REFERENCE_MISMATCH')
      const source = {
        id: ref?.id ?? 'builtin',
        revision: payload.revision,
        root: ref ? join(revisions, ref.revision) : builtinRoot,
        payload,
      }
      await (fast ? verifyBoot : verifyTree)(source.root, payload.files)
      return source
    },
  }
}
