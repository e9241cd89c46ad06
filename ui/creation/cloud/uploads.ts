/*
 * Sends files to the cloud under idempotency keys that are stored before the request and removed
 * after a definite answer. Single files go through `send` with their bytes; pairs go by a ticket,
 * and `earlierPair` first asks what became of a previous attempt. An upload settles on the
 * signed-in account at its start and sends that scope along, so a change of account on the way
 * stops it. Lists are notified once the asset is there.
 */
import type { SessionScope } from '#common/account.ts'
import type { BrandImageCategory, DovrelDesktop, UploadKind, UploadRequest } from '#common/bridge/index.ts'
import { recordOf, shaped, text } from '#common/cloud/answers/shapes.ts'
import type { BrandAsset, LibraryAsset, PairAnswer } from '#common/creation/media.ts'
import { isMissing } from '#common/failure.ts'
import { CloudCallError, requestCloud, unwrapCloudResult } from '#ui/kit/cloud/request.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { bytesOf } from '#ui/kit/file-bytes.ts'
import { checkBrandImageFile } from '../model/media/brand-images.ts'
import { type SignedIn, signedIn } from './account.ts'
import { createStorageChecks, type StorageChecks } from './storage-checks.ts'
import { assetUploadKey, createUploadKeys, type UploadKeys } from './upload-keys.ts'

/** Notifies open lists that the user's library, or the list of brand images, has changed. */
export const assetsChanged = (
  event: 'dovrel-assets-changed' | 'dovrel-brand-assets-changed' = 'dovrel-assets-changed',
) => void window.dispatchEvent(new Event(event))

const MEBIBYTE = 1024 * 1024
/**
 * The limits differ at the edge: a file of exactly 268,435,456 bytes passes `MAX_FILE`, while a
 * video of exactly 1,073,741,824 bytes is refused by `MAX_PAIR_FILE`.
 */
const MAX_FILE = 256 * MEBIBYTE
const MAX_PAIR_FILE = 1024 * MEBIBYTE

/** Kinds that are large enough to make the cloud delete older material. */
const films: readonly UploadKind[] = ['avatar', 'pip_video', 'reference_video', 'live_video']

/**
 * `bridge` is a function, called at each use, so that creating `uploads` on import doesn't need
 * the bridge yet.
 */
type UploadNeeds = {
  bridge(): Pick<DovrelDesktop, 'getSession' | 'cloudUpload' | 'prepareAvatarPairFiles' | 'releaseAvatarPairFiles'>
  findPair(key: string): Promise<PairAnswer>
  findMedia(id: string): Promise<unknown>
  assetKeys: UploadKeys
  pairKeys: UploadKeys
  storage: StorageChecks
  changed: typeof assetsChanged
}

/** Uploads to the user's library, each under a stored idempotency key. */
export function createUploads(needs: UploadNeeds) {
  const { bridge, findPair, findMedia, assetKeys, pairKeys, storage, changed } = needs
  const account = (expected?: SessionScope) => signedIn(() => bridge().getSession(), { expected })

  /** Sends the bytes; `ownKey` overrides the stored key. */
  async function send<Asset>(
    { scope }: SignedIn,
    { kind, name, category, brandId }: Omit<UploadRequest, 'bytes'>,
    file: Blob,
    ownKey?: string,
  ): Promise<Asset> {
    const bytes = await bytesOf(file)
    const described = { kind, name, ...(category && { category }), ...(brandId && { brandId }) }
    const { key, forget } = await assetUploadKey(assetKeys, scope.ownerId, described, bytes)
    // `ownKey` replaces the key in the request alone; the stored one is still claimed before and
    // forgotten after.
    const request = { ...described, bytes, idempotencyKey: ownKey ?? key, expectedSession: scope }
    try {
      const asset = shaped<Asset>(recordOf({ id: text }))(unwrapCloudResult(await bridge().cloudUpload(request)))
      // Comes after the answer is unwrapped and checked. Apart from a 410, a failure keeps the
      // key, so that a retry repeats this request instead of starting another.
      await forget()
      return asset
    } catch (error) {
      // 410: the cloud has deleted its record of that key, so the next try needs a new one.
      if (error instanceof CloudCallError && error.status === 410) await forget()
      throw error
    }
  }

  /** Looks an earlier upload of the same two videos up by its key. Returns its asset if it had arrived and is still there. */
  async function earlierPair(place: string, uploader: SignedIn): Promise<LibraryAsset | undefined> {
    const key = await pairKeys.find(place)
    if (key === null) return undefined
    const { look, media } = uploader.bind({ look: findPair, media: findMedia }, '账号已切换，请重新上传')
    const found = await look(key).catch((error: unknown): PairAnswer => {
      // The cloud has no request under this key. The empty answer has no status, so the key stays
      // stored, and `claim` will find it for the next request.
      if (error instanceof CloudCallError && error.status === 404) return {}
      throw error
    })
    const { status, asset } = found
    const arrived = status === 'succeeded' ? asset : undefined
    // Must come before the key is forgotten: if this look-up itself fails, with a 503 for
    // instance, the error leaves the key for another try.
    const isDeleted = arrived && (await isMissing(media(arrived.id)))
    // A failed upload and an arrived one are both settled, even if the asset was deleted since, so
    // a new attempt needs a new key. A running one keeps its key and is sent again under it.
    if (status === 'failed' || arrived) await pairKeys.forget(place, key)
    if (status === 'failed') throw new Error('上传已失败，请点击保存重新尝试')
    return isDeleted ? undefined : arrived
  }

  return {
    async upload(
      kind: UploadKind,
      name: string,
      file: Blob,
      expectedSession?: SessionScope,
      uploadKey?: string,
    ): Promise<LibraryAsset> {
      if (file.size > MAX_FILE) throw new Error('素材不得超过 256MB')
      const uploader = await account(expectedSession)
      const { checkStorageBeforeUpload } = uploader.bind(storage)
      // null for other kinds, and also where the cloud doesn't tell its usage; either way the
      // report after the upload is skipped.
      const before = films.includes(kind) ? await checkStorageBeforeUpload() : null
      const asset = await send<LibraryAsset>(uploader, { kind, name }, file, uploadKey)
      changed()
      // Not awaited, so that the caller gets the asset without waiting for another read of the
      // usage.
      if (before) void storage.reportStorageAfterUpload(before, uploader.check)
      return asset
    },

    /** Adds a brand image, or replaces the picture of the one with this `brandId`. */
    async uploadBrandAsset(
      name: string,
      category: BrandImageCategory,
      file: File,
      brandId?: string,
    ): Promise<BrandAsset> {
      const trouble = checkBrandImageFile(file)
      if (trouble) throw new Error(trouble)
      // Category and `brandId` are part of what the key is derived from, so adding an image and
      // replacing one with the same picture don't share a key.
      const item = await send<BrandAsset>(await account(), { kind: 'brand_image', name, category, brandId }, file)
      changed('dovrel-brand-assets-changed')
      return item
    },

    /** A person filmed by two cameras. The main process streams both videos from disk, not through the page. */
    async uploadAvatarPair(name: string, front: File, side: File): Promise<LibraryAsset> {
      if ([front, side].some(({ size }) => size === 0 || size >= MAX_PAIR_FILE))
        throw new Error('每份视频须非空且小于1GB')
      const uploader = await account()
      // Precedes the preparation of the files, so a cancelled upload leaves no ticket to release.
      const before = await uploader.bind(storage).checkStorageBeforeUpload()
      const { scope } = uploader
      const { ticket, hashes } = await bridge().prepareAvatarPairFiles(front, side, scope)
      try {
        // Encoding keeps a colon in the name from passing for a separator: 'a:b' becomes 'a%3Ab'.
        const place = [scope.ownerId, encodeURIComponent(name.trim()), ...hashes].join(':')
        const earlier = await earlierPair(place, uploader)
        if (earlier) {
          // The attempt that sent these videos may have ended without notifying anyone, so the
          // lists are told now.
          changed()
          return earlier
        }
        const idempotencyKey = await pairKeys.claim(place)
        const request = { kind: 'avatar', name: name.trim(), pairTicket: ticket, idempotencyKey } as const
        const answer = await bridge().cloudUpload({ ...request, expectedSession: scope })
        const { status, asset } = unwrapCloudResult(answer) as PairAnswer
        // Leaves the key stored, so that saving again looks this request up by its key first.
        if (status !== 'succeeded' || !asset) throw new Error('上传结果尚未确认，请再次点击保存查询原请求')
        await pairKeys.forget(place, idempotencyKey)
        changed()
        if (before) void storage.reportStorageAfterUpload(before, uploader.check)
        return asset
      } finally {
        // A ticket that isn't released expires.
        await bridge()
          .releaseAvatarPairFiles(ticket)
          .catch(() => {})
      }
    },
  }
}

export const uploads = createUploads({
  bridge: getDesktopBridge,
  findPair: key => requestCloud('GET', `/v1/avatar/pairs/by-key/${key}`),
  findMedia: id => requestCloud('GET', `/v1/assets/${id}/media`),
  assetKeys: createUploadKeys('morvia-asset-upload:'),
  pairKeys: createUploadKeys('morvia-avatar-pair:'),
  storage: createStorageChecks(),
  changed: assetsChanged,
})
