import { Failure } from '#common/failure.ts'

export const unreadableFile = '文件读取失败，请重新选择'

/** The bytes of a picked file. A file that was moved or changed since then can't be read, and a retry doesn't help. */
export async function bytesOf(file: Blob): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = await file.arrayBuffer().catch(cause => {
    throw new Failure(unreadableFile, { cause })
  })
  return new Uint8Array(bytes)
}
