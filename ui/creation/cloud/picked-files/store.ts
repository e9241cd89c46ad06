import type { SessionScope } from '#common/account.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import { isLocalMediaId, type MediaLink } from '#common/creation/media.ts'
import { singleFlight } from '#common/queues.ts'
import { newHexId } from '#ui/kit/cloud/hex.ts'
import { collectLocalMediaIds, localMediaLimit, replaceMediaIds } from '../../model/media/local-media.ts'
import { type ReadSession, signedIn } from '../account.ts'

/** What a file tells about itself. */
export type MediaDescription = Pick<LibraryAsset, 'duration' | 'width' | 'height' | 'format' | 'extension' | 'poster'>

/** An asset with the address that it is shown from. */
type ShownAsset = LibraryAsset & { url: string }

/** A picked file with everything that is known about it. */
export type DeferredMediaRecord = {
  /** Who picked it. */
  owner: SessionScope['ownerId']
  asset: LibraryAsset
  file: Blob
  /** The key of its one upload. */
  uploadKey: string
  /** What the cloud has made of it. */
  uploaded?: { id: string }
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
  /** Tells open lists. */
  changed?(): void
  upload(record: DeferredMediaRecord, scope: SessionScope): Promise<{ id: string }>
}

export type DeferredMedia = ReturnType<typeof createDeferredMedia>

const MEBIBYTE = 1024 * 1024
const CHANGED = '登录账号已变化，请重新操作'
const unavailable = () => new Error('本地素材不可用，请重新选择')

/**
 * The media that the user has picked for a creation. They stay on this machine under ids of their own until a request
 * needs them; then each is uploaded once, and the cloud's id stands for it in every later request.
 */
export function createDeferredMedia({ session, store, describe, createURL, revokeURL, changed, upload }: Needs) {
  /** By asset id; an address lasts as long as the page. */
  const urls = new Map<string, string>()
  const uploading = singleFlight()

  /** The signed-in account with the records that belong to it. */
  async function open(expected?: SessionScope) {
    const { scope, bind } = await signedIn(session, { expected })
    const own = bind({ ...store, describe, upload }, CHANGED)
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

  /** The cloud's id of a medium, uploaded now if it never was. Whoever asks meanwhile waits for the same upload. */
  const cloudId = (id: string, { scope, upload, put, record }: Awaited<ReturnType<typeof open>>): Promise<string> =>
    uploading(`${scope.ownerId}:${scope.generation}:${id}`, async () => {
      const stored = await record(id)
      if (stored.uploaded) return stored.uploaded.id
      const answer = await upload(stored, scope)
      if (!answer?.id || isLocalMediaId(answer.id)) throw new Error('素材上传回执无效')
      // It may have been removed meanwhile, and must not come back.
      await put({ ...(await record(id)), uploaded: answer })
      return answer.id
    })

  return {
    /** Takes a file in; `kind` is what it is going to be in the cloud. */
    async select(kind: string, name: string, file: File, expectedSession?: SessionScope): Promise<ShownAsset> {
      const { scope, describe, put } = await open(expectedSession)
      const limit = localMediaLimit(kind)
      if (file.size === 0 || file.size > limit * MEBIBYTE) throw new Error(`请选择非空且${limit}MB以内的素材`)
      const { duration = 0, ...description } = await describe(file)
      const own = { id: `local-${newHexId()}`, name, kind, duration, size: file.size, created_at: Date.now() / 1000 }
      const record = { owner: scope.ownerId, asset: { ...description, ...own }, file, uploadKey: crypto.randomUUID() }
      await put(record)
      changed?.()
      return shown(record)
    },

    async media(id: string): Promise<MediaLink> {
      const asset = shown(await (await open()).record(id))
      return { asset, url: asset.url }
    },

    /** The file behind an address that was given out. */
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

    /** The value with the cloud's ids, for a request that uses these media. */
    async resolve<Value>(value: Value): Promise<Value> {
      const ids = [...collectLocalMediaIds(value)]
      if (ids.length === 0) return value
      const account = await open()
      // Nothing is uploaded for a request that can't be sent.
      await Promise.all(ids.map(account.record))
      const clouds = new Map<string, string>()
      for (const id of ids) clouds.set(id, await cloudId(id, account))
      return replaceMediaIds(value, clouds)
    },

    /** The value with this machine's ids in place of the cloud's: screens go on showing the local file. */
    async localize<Value>(value: Value): Promise<Value> {
      const own = await (await open()).records()
      return replaceMediaIds(
        value,
        new Map(own.flatMap(({ asset, uploaded }) => (uploaded ? [[uploaded.id, asset.id]] : []))),
      )
    },
  }
}
