import { messageOf } from '#common/failure.ts'
import type { Remote } from '../wire/remote.ts'
import { randomId } from '../wire/remote.ts'
import type { Attachment, Drafts } from './drafts.ts'
import { seenPicture } from './seen-picture.ts'

const largest = 20 * 1024 * 1024

const base64Of = (file: File) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,?/, ''))
    reader.onerror = () => reject(new Error('文件读取失败，可能已被移动或占用'))
    reader.readAsDataURL(file)
  })

/** Copies files into the conversation's folder, one after another, and shows each from the start. */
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
      change({ part: await remote.ask('session/attach', { sessionId, name, mediaType, data }) })
    } catch (failure) {
      change({ failure: messageOf(failure) })
    }
  }
}
type Parts = { drafts: Drafts; remote: Remote }
