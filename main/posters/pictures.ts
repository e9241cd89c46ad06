/*
 * Uploads pictures that the user picks and delivers stored ones as data URLs. An upload reads and
 * checks all picked files before it sends the first. A download tries the copy on this machine,
 * then asks the cloud for the asset and its address, and checks size and type of the bytes.
 * Waiting steps run inside the scope, which ties them to the caller's account.
 */
import { basename } from 'node:path'
import type { SessionScope } from '#common/account.ts'
import { isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import { isCloudError } from '#common/cloud/exchange.ts'
import { Failure } from '#common/failure.ts'
import { pictureMediaTypes, pictureType } from '#common/pictures.ts'
import { unlessAborted } from '#common/waiting.ts'
import { readCapped } from '#platform/node/index.ts'
import type { CloudClient } from '../cloud/index.ts'
import type { Scope } from './scope.ts'

const MEBIBYTE = 1024 * 1024
const MOST_UPLOAD_BYTES = 10 * MEBIBYTE
const MOST_SHOWN_BYTES = 22 * MEBIBYTE
const MOST_FILES = 10
const MOST_NAME = 160
/**
 * Typed as unknown so that `includes` accepts the unchecked kind from the cloud.
 */
const shownKinds: readonly unknown[] = ['cover', 'photo', 'reference_image', 'pip_image', 'brand_image']

export type PictureSources = {
  upload: CloudClient['upload']
  readMedia(value: string): Promise<Uint8Array>
  /** The copy of a brand image on this machine; null when there is none. */
  brandImage(assetId: string, expected: SessionScope, localOnly?: boolean): Promise<unknown>
  /** What the user picks: one path, a list with `multiple`, null when cancelled. */
  chooseFile(options?: { multiple?: boolean }): Promise<string | string[] | null>
}

/** Uploads and downloads pictures. */
export function createPictures({ upload, readMedia, brandImage, chooseFile }: PictureSources) {
  async function readPicked(path: string): Promise<{ name: string; bytes: Uint8Array }> {
    const bytes = await readCapped(path, MOST_UPLOAD_BYTES).catch(cause => {
      throw new Failure('图片无法读取，请重新选择', { cause })
    })
    // Covers an empty file as well as a missing result, hence the one message for both.
    if (!bytes?.length) throw new Failure('每张图片需在10MB以内')
    return { name: basename(path).slice(0, MOST_NAME), bytes }
  }

  /** A failing cache counts as a miss: the cloud has the picture, too. */
  const cached = (scope: Scope, assetId: string, localOnly: boolean) =>
    scope.during(() => brandImage(assetId, scope.account, localOnly).catch(() => null))

  return {
    async upload(scope: Scope, { multiple, max_files, role }: PlainRecord): Promise<unknown> {
      const several = multiple === true
      // An abort ends the wait even while the dialog stays open, which frees the queue for the
      // next upload.
      const chosen = await scope.during(() => unlessAborted(chooseFile({ multiple: several }), scope.context.signal))
      const paths = typeof chosen === 'string' ? [chosen] : (chosen ?? [])
      if (paths.length === 0) return { cancelled: true }
      // Whole numbers are brought into 1 to 10: 0 gives 1 and 25 gives 10. Anything else gives 10.
      const limit = isWhole(max_files, Number.MIN_SAFE_INTEGER)
        ? Math.min(MOST_FILES, Math.max(1, max_files))
        : MOST_FILES
      if (paths.length > limit) throw new Failure(`最多选择${limit}张图片`)
      // One unreadable or oversized file fails the whole choice while nothing has been uploaded
      // yet.
      const files = await scope.during(() => Promise.all(paths.map(readPicked)))

      const items: PlainRecord[] = []
      for (const file of files) {
        // `role` isn't sent; it is added to the answer for the caller.
        const request = { kind: 'reference_image', ...file, expectedSession: scope.account } as const
        const asset = await scope.during(() => upload(request))
        // The upload hands back some errors as values, which would otherwise pass for an asset.
        if (isCloudError(asset)) throw new Failure(asset.cloudError.message, asset.cloudError)
        items.push({ ...(asset as PlainRecord), role })
      }
      return several ? { items } : items[0]
    },

    async image(scope: Scope, assetId: string): Promise<unknown> {
      // Asks this machine first, so a kept picture shows without any request.
      const kept = await cached(scope, assetId, true)
      if (kept) return kept
      const { asset, url } = await scope.call('GET', `/v1/assets/${assetId}/media`)
      // The answer must be about the asset that was asked for, and of a kind that may be shown
      // here; a video is refused.
      if (!isRecord(asset) || asset.id !== assetId || !shownKinds.includes(asset.kind))
        throw new Failure('海报图片回执无效')
      // The second attempt may go beyond this machine. If it fails, the address from the cloud is
      // still there to use.
      const fetched = asset.kind === 'brand_image' && (await cached(scope, assetId, false))
      if (fetched) return fetched

      const bytes = await scope.during(() => readMedia(String(url)))
      if (bytes.length > MOST_SHOWN_BYTES) throw new Failure('图片过大')
      // The type is read from the bytes, not from what the cloud says, so an SVG registered as a
      // photo is refused.
      const type = pictureType(bytes)
      if (!type) throw new Failure('海报图片格式无效')
      return { asset, dataUrl: `data:${pictureMediaTypes[type]};base64,${Buffer.from(bytes).toString('base64')}` }
    },
  }
}
