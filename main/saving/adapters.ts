import { accountScope, type SessionScope, type SnapshotSource } from '#common/account.ts'
import type { MyContextDocument, SaveOutcome } from '#common/bridge/records.ts'
import { isCloudError } from '#common/cloud/exchange.ts'
import { codeOf, Failure } from '#common/failure.ts'
import { MAX_MODEL_PICTURE_BYTES, MAX_MODEL_PICTURE_SIDE, pictureMediaTypes, pictureType } from '#common/pictures.ts'
import { pictureSize } from '#platform/node/index.ts'
import type { DesktopShell, Window } from '#platform/shell/index.ts'
import { requestOf } from '../cloud/account-caller.ts'
import type { CloudClient } from '../cloud/index.ts'
import type { MyContextStore } from '../my-context.ts'
import { decodeMedia, suggestedName } from '../program/policy.ts'
import type { Saving } from './saving.ts'

const MOST_BRAND_IMAGE_BYTES = 10 * 1024 * 1024
const MOST_POSTER_BYTES = 80 * 1024 * 1024

type Dialogs = { shell: Pick<DesktopShell, 'openDialog' | 'message'>; window(): Window | null }

const videos = { name: '视频', extensions: ['mp4', 'mov'] }
const sounds = { name: '音频', extensions: ['wav', 'mp3', 'm4a', 'aac', 'flac'] }
const pictures = { name: '图片', extensions: ['jpg', 'jpeg', 'png'] }

const materialFilters = new Map([
  ...['avatar_front', 'avatar_side', 'reference_video', 'avatar', 'pip_video', 'live_video'].map(
    kind => [kind, videos] as const,
  ),
  ...['voice', 'voice_source', 'music'].map(kind => [kind, sounds] as const),
])
const pairTitles = new Map([
  ['avatar_front', '选择同步拍摄的正面视频'],
  ['avatar_side', '选择同步拍摄的侧面视频'],
])

/** Opens a file dialog for the material that a generation needs; null when cancelled. */
export async function chooseMaterial({ shell, window }: Dialogs, kind: string): Promise<string | null> {
  const pairTitle = pairTitles.get(kind)
  // A browser's file dialog shows no title, and two of them follow each other: swapped recordings would be paid for.
  if (pairTitle) await shell.message(window(), { message: pairTitle })
  const [path] = await shell.openDialog(window(), {
    title: pairTitle ?? '选择生成参考素材',
    filters: [materialFilters.get(kind) ?? pictures],
  })
  return path ?? null
}

/** One picture, or with `multiple` a list of them in the order of the modules; null when cancelled. */
export async function choosePosterImages(
  { shell, window }: Dialogs,
  { multiple = false }: { multiple?: boolean } = {},
): Promise<string | string[] | null> {
  const title = multiple ? '选择按模块排列的详情图片' : '选择海报图片素材'
  const paths = await shell.openDialog(window(), { title, multiple, filters: [pictures] })
  return paths.length === 0 ? null : multiple ? paths : (paths[0] ?? null)
}

/** The shortest side of a picture that is scaled down for a model: the small print of a long one stays readable. */
const READABLE_SIDE = 1000

type BrandImages = { saving: Pick<Saving, 'readDownloadBytes'>; shell: Pick<DesktopShell, 'recode'> }

/** A brand image as Base64 with its media type, for a model: scaled down if the model would refuse it. */
export async function readBrandImage(
  { saving, shell }: BrandImages,
  address: string,
): Promise<{ mediaType: string; data: string }> {
  const bytes = Buffer.from(await saving.readDownloadBytes(address, MOST_BRAND_IMAGE_BYTES))
  const type = pictureType(bytes)
  if (!type) throw new Error('图片资产格式无效')
  const smaller = await scaledForModel(bytes, shell).catch(() => null)
  if (smaller) return { mediaType: pictureMediaTypes.jpg, data: Buffer.from(smaller).toString('base64') }
  return { mediaType: pictureMediaTypes[type], data: bytes.toString('base64') }
}

/** Null where the picture fits as it is, or can't be scaled. */
async function scaledForModel(bytes: Buffer, { recode }: BrandImages['shell']): Promise<Uint8Array | null> {
  const part = async (at: number, length: number) => bytes.subarray(at, at + length)
  const size = await pictureSize({ size: bytes.length, bytes: part })
  if (!size) return null
  const [shortest, longest] = [Math.min(size.width, size.height), Math.max(size.width, size.height)]
  if (bytes.length <= MAX_MODEL_PICTURE_BYTES && longest <= MAX_MODEL_PICTURE_SIDE) return null
  const fit = Math.min(longest * Math.min(1, READABLE_SIDE / shortest), MAX_MODEL_PICTURE_SIDE)
  const picture = await recode(bytes, { fit, type: 'jpeg', quality: 0.85 })
  return picture?.bytes ?? null
}

/** The business context for the agent host, with the account's brand images, or null where these can't be read. */
export async function readContext(
  store: Pick<MyContextStore, 'read'>,
  { request }: Pick<CloudClient, 'request'>,
): Promise<MyContextDocument & { brandAssets: unknown[] | null }> {
  const context = await store.read()
  const answer = await request(requestOf('GET', '/v1/brand-assets')).catch(() => null)
  const items = isCloudError(answer) ? null : (answer as { items?: unknown[] } | null)?.items
  return { ...context, brandAssets: items ?? null }
}

const zipSignature = Buffer.from('PK\x03\x04', 'latin1')

function decodePoster(name: string, dataUrl: unknown): Buffer {
  if (!/\.(png|jpg|zip)$/i.test(name)) throw new Error('海报文件格式无效')
  const isArchive = /\.zip$/i.test(name)
  const [, archive] = /^data:application\/zip;base64,([\s\S]*)$/.exec(isArchive ? String(dataUrl) : '') ?? []
  const bytes = archive === undefined ? decodeMedia(dataUrl) : Buffer.from(archive, 'base64')
  if (bytes.length > MOST_POSTER_BYTES || (isArchive && !bytes.subarray(0, 4).equals(zipSignature)))
    throw new Error('海报文件过大或格式无效')
  return bytes
}

const denials: readonly unknown[] = ['EACCES', 'EPERM', 'EROFS']

/** Replaces errors of the file system by a sentence for the user; `otherwise` is for all but missing permissions. */
export const notWritten =
  (otherwise: string) =>
  (cause: unknown): never => {
    const code = codeOf(cause)
    if (code === undefined) throw cause
    throw new Failure(denials.includes(code) ? '保存位置无写入权限，请选择其他位置' : otherwise, { cause })
  }

type PosterExport = {
  saving: Pick<Saving, 'saveTarget' | 'checkDownloadSession' | 'writeSavedMedia' | 'addOpenedPath'>
  snapshot: SnapshotSource
}

/** Saves a finished poster, or an archive of several, for the account that asked for it. */
export async function exportPoster(
  { saving, snapshot }: PosterExport,
  { name, dataUrl }: { name: unknown; dataUrl: unknown },
  expected: SessionScope,
): Promise<SaveOutcome> {
  const fileName = suggestedName(name)
  const bytes = decodePoster(fileName, dataUrl)
  const account = accountScope(snapshot, '登录账号已变化', expected)
  const target = await saving.saveTarget({ suggestedName: fileName })
  if (target.canceled) return { canceled: true }
  saving.checkDownloadSession(target)
  account.check()
  await saving.writeSavedMedia(target.filePath, bytes).catch(notWritten('海报保存失败，请检查磁盘空间后重试'))
  saving.addOpenedPath(target.filePath)
  return { canceled: false, path: target.filePath }
}
