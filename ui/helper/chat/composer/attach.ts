import { messageOf } from '#common/failure.ts'
import { shownFileName } from '#common/file-names.ts'
import { MAX_MODEL_PICTURE_BYTES, MAX_MODEL_PICTURE_SIDE } from '#common/pictures.ts'
import { whenState } from '#ui/kit/store.ts'
import { fileAddress } from '../file-addresses.ts'
import type { Attachment, Draft, Drafts } from '../services/drafts.ts'
import type { Page } from '../services/page.ts'
import { type Remote, randomId, unreachable } from '../wire/remote.ts'

const largest = 20 * 1024 * 1024

const base64Of = (file: File) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,?/, ''))
    reader.onerror = () => reject(new Error('文件读取失败，可能已被移动或占用'))
    reader.readAsDataURL(file)
  })

/** Uploads files into the conversation's folder, one at a time; all are listed in the composer at once. */
export async function attachFiles(files: readonly File[], sessionId: string, { drafts, remote }: Parts) {
  const store = drafts.of(sessionId)
  const entries = files.map(file => ({ file, key: randomId() }))
  const added = entries.map(({ file, key }): Attachment => ({ key, name: shownFileName(file.name) }))
  store.set({ attachments: [...store.read().attachments, ...added] })

  for (const { file: picked, key } of entries) {
    const isWanted = () => store.read().attachments.some(each => each.key === key)
    if (!isWanted()) continue
    const change = (part: Partial<Attachment>) =>
      drafts.change(sessionId, {
        attachments: store.read().attachments.map(each => (each.key === key ? { ...each, ...part } : each)),
      })
    try {
      if (picked.size === 0) throw new Error('文件是空的')
      const file = await seenPicture(picked)
      if (file.size > largest) throw new Error('文件超过 20MB')
      const data = await base64Of(file)
      const { type: mediaType } = file
      // The key keeps a retry after a lost answer from storing the file twice.
      const request = { sessionId, requestId: key, name: shownFileName(file.name), mediaType, data }
      const result = await remote.callWithRetry('session/attach', request, { isWanted })
      if (result.ok) change({ part: result.value })
      else change({ failure: result.error.code === unreachable ? '没有传上，请重新添加' : result.error.message })
    } catch (failure) {
      change({ failure: messageOf(failure) })
    }
  }
}
type Parts = { drafts: Drafts; remote: Remote }

export const isUploading = ({ attachments }: Draft) => attachments.some(({ part, failure }) => !part && !failure)

/** Changes the folder of a conversation without messages. Added files lie in it, so they are added anew to the next. */
export async function changeFolder(sessionId: string, workspaceId: string, page: Page) {
  const draft = page.drafts.of(sessionId)
  await whenState(draft, now => now.phase === 'ready' && !isUploading(now))
  const files = new Map<string, File>()
  for (const { key, name, part } of draft.read().attachments) {
    if (!part) continue
    const result = await page.readFile(fileAddress(sessionId, part.path))
    if (!result.ok) throw new Error(result.error.message)
    files.set(key, new File([result.value.data], name, { type: part.mediaType }))
  }
  await page.conversations.change(sessionId, { workspaceId })
  // Some may have been removed or sent meanwhile.
  const { attachments } = draft.read()
  draft.set({ attachments: attachments.filter(({ key }) => !files.has(key)) })
  const left = attachments.flatMap(({ key }) => files.get(key) ?? [])
  await attachFiles(left, sessionId, page)
}

/** The longest side that a scaled photo gets. */
const photoSide = 2000
/** A long screenshot stays larger: its shortest side gets this length, or as much as the longest one may have. */
const readableSide = 1000
/** Text can't be read once a screenshot is scaled down below this. */
const leastSide = 700

/** Scales down a picture that is too large for a model, such as a phone's photo. Undecodable files stay unchanged. */
async function seenPicture(file: File): Promise<File> {
  if (!/^image\/(jpeg|png|webp)$/.test(file.type)) return file
  const picture = await createImageBitmap(file).catch(() => null)
  if (!picture) return file
  try {
    const { width, height } = picture
    const [shortest, longest] = [Math.min(width, height), Math.max(width, height)]
    if (file.size <= MAX_MODEL_PICTURE_BYTES && longest <= MAX_MODEL_PICTURE_SIDE) return file
    const wanted = Math.max(photoSide / longest, readableSide / shortest)
    const scale = Math.min(1, wanted, MAX_MODEL_PICTURE_SIDE / longest)
    const smaller = scale < 1 && shortest * scale < leastSide ? null : await drawnSmaller(picture, scale)
    if (!smaller) throw new Error('图片太大看不清，请裁成几段')
    return new File([smaller], `${file.name.replace(/\.[^.]*$/, '')}.jpg`, { type: 'image/jpeg' })
  } finally {
    picture.close()
  }
}

/** The scaled picture as JPEG; null where it is still too large for a model. */
async function drawnSmaller(picture: ImageBitmap, scale: number): Promise<Blob | null> {
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(picture.width * scale))
  canvas.height = Math.max(1, Math.round(picture.height * scale))
  const surface = canvas.getContext('2d')
  if (!surface) return null
  surface.fillStyle = 'white'
  surface.fillRect(0, 0, canvas.width, canvas.height)
  surface.imageSmoothingQuality = 'high'
  surface.drawImage(picture, 0, 0, canvas.width, canvas.height)
  for (const quality of [0.88, 0.7]) {
    const drawn = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/jpeg', quality))
    if (drawn && drawn.size <= MAX_MODEL_PICTURE_BYTES) return drawn
  }
  return null
}
