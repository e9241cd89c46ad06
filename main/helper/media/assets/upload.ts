import { open } from 'node:fs/promises'
import { basename } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { type MediaUploadKind, uploadMebibytes } from '#common/agent/media.ts'
import type { PlainRecord } from '#common/checks.ts'
import { isCloudError } from '#common/cloud/exchange.ts'
import type { CloudClient } from '../../../cloud/index.ts'
import { type MediaCall, ToolFailure } from '../frame/index.ts'
import { assetView } from '../rules.ts'

export const MOST_NAME = 160

export type SingleKind = Exclude<MediaUploadKind, 'avatar_pair'>

/** What the user picks; null when cancelled. */
export type FileChooser = (kind: SingleKind | 'avatar_front' | 'avatar_side') => Promise<string | null>

/** A picked file's bytes. It may change between being looked at and being read. */
async function readPicked(call: MediaCall, path: string, mebibytes: number): Promise<Uint8Array<ArrayBuffer>> {
  const most = mebibytes * 1024 * 1024
  const file = await open(path)
  try {
    const status = await file.stat()
    if (!status.isFile() || status.size === 0 || status.size > most)
      throw new ToolFailure(`请选择非空普通文件，当前素材上限为${mebibytes}MB`)
    const bytes = await buffer(file.createReadStream({ end: most, autoClose: false }))
    call.check()
    if (bytes.length > most) throw new ToolFailure('素材超过大小限制')
    return bytes
  } finally {
    await file.close()
  }
}

/** Has the user pick a file of this kind and brings it to the cloud. */
export async function uploadFile(
  call: MediaCall,
  kind: SingleKind,
  { chooseFile, upload }: { chooseFile: FileChooser; upload: CloudClient['upload'] },
): Promise<PlainRecord> {
  // An account that has changed while the dialog was open ends the call, whatever the user chose.
  const path = await call.during(() => chooseFile(kind))
  if (path === null) return { cancelled: true }
  const bytes = await readPicked(call, path, uploadMebibytes[kind])
  const name = basename(path).slice(0, MOST_NAME)
  const asset = await call.during(() => upload({ kind, name, bytes, expectedSession: call.expected }))
  if (isCloudError(asset)) throw new ToolFailure('素材上传失败，请重试', 'UPLOAD_FAILED', asset.cloudError.status)
  return { asset: assetView(asset) }
}
