import { messageOf } from '#common/failure.ts'
import { MAX_MODEL_PICTURE_BYTES } from '#common/pictures.ts'
import type { Attachment, Drafts } from '../services/drafts.ts'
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
  const added = entries.map(({ file, key }): Attachment => ({ key, name: file.name }))
  store.set({ attachments: [...store.read().attachments, ...added] })

  for (const { file: picked, key } of entries) {
    const change = (part: Partial<Attachment>) =>
      drafts.change(sessionId, {
        attachments: store.read().attachments.map(each => (each.key === key ? { ...each, ...part } : each)),
      })
    try {
      if (picked.size === 0) throw new Error('文件是空的')
      const file = await seenPicture(picked)
      if (file.size > largest) throw new Error('文件超过 20MB')
      const data = await base64Of(file)
      const { name, type: mediaType } = file
      // The key keeps a retry after a lost answer from storing the file twice.
      const request = { sessionId, requestId: key, name, mediaType, data }
      const result = await remote.callWithRetry('session/attach', request)
      if (result.ok) change({ part: result.value })
      else change({ failure: result.error.code === unreachable ? '没有传上，请重新添加' : result.error.message })
    } catch (failure) {
      change({ failure: messageOf(failure) })
    }
  }
}
type Parts = { drafts: Drafts; remote: Remote }

const longestSide = 2000

/** Scales down a picture that is too large for a model, such as a phone's photo. Undecodable files stay unchanged. */
async function seenPicture(file: File): Promise<File> {
  if (file.size <= MAX_MODEL_PICTURE_BYTES || !/^image\/(jpeg|png|webp)$/.test(file.type)) return file
  const picture = await createImageBitmap(file).catch(() => null)
  if (!picture) return file
  const scale = Math.min(1, longestSide / Math.max(picture.width, picture.height))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(picture.width * scale))
  canvas.height = Math.max(1, Math.round(picture.height * scale))
  const surface = canvas.getContext('2d')
  if (surface) {
    surface.fillStyle = 'white'
    surface.fillRect(0, 0, canvas.width, canvas.height)
    surface.drawImage(picture, 0, 0, canvas.width, canvas.height)
  }
  picture.close()
  const smaller = surface && (await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/jpeg', 0.88)))
  if (!smaller) return file
  return new File([smaller], `${file.name.replace(/\.[^.]*$/, '')}.jpg`, { type: 'image/jpeg' })
}
