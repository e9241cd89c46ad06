import { open } from 'node:fs/promises'
import { basename, join, parse } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { type MediaUploadKind, uploadMebibytes } from '#common/agent/media.ts'
import { isRecord, matches, type PlainRecord } from '#common/checks.ts'
import { isCloudError } from '#common/cloud/exchange.ts'
import { isMissing } from '#common/failure.ts'
import { settlementBy, usualSettling } from '#common/send-once.ts'
import { unlessAborted } from '#common/waiting.ts'
import { createFile, privateFolder } from '#platform/node/index.ts'
import { storedFile } from '#platform/node/stored-file.ts'
import type { CloudClient } from '../../cloud/index.ts'
import { sha256 } from '../../sha256.ts'
import { type MediaCall, newId, readByKey, ToolFailure } from './frame/index.ts'
import { assetView } from './rules.ts'

const MOST_NAME = 160

export type SingleKind = Exclude<MediaUploadKind, 'avatar_pair'>

/** The picked file; null when cancelled. */
export type FileChooser = (kind: SingleKind | 'avatar_front' | 'avatar_side') => Promise<string | null>

/**
 * Lets the user pick a file. A change of account during the dialog ends the call, whatever the user chose. A cancelled
 * call doesn't wait for its dialog, which would hold up the media of all conversations.
 */
const choose = (call: MediaCall, chooseFile: FileChooser, kind: Parameters<FileChooser>[0]) =>
  call.during(() => unlessAborted(chooseFile(kind), call.context.signal))

/** Reads a picked file, which may have changed since it was examined. */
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

/** Lets the user pick a file of this kind and uploads it. */
export async function uploadFile(
  call: MediaCall,
  kind: SingleKind,
  { chooseFile, upload }: { chooseFile: FileChooser; upload: CloudClient['upload'] },
): Promise<PlainRecord> {
  const path = await choose(call, chooseFile, kind)
  if (path === null) return { cancelled: true }
  const bytes = await readPicked(call, path, uploadMebibytes[kind])
  const name = basename(path).slice(0, MOST_NAME)
  const asset = await call.during(() => upload({ kind, name, bytes, expectedSession: call.expected }))
  if (isCloudError(asset)) throw new ToolFailure('素材上传失败，请重试', 'UPLOAD_FAILED', asset.cloudError.status)
  return { asset: assetView(asset) }
}

/** The stored idempotency key of a pair of recordings. */
type AvatarPairReceipt = { owner: string; key: string }

const isPairKey = matches(/^morvia-pair-[0-9a-f]{32}$/)

const receiptAt = (path: string) => storedFile(path, { name: '双镜头上传回执', parse: parseReceipt, copy: 'same' })

function parseReceipt(text: string): AvatarPairReceipt {
  const receipt: unknown = JSON.parse(text)
  if (!isRecord(receipt) || !isPairKey(receipt.key)) throw new Error('Not a receipt')
  return receipt as AvatarPairReceipt
}

/** The idempotency key of this pair's earlier upload; null without one. */
async function earlierKey(file: ReturnType<typeof receiptAt>, owner: string): Promise<string | null> {
  const receipt = await file.read().catch(() => {
    throw new ToolFailure('上传回执无效')
  })
  if (receipt && receipt.owner !== owner) throw new ToolFailure('上传回执无效')
  return receipt?.key ?? null
}

/** Stores a new key before anything is sent, and returns it. */
async function newReceipt(path: string, file: ReturnType<typeof receiptAt>, owner: string): Promise<string> {
  const receipt: AvatarPairReceipt = { owner, key: `morvia-pair-${newId()}` }
  // Race: fails if another call has just started to upload this pair.
  await createFile(path, JSON.stringify(receipt))
  await file.write(JSON.stringify(receipt)).catch(async error => {
    await file.remove()
    throw error
  })
  return receipt.key
}

const assetOf = (answer: unknown) =>
  isRecord(answer) && answer.status === 'succeeded' && isRecord(answer.asset) ? assetView(answer.asset) : null
const stateOf = (answer: unknown) => (isRecord(answer) ? answer.status : undefined)

type EarlierUpload = { result?: PlainRecord; key?: string }

/**
 * What became of an earlier upload: its result, or the key under which the pair can be sent again. The cloud takes a key
 * once, so a pair that has arrived unnoticed isn't stored twice. After a certain failure, or once the result was deleted,
 * there is neither.
 */
async function lookUp(call: MediaCall, key: string): Promise<EarlierUpload> {
  const answer = await readByKey(call, `/v1/avatar/pairs/by-key/${key}`)
  if (!answer) return { key }
  const asset = assetOf(answer)
  const isDeleted = asset && (await isMissing(call.request('GET', `/v1/assets/${String(asset.id)}/media`)))
  if (isDeleted) return {}
  if (asset) return { result: { asset, reused: true } }
  if (stateOf(answer) === 'failed') return {}
  return { result: { status: stateOf(answer), reused: true, message: '原双镜头上传尚未完成，请稍后查询原请求' } }
}

export type PairUploadOptions = {
  chooseFile: FileChooser
  upload: CloudClient['upload']
  prepareAvatarPair?: CloudClient['prepareAvatarPair']
  releaseAvatarPair?: CloudClient['releaseAvatarPair']
}

/** Lets the user pick two recordings of the same moment, and uploads them once. */
export async function uploadPair(call: MediaCall, options: PairUploadOptions): Promise<PlainRecord> {
  const { chooseFile, upload, prepareAvatarPair, releaseAvatarPair } = options
  if (!prepareAvatarPair || !releaseAvatarPair) throw new ToolFailure('双镜头上传尚未接通')
  const front = await choose(call, chooseFile, 'avatar_front')
  if (front === null) return { cancelled: true }
  const side = await choose(call, chooseFile, 'avatar_side')
  if (side === null) return { cancelled: true }

  const { context, expected } = call
  const { ticket, hashes } = await prepareAvatarPair({ paths: [front, side], expectedSession: expected })
  try {
    call.check()
    const folder = await privateFolder(join(context.home, 'avatar-pair-uploads'))
    const path = join(folder, `${sha256(JSON.stringify(hashes))}.json`)
    const file = receiptAt(path)
    const earlier = await earlierKey(file, context.owner)
    const before = earlier ? await lookUp(call, earlier) : {}
    if (before.result) return before.result
    if (earlier && !before.key) await file.remove()
    const key = before.key ?? (await newReceipt(path, file, context.owner))
    const name = parse(front).name.slice(0, MOST_NAME)
    const sent = { kind: 'avatar', name, pairTicket: ticket, idempotencyKey: key, expectedSession: expected } as const
    const answer = await upload(sent)
    call.check()
    if (isCloudError(answer) && settlementBy(usualSettling, answer.cloudError) === 'refused')
      throw new ToolFailure(answer.cloudError.message, 'UPLOAD_FAILED', answer.cloudError.status)
    if (isCloudError(answer)) return { status: 'unknown', message: '上传回执待确认，再次选择同组素材只查询原请求' }
    const asset = assetOf(answer)
    return asset ? { asset } : { status: stateOf(answer), message: '双镜头上传处理中，请稍后查询原请求' }
  } finally {
    releaseAvatarPair(ticket)
  }
}
