import type { SessionScope } from '#common/account.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import { isLocalMediaId, type MediaLink } from '#common/creation/media.ts'
import { statusOf } from '#common/failure.ts'
import { singleFlight } from '#common/queues.ts'
import { newHexId, sha256Hex } from '#ui/kit/cloud/hex.ts'
import { bytesOf } from '#ui/kit/file-bytes.ts'
import { collectLocalMediaIds, localMediaLimit, replaceMediaIds } from '../../model/media/local-media.ts'
import { type ReadSession, signedIn } from '../account.ts'

/** What is read from the file itself. */
export type MediaDescription = Pick<LibraryAsset, 'duration' | 'width' | 'height' | 'format' | 'extension' | 'poster'>

/** An asset with the URL that it is shown from. */
type ShownAsset = LibraryAsset & { url: string }

/** A picked file with everything that is known about it. */
export type DeferredMediaRecord = {
  /** The account that picked it. */
  owner: SessionScope['ownerId']
  asset: LibraryAsset
  file: Blob
  /** The idempotency key of its upload. */
  uploadKey: string
  /** The cloud's asset, once it was uploaded. */
  uploaded?: { id: string }
  /** The ids of earlier uploads, which the cloud has deleted. Finished work still names them. */
  deletedIds?: readonly string[]
}

export type DeferredMediaStore = {
  get(id: string): Promise<DeferredMediaRecord | undefined>
  put(record: DeferredMediaRecord): Promise<void>
  remove(id: string): Promise<void>
  list(): Promise<DeferredMediaRecord[]>
}

type Needs = {
  session: ReadSession
  store: DeferredMediaStore
  describe(file: File): Promise<MediaDescription>
  createURL(file: Blob): string
  revokeURL(url: string): void
  /** Notifies open lists. */
  changed?(): void
  upload(record: DeferredMediaRecord, scope: SessionScope): Promise<{ id: string }>
  /** Whether the cloud says that it has no such asset any more. */
  isDeleted(cloudId: string): Promise<boolean>
}

export type DeferredMedia = ReturnType<typeof createDeferredMedia>

const MEBIBYTE = 1024 * 1024
const CHANGED = '登录账号已变化，请重新操作'
const unavailable = () => new Error('本地素材不可用，请重新选择')

/** The kind of a project's own clips. Its results are found by the clip, so one that is picked again must be the same. */
const CLIP = 'live_video'

const hasSameBytes = async (one: Blob, other: Blob) =>
  one.size === other.size && (await sha256Hex(await bytesOf(one))) === (await sha256Hex(await bytesOf(other)))

/**
 * The media that the user has picked for a creation. They stay on this machine under ids of their own until a request
 * needs them; then each is uploaded once, and the cloud's id stands for it in every later request.
 */
export function createDeferredMedia(needs: Needs) {
  const { session, store, describe, createURL, revokeURL, changed, upload, isDeleted } = needs
  /** Object URLs by asset id; each is valid as long as the page. */
  const urls = new Map<string, string>()
  const uploading = singleFlight()
  const forgetting = singleFlight()

  /** The signed-in account with the records that belong to it. */
  async function open(expected?: SessionScope) {
    const { scope, bind } = await signedIn(session, { expected })
    const own = bind({ ...store, describe, upload, isDeleted }, CHANGED)
    return {
      ...own,
      scope,
      async record(id: string): Promise<DeferredMediaRecord> {
        const record = await own.get(id)
        if (record?.owner !== scope.ownerId) throw unavailable()
        return record
      },
      async records(): Promise<DeferredMediaRecord[]> {
        return (await own.list()).filter(({ owner }) => owner === scope.ownerId)
      },
    }
  }

  function shown({ asset, file }: DeferredMediaRecord): ShownAsset {
    const url = urls.get(asset.id) ?? createURL(file)
    urls.set(asset.id, url)
    return { ...asset, url }
  }

  /** The cloud's id of a medium, which is uploaded first if needed. Concurrent calls share one upload. */
  const cloudId = (id: string, { scope, upload, put, record }: Awaited<ReturnType<typeof open>>): Promise<string> =>
    uploading(`${scope.ownerId}:${scope.generation}:${id}`, async () => {
      const stored = await record(id)
      if (stored.uploaded) return stored.uploaded.id
      const answer = await upload(stored, scope).catch(async error => {
        if (statusOf(error) !== 410) throw error
        // It had arrived, its answer was lost, and the cloud has deleted it since.
        const renewed = { ...stored, uploadKey: crypto.randomUUID() }
        await put(renewed)
        return upload(renewed, scope)
      })
      if (!answer?.id || isLocalMediaId(answer.id)) throw new Error('素材上传回执无效')
      // Reads the record again: one that was removed during the upload must not come back.
      await put({ ...(await record(id)), uploaded: answer })
      return answer.id
    })

  return {
    /** Stores a picked file; `kind` is the kind of the asset that it will be in the cloud. */
    async select(kind: string, name: string, file: File, expectedSession?: SessionScope): Promise<ShownAsset> {
      const { scope, describe, put, record: readBack, records } = await open(expectedSession)
      const limit = localMediaLimit(kind)
      if (file.size === 0 || file.size > limit * MEBIBYTE) throw new Error(`请选择非空且${limit}MB以内的素材`)
      const known =
        kind === CLIP ? (await records()).filter(({ asset }) => asset.kind === kind && asset.name === name) : []
      for (const record of known) if (await hasSameBytes(record.file, file).catch(() => false)) return shown(record)
      const { duration = 0, ...description } = await describe(file)
      const own = { id: `local-${newHexId()}`, name, kind, duration, size: file.size, created_at: Date.now() / 1000 }
      const record = { owner: scope.ownerId, asset: { ...description, ...own }, file, uploadKey: crypto.randomUUID() }
      await put(record)
      changed?.()
      // Shows the stored copy: the user may move his file, or unplug the stick that it lies on.
      return shown(await readBack(own.id))
    },

    async media(id: string): Promise<MediaLink> {
      const asset = shown(await (await open()).record(id))
      return { asset, url: asset.url }
    },

    /** The id under which requests have named a medium; its own if it was never uploaded. */
    async orderedId(id: string): Promise<string> {
      const { uploaded, deletedIds = [] } = await (await open()).record(id)
      return uploaded?.id ?? deletedIds.at(-1) ?? id
    },

    /** The file behind one of the object URLs. */
    async previewBlob(url: string): Promise<Blob> {
      const { record } = await open()
      const id = [...urls].find(([, given]) => given === url)?.[0]
      if (id === undefined) throw unavailable()
      return (await record(id)).file
    },

    async list(): Promise<ShownAsset[]> {
      return (await (await open()).records()).map(shown)
    },

    async remove(id: string): Promise<void> {
      await (await open()).record(id)
      await store.remove(id)
      const url = urls.get(id)
      if (url !== undefined) revokeURL(url)
      urls.delete(id)
      changed?.()
    },

    /** Replaces local ids in the value by the cloud's, and uploads what isn't there yet. */
    async resolve<Value>(value: Value): Promise<Value> {
      const ids = [...collectLocalMediaIds(value)]
      if (ids.length === 0) return value
      const account = await open()
      // Checks all of them first: nothing is uploaded for a request that can't be sent.
      await Promise.all(ids.map(account.record))
      const clouds = new Map<string, string>()
      for (const id of ids) clouds.set(id, await cloudId(id, account))
      return replaceMediaIds(value, clouds)
    },

    /**
     * Forgets the uploads of media in the value that the cloud has deleted since: `resolve` then uploads them again.
     * Returns whether there were any.
     */
    async forgetDeleted(value: unknown): Promise<boolean> {
      const { scope, record, put, isDeleted } = await open()
      const forget = (id: string) =>
        forgetting(`${scope.ownerId}:${scope.generation}:${id}`, async () => {
          const { uploaded } = await record(id)
          if (!uploaded || !(await isDeleted(uploaded.id))) return false
          const { uploaded: _, deletedIds = [], ...kept } = await record(id)
          await put({ ...kept, deletedIds: [...deletedIds, uploaded.id], uploadKey: crypto.randomUUID() })
          return true
        })
      return (await Promise.all([...collectLocalMediaIds(value)].map(forget))).includes(true)
    },

    /** Replaces the cloud's ids in the value by the local ones, so that screens go on showing the local files. */
    async localize<Value>(value: Value): Promise<Value> {
      const own = await (await open()).records()
      const idsOf = ({ uploaded, deletedIds = [] }: DeferredMediaRecord) => [
        ...(uploaded ? [uploaded.id] : []),
        ...deletedIds,
      ]
      return replaceMediaIds(value, new Map(own.flatMap(record => idsOf(record).map(id => [id, record.asset.id]))))
    },
  }
}
