import type { SessionScope } from '#common/account.ts'
import { bytesOfBase64 } from '#common/base64.ts'
import type { DovrelDesktop } from '#common/bridge/index.ts'
import { isFilledText, isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import { messageOf, statusOf, withoutTransportPrefix } from '#common/failure.ts'
import type { HostMessage, LocalPicture } from '#common/posters/frame.ts'
import type { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { unwrapCloudResult } from '#ui/kit/cloud/request.ts'

const MOST_PICTURES = 10
const LONGEST_NAME = 160
const MOST_BYTES = 10 * 1024 * 1024
const LONGEST_ADDRESS = 14_680_064
const LONGEST_ID = 80

export type AnswerNeeds = {
  bridge(): Partial<Pick<DovrelDesktop, 'poster'>>
  /** The account that was signed in when the poster page was created; null when signed out. */
  account: SessionScope | null
  /** Local media, which are uploaded only when a request needs them. */
  media: Pick<typeof cloudApi, 'selectLocal' | 'media' | 'uploadLocal'>
}

function pictureOf(item: unknown): File {
  const { name, dataUrl } = isRecord(item) ? item : ({} as PlainRecord)
  if (!isFilledText(name, LONGEST_NAME) || typeof dataUrl !== 'string' || dataUrl.length > LONGEST_ADDRESS)
    throw new Error('图片素材无效')
  const [, type, text] = /^data:(image\/(?:png|jpeg|webp));base64,([A-Za-z0-9+/]*={0,2})$/.exec(dataUrl) ?? []
  if (type === undefined || text === undefined) throw new Error('请选择PNG、JPG或WebP图片')
  const size = Math.floor((text.replace(/=+$/, '').length * 3) / 4)
  if (size === 0 || size > MOST_BYTES) throw new Error('每张图片需在10MB以内')
  return new File([bytesOfBase64(text)], name, { type })
}

/** Adds the pictures that the page has read to the local media; rejects the whole list if one is invalid. */
async function selectLocal(
  { account, media }: AnswerNeeds,
  { role, items, max_files, multiple }: PlainRecord,
): Promise<LocalPicture | { items: LocalPicture[] } | undefined> {
  if (!account) throw new Error('请先登录')
  const limit = isWhole(max_files, Number.MIN_SAFE_INTEGER) ? Math.min(MOST_PICTURES, Math.max(1, max_files)) : 1
  if (!Array.isArray(items) || items.length > limit) throw new Error(`最多选择${limit}张图片`)
  const records: LocalPicture[] = []
  for (const file of items.map(pictureOf)) {
    const { id } = await media.selectLocal('reference_image', file.name, file, account)
    const { asset, url } = await media.media(id)
    records.push({ ...(asset as LocalPicture), url, role: String(role) })
  }
  return multiple === true ? { items: records } : records[0]
}

async function answer(needs: AnswerNeeds, args: PlainRecord): Promise<unknown> {
  const { poster } = needs.bridge()
  if (!poster) throw new Error('请更新桌面客户端后使用海报获客')
  if (args.action === 'select_local') return selectLocal(needs, args)
  if (args.action === 'resolve_local') return needs.media.uploadLocal(args.body)
  return unwrapCloudResult(await poster(args))
}

/** Answers a request of the poster page; null for one without a valid id, as the page couldn't match the answer. */
export async function responseTo(needs: AnswerNeeds, { id, args }: PlainRecord): Promise<HostMessage | null> {
  if (typeof id !== 'string' || id.length > LONGEST_ID) return null
  try {
    return { type: 'response', id, value: await answer(needs, isRecord(args) ? args : {}) }
  } catch (error) {
    const status = statusOf(error)
    const message = withoutTransportPrefix(messageOf(error)) || '海报请求失败'
    return { type: 'response', id, error: message, ...(status !== 0 && { status }) }
  }
}
