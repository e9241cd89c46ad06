import { access, constants, stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { codeOf, Failure } from '#common/failure.ts'
import { MAX_MODEL_PICTURE_BYTES, MAX_MODEL_PICTURE_SIDE, pictureMediaTypes, pictureType } from '#common/pictures.ts'
import { encodingOf } from '#common/text-encoding.ts'
import { pictureSize } from '#platform/node/index.ts'

export const MAX_FILE_BYTES = 20 * 1024 * 1024
export const TOO_LARGE = '这个文件超过 20 MB，不能读取。请只保留需要的部分再试'

export const extensionOf = (path: string) => extname(path).toLowerCase()

/** Binary formats: they can't be edited as text, and only some can be read or written. */
const PACKED =
  /^\.(xlsx|xlsm|xls|et|docx|doc|wps|pptx|ppt|pdf|zip|rar|7z|png|jpe?g|webp|gif|bmp|heic|tiff?|mp[34]|m4a|wav|mov|avi|mkv|webm|exe|dll|dmg)$/

export const isPacked = (path: string) => PACKED.test(extensionOf(path))

/** How many bytes at its beginning tell what a file is. */
export const HEAD_BYTES = 8192

/** Whether a file is a text, by its first bytes: of the readable encodings only UTF-16 has zeros. */
export function isText(bytes: Uint8Array): boolean {
  const head = bytes.subarray(0, HEAD_BYTES)
  return !head.includes(0) || encodingOf(head) === 'utf-16le'
}

export function pictureOf(bytes: Uint8Array): string | null {
  const type = pictureType(bytes)
  if (type) return pictureMediaTypes[type]
  return Buffer.from(bytes.subarray(0, 4)).toString('latin1') === 'GIF8' ? 'image/gif' : null
}

/** Why the model can't be sent a picture; null when it can. A refused picture would fail every later call, too. */
export async function unseenBecause(bytes: Buffer): Promise<string | null> {
  if (bytes.length > MAX_MODEL_PICTURE_BYTES) return '这张图片太大，看不了。请缩小到 3 MB 以内，或者截图发来'
  const part = async (at: number, length: number) => bytes.subarray(at, at + length)
  const size = await pictureSize({ size: bytes.length, bytes: part }).catch(() => null)
  if (!size?.width || !size.height) return '这张图片已损坏，看不了。请重新保存或者截图发来'
  if (Math.max(size.width, size.height) <= MAX_MODEL_PICTURE_SIDE) return null
  return `这张图片的长或宽超过 ${MAX_MODEL_PICTURE_SIDE} 像素，看不了。请裁成几段，或者截图发来`
}

/** Whether a file is marked as read-only, or may not be written by this user. It could be replaced all the same. */
export async function isReadOnly(path: string): Promise<boolean> {
  const { mode } = await stat(path)
  if ((mode & 0o222) === 0) return true
  return access(path, constants.W_OK).then(
    () => false,
    () => true,
  )
}

const sentences: Record<string, string> = {
  ENOENT: '没有找到这个文件或文件夹',
  ENOTDIR: '没有找到这个文件或文件夹',
  EISDIR: '这是一个文件夹，不是文件',
  EACCES: '系统不允许打开这个文件',
  EPERM: '文件可能正在被其它程序使用，请关闭后重试',
  EBUSY: '文件正在被其它程序使用，请关闭后重试',
  ENOSPC: '磁盘空间不足，没有写入',
  ENAMETOOLONG: '文件名过长',
}

/** Turns the system's error codes into messages for the user. */
export async function withFile<T>(path: string, work: () => Promise<T>): Promise<T> {
  try {
    return await work()
  } catch (error) {
    const sentence = sentences[codeOf(error) ?? '']
    if (!sentence || error instanceof Failure) throw error
    throw new Failure(`${sentence}：${path}`, { cause: error })
  }
}
