import type { UploadKind } from '#common/bridge/records.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import { isGone } from '#common/failure.ts'
import { requestCloud } from '#ui/kit/cloud/request.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { onFirstUse } from '#ui/kit/on-first-use.ts'
import { PROJECTS } from '#ui/kit/session/before-update-saves.ts'
import { askAtEnd } from '#ui/kit/session/question-at-end.ts'
import type { DeferredMedia } from './picked-files/store.ts'
import { uploads } from './uploads.ts'

/** Names of picked files may be longer than the cloud takes. */
const LONGEST_NAME = 160

let loading: Promise<DeferredMedia> | undefined

/** Lazily loads the code for media that are only on this machine; all callers share one instance. */
export function loadDeferredMedia(): Promise<DeferredMedia> {
  loading ??= import('./picked-files/index.ts').then(
    ({ createBrowserDeferredMedia }) =>
      createBrowserDeferredMedia({
        session: () => getDesktopBridge().getSession(),
        upload: ({ asset, file, uploadKey }, scope) =>
          uploads.upload(asset.kind as UploadKind, asset.name.slice(0, LONGEST_NAME), file, scope, uploadKey),
        isDeleted: id => requestCloud('GET', `/v1/assets/${id}/media`).then(() => false, isGone),
      }),
    error => {
      loading = undefined
      throw error
    },
  )
  return loading
}

/** The number of requests whose media are being uploaded. */
let unsent = 0
const guardUnsent = onFirstUse(() =>
  // The projects would refuse an update, too, but without these words.
  askAtEnd(() => unsent > 0, '素材还在上传，还没有提交，请稍候', undefined, PROJECTS - 1),
)

/**
 * The local media for a request that is sent once they are uploaded. Closing the window meanwhile would leave it unsent,
 * so the user is asked.
 */
export async function loadMediaForRequest(): Promise<Pick<DeferredMedia, 'resolve'>> {
  const media = await loadDeferredMedia()
  return {
    async resolve(value) {
      guardUnsent()
      unsent++
      try {
        return await media.resolve(value)
      } finally {
        unsent--
      }
    },
  }
}

const hasDatabase = () => 'indexedDB' in globalThis

/** The kinds of local media that are listed among the materials of the library. */
const materials = ['pip_image', 'pip_video', 'outfit_material', 'background_material']

type Arguments<Name extends keyof DeferredMedia> = Parameters<DeferredMedia[Name]>

export const localMedia = {
  select: async (...picked: Arguments<'select'>) => (await loadDeferredMedia()).select(...picked),
  previewBlob: async (url: string) => (await loadDeferredMedia()).previewBlob(url),
  media: async (id: string) => (await loadDeferredMedia()).media(id),
  orderedId: async (id: string) => (await loadDeferredMedia()).orderedId(id),
  remove: async (id: string) => (await loadDeferredMedia()).remove(id),
  /**
   * Uploads the local media that the value names, and replaces their ids by the cloud's. Ids of uploads count, too: what
   * the cloud has deleted since is uploaded again.
   */
  async upload<Value>(value: Value): Promise<Value> {
    const media = await loadDeferredMedia()
    const own = await media.localize(value).catch(() => value)
    await media.forgetDeleted(own).catch(() => false)
    return media.resolve(own)
  },
  /** Replaces the cloud's ids of uploaded media by the local ones. */
  localize: async <Value>(value: Value): Promise<Value> =>
    hasDatabase() ? (await loadDeferredMedia()).localize(value) : value,

  /** Empty when the local database fails: the rest of the library can still be used. */
  async listMaterials(): Promise<LibraryAsset[]> {
    if (!hasDatabase()) return []
    const all = await loadDeferredMedia()
      .then(media => media.list())
      .catch(() => [])
    return all.filter(({ kind }) => materials.includes(kind))
  },
}
