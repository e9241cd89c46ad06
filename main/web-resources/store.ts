import { lstat, readdir, rm, statfs } from 'node:fs/promises'
import { join } from 'node:path'
import { serialQueue } from '#common/queues.ts'
import { writeAtomic } from '#platform/node/index.ts'
import { requireThat } from '../releases.ts'
import { type ContractConfig, isRevision, type WebRelease } from './contract.ts'
import type { ResourceSource, ResourceStatus, ResourceStore } from './records.ts'
import { createStoreFolder, quarantine, type ResourceState, retire, trusted } from './store/folder.ts'
import { createPreparation, type Preparation } from './store/prepare.ts'
import { nullIfDamaged } from './tree.ts'

/** The worker's start data. */
export type StoreOptions = {
  /** The store's folder, "web-resources" in the user-data folder. */
  root: string
  builtinRoot: string
  /** The exact bytes that describe the built-in interface. */
  builtinEnvelope: Uint8Array
  config: ContractConfig
  /** Ed25519, as `isSignedBy` takes it. With a key, the feed's manifests must be signed. */
  publicKey?: string
}

export type StoreDependencies = {
  fetcher?: typeof fetch
  now?: () => number
  writeAtomic?: typeof writeAtomic
  /** The free space for the user on the folder's file system. */
  freeBytes?: (folder: string) => Promise<bigint>
}

/** The size limit of unused downloaded files, which are kept for later releases. */
const MOST_ORPHANS = 128 * 1024 * 1024

async function spaceLeft(folder: string): Promise<bigint> {
  const { bavail, bsize } = await statfs(folder, { bigint: true })
  return bavail * bsize
}

/**
 * Stores the releases of the interface and selects the one for a window. A new release is tested first and becomes
 * active once it is confirmed. A failed one is banned for good, and the built-in interface always remains.
 */
export function createResourceStore(
  options: StoreOptions & StoreDependencies,
): ResourceStore & Pick<Preparation, 'prepare'> {
  const { fetcher = fetch, now = Date.now, freeBytes = spaceLeft, writeAtomic: write = writeAtomic } = options
  const folder = createStoreFolder({ ...options, now, write })
  const inOrder = serialQueue()
  /** Reference counts of the revisions that windows use. */
  const pins = new Map<string, number>()
  const preparing = new Set<WebRelease>()
  const preparation = createPreparation({ ...options, folder, inOrder, preparing, fetcher, now, freeBytes })

  function pinned(source: ResourceSource, trial: boolean): ResourceSource {
    pins.set(source.revision, (pins.get(source.revision) ?? 0) + 1)
    return { ...source, trial }
  }

  const statusOf = ({ active, pending, highest, quarantined }: ResourceState): ResourceStatus => ({
    active: active?.revision ?? folder.builtinRelease().revision,
    pending: pending?.revision ?? null,
    highest,
    quarantined,
  })

  /** Runs a change of the state and saves it, unless `work` answers false. */
  const change = (work: (state: ResourceState) => unknown) =>
    inOrder(async () => {
      const state = await folder.load()
      if ((await work(state)) !== false) await folder.save(state)
      return statusOf(state)
    })

  /** The pending release, verified and marked as attempted; null when there is none, or when it is banned here. */
  async function nextTrial(state: ResourceState): Promise<ResourceSource | null> {
    const { pending } = state
    if (!pending) return null
    const source = pending.attempted ? null : await folder.resource(pending, { fresh: true }).catch(nullIfDamaged)
    if (source) {
      pending.attempted = true
    } else {
      quarantine(state, pending.revision)
      state.pending = null
    }
    return source
  }

  /** The active release, or the latest undamaged one before it. */
  async function standing(state: ResourceState, fast: boolean): Promise<ResourceSource> {
    const active = await folder.resource(state.active, { fast }).catch(nullIfDamaged)
    if (active) return active
    if (state.active) quarantine(state, state.active.revision)
    state.active = null
    for (const ref of trusted(state)) {
      const source = await folder.resource(ref, { fast }).catch(nullIfDamaged)
      if (!source) continue
      state.active = ref
      return source
    }
    return folder.resource(null, { fast })
  }

  async function pruneRevisions(kept: ReadonlySet<string>): Promise<void> {
    for (const name of await readdir(folder.revisions)) {
      if (isRevision(name) && !kept.has(name)) await rm(join(folder.revisions, name), { recursive: true, force: true })
    }
  }

  async function pruneObjects(kept: ReadonlySet<string>): Promise<void> {
    const orphans: { path: string; size: number; mtimeMs: number }[] = []
    for (const name of await readdir(folder.objects)) {
      const digest = /^([0-9a-f]{64})\.blob$/.exec(name)?.[1]
      if (!digest || kept.has(digest)) continue
      const path = join(folder.objects, name)
      const status = await lstat(path)
      if (status.isFile()) orphans.push({ path, size: status.size, mtimeMs: status.mtimeMs })
      else await rm(path, { recursive: true, force: true })
    }
    let total = 0
    for (const { path, size } of orphans.sort((a, b) => b.mtimeMs - a.mtimeMs)) {
      total += size
      if (total > MOST_ORPHANS) await rm(path, { force: true })
    }
  }

  return {
    async begin({ stableOnly = false, builtinOnly = false } = {}) {
      try {
        return await inOrder(async () => {
          const state = await folder.load()
          const loaded = JSON.stringify(state)
          let source = builtinOnly ? await folder.resource(null, { fast: true }) : null
          if (!stableOnly && !builtinOnly) source = await nextTrial(state)
          source ??= await standing(state, stableOnly)
          // A rebuilt state stays unsaved: once a lock or a failed update is over, the stored one can be read again.
          if (JSON.stringify(state) !== loaded) await folder.save(state)
          return pinned(source, source.id === state.pending?.id)
        })
      } catch (error) {
        // A start must also work with a read-only folder.
        if (!stableOnly) throw error
        return pinned(await folder.resource(null, { fast: true }), false)
      }
    },

    status: () => change(() => false),

    confirm: id =>
      change(async state => {
        const { pending } = state
        requireThat(pending?.id === id && pending.attempted, 'NO_PENDING_TRIAL')
        await folder.resource(pending, { fresh: true })
        retire(state, id)
        state.active = { id, revision: pending.revision }
        state.pending = null
      }),

    defer: id =>
      change(({ pending }) => {
        if (pending?.id !== id || !pending.attempted) return false
        pending.attempted = false
      }),

    reject: id =>
      change(state => {
        const { pending, active } = state
        if (pending?.id === id) {
          quarantine(state, pending.revision)
          state.pending = null
        } else if (active?.id === id) {
          quarantine(state, active.revision)
          state.active = trusted(state)[0] ?? null
        } else return false
      }),

    async restoreBuiltin() {
      await change(state => {
        if (state.pending) quarantine(state, state.pending.revision)
        retire(state)
        state.active = null
        state.pending = null
      })
    },

    /** Removes nothing while the stored state can't be read, which may name releases that run again later. */
    prune: () =>
      inOrder(async () => {
        const { active, pending, previous } = await folder.load()
        if (folder.isUnread()) return
        const revisions = new Set([
          ...[active, pending, ...previous].flatMap(ref => ref?.revision ?? []),
          ...pins.keys(),
          ...[...preparing].map(({ revision }) => revision),
        ])
        await pruneRevisions(revisions)
        const releases = (await folder.manifests()).filter(({ revision }) => revisions.has(revision))
        await pruneObjects(
          new Set([...preparing, ...releases].flatMap(({ files }) => files.map(({ sha256 }) => sha256))),
        )
      }),

    release(revision) {
      const left = (pins.get(revision) ?? 0) - 1
      if (left > 0) pins.set(revision, left)
      else pins.delete(revision)
    },

    ...preparation,
  }
}
