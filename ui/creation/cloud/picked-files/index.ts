import { Failure } from '#common/failure.ts'
import { notSaved } from '../upload-keys.ts'
import { assetsChanged } from '../uploads.ts'
import { createDeferredMedia, type DeferredMediaStore, type MediaDescription } from './store.ts'

const TABLE = 'files'

/** The picked files of all accounts on this machine. The database opens with the first operation. */
export function openDeferredMediaDatabase(databases: IDBFactory = indexedDB): DeferredMediaStore {
  let opening: Promise<IDBDatabase> | undefined

  const open = () =>
    new Promise<IDBDatabase>((resolve, reject) => {
      const request = databases.open('morvia-local-creation-media', 1)
      request.onupgradeneeded = () => request.result.createObjectStore(TABLE, { keyPath: 'asset.id' })
      request.onsuccess = () => {
        const database = request.result
        // Chromium closes the page's databases when a write meets a full disk: the next call opens this one anew.
        database.onclose = () => {
          opening = undefined
        }
        resolve(database)
      }
      request.onerror = () => reject(new Failure('无法保存本地素材，请检查磁盘空间', { cause: request.error }))
    })

  async function run<Result>(
    mode: IDBTransactionMode,
    work: (files: IDBObjectStore) => IDBRequest<Result>,
  ): Promise<Result> {
    opening ??= open().catch(error => {
      // Retried at the next call: the user may have freed disk space by then.
      opening = undefined
      throw error
    })
    const database = await opening
    return new Promise((resolve, reject) => {
      // A picked file is shown as saved, so it has to survive a crash.
      const transaction = database.transaction(TABLE, mode, { durability: 'strict' })
      const request = work(transaction.objectStore(TABLE))
      transaction.oncomplete = () => resolve(request.result)
      transaction.onerror = transaction.onabort = () => reject(notSaved(transaction.error))
    })
  }

  return {
    get: id => run('readonly', files => files.get(id)),
    put: async record => void (await run('readwrite', files => files.put(record))),
    remove: id => run('readwrite', files => files.delete(id)),
    list: () => run('readonly', files => files.getAll()),
  }
}

const PATIENCE = 10_000
const POSTER_WIDTH = 360

/** Endings of pictures, also of those that the browser can't decode: they are refused, not taken for videos. */
const pictures = ['png', 'jpg', 'jpeg', 'webp', 'gif', 'heic', 'heif']
const sounds = ['wav', 'mp3', 'm4a', 'flac']

const extensionOf = ({ name }: File) => name.slice(name.lastIndexOf('.') + 1).toLowerCase()

async function describePicture(file: File, extension: string): Promise<MediaDescription> {
  const picture = await createImageBitmap(file).catch(cause => {
    throw new Failure('图片格式或大小不支持', { cause })
  })
  const { width, height } = picture
  picture.close()
  return { width, height, format: extension === 'jpg' ? 'jpeg' : extension, extension }
}

/** A thumbnail of the video's current frame. */
function posterOf(video: HTMLVideoElement): string | undefined {
  const { videoWidth: width, videoHeight: height, readyState, HAVE_CURRENT_DATA } = video
  if (!width || readyState < HAVE_CURRENT_DATA) return undefined
  const scale = Math.min(1, POSTER_WIDTH / width)
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(width * scale))
  canvas.height = Math.max(1, Math.round(height * scale))
  try {
    canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height)
    return canvas.toDataURL('image/jpeg', 0.8)
  } catch {
    // Lists then show the video without a thumbnail.
    return undefined
  }
}

/** Reads length and size of a video or sound with a hidden, muted player. The length is 0 when it can't be played. */
async function describePlayable(file: File, extension: string): Promise<MediaDescription> {
  const isSound = file.type.startsWith('audio/') || sounds.includes(extension)
  const player = document.createElement(isSound ? 'audio' : 'video')
  const url = URL.createObjectURL(file)
  player.muted = true
  player.preload = isSound ? 'metadata' : 'auto'
  await new Promise<unknown>(resolve => {
    player.addEventListener(isSound ? 'loadedmetadata' : 'loadeddata', resolve, { once: true })
    player.addEventListener('error', resolve, { once: true })
    setTimeout(resolve, PATIENCE)
    player.src = url
  })
  const film = player instanceof HTMLVideoElement && player.videoWidth > 0 ? player : undefined
  const poster = film && posterOf(film)
  const description = {
    duration: Number.isFinite(player.duration) ? player.duration : 0,
    ...(film && { width: film.videoWidth, height: film.videoHeight }),
    ...(poster && { poster }),
    format: extension,
    extension,
  }
  player.pause()
  player.removeAttribute('src')
  player.load()
  URL.revokeObjectURL(url)
  return description
}

/** Size, length and format of a picked file. Fails for a picture that can't be decoded. */
export function describeMediaFile(file: File): Promise<MediaDescription> {
  const extension = extensionOf(file)
  return file.type.startsWith('image/') || pictures.includes(extension)
    ? describePicture(file, extension)
    : describePlayable(file, extension)
}

/** The local media, stored in the browser's database. */
export const createBrowserDeferredMedia = (
  parts: Pick<Parameters<typeof createDeferredMedia>[0], 'session' | 'upload' | 'isDeleted'>,
) =>
  createDeferredMedia({
    ...parts,
    store: openDeferredMediaDatabase(),
    describe: describeMediaFile,
    createURL: file => URL.createObjectURL(file),
    revokeURL: url => URL.revokeObjectURL(url),
    changed: () => assetsChanged(),
  })
