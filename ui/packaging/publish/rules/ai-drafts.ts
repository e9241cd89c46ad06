/*
 * Has one AI request write the drafts for all platforms, and remembers that request so that a lost
 * answer can be looked up instead of paid for by a second one. Both the new request and the lookup
 * end in a change to the record, and so does a failure. The change is applied only if the run is
 * still wanted after the wait.
 */
import { listOf, recordOf, text } from '#common/cloud/answers/shapes.ts'
import { type MetadataInput, type PlatformMetadata, socialPlatforms } from '#common/cloud/answers/social.ts'
import { cleanBridgeError, codeOf, Failure, statusOf } from '#common/failure.ts'
import { checkPlatformMetadata } from '../social/platforms.ts'
import { type Core, definiteSocialFailure } from './core.ts'
import { type Drafts, draftOf, keepingEdits } from './drafts.ts'
import type { MetadataRecord } from './registry.ts'

const FAILED = 'AI 生成失败，可重新生成或手动填写'

/**
 * Tests the shape only; platforms and limits are left to checkedItems.
 */
const isResult = recordOf({
  kind: kind => kind === 'social_metadata',
  items: listOf(recordOf({ title: text, summary: text, keywords: listOf(text) })),
})

/** One entry for each platform, each fit to be published. */
function checkedItems(result: unknown): PlatformMetadata[] {
  // A result of the wrong shape counts as an empty list and so ends in the Failure below.
  const items = isResult(result) ? (result as { items: PlatformMetadata[] }).items : []
  // Follows the order of socialPlatforms, not that of the answer, because filledWith pairs items
  // with stored drafts by place.
  const fit = socialPlatforms.flatMap(
    platform => items.find(item => item.platform === platform && checkPlatformMetadata(item).length === 0) ?? [],
  )
  // Accepts all or nothing: with four platforms, a fifth item, an unfit one or a platform named
  // twice rejects the whole answer.
  if (items.length === socialPlatforms.length && fit.length === items.length) return fit
  const invalid = { status: 422, code: 'SOCIAL_METADATA_INVALID_RESULT' }
  throw new Failure('AI 返回内容不符合平台规则，请手动填写或重新生成', invalid)
}

/**
 * Decides what the next click does. A definite failure drops the key, so a new request is sent;
 * otherwise the key stays with the status 'unknown', and the same request is looked up.
 */
function afterFailure(error: unknown): Partial<MetadataRecord> {
  const code = codeOf(error)
  const isOpen = code === 'TEXT_REQUEST_PENDING' || code === 'TEXT_REQUEST_UNKNOWN'
  return code === 'TEXT_REQUEST_FAILED' || (definiteSocialFailure(error) && !isOpen)
    ? { status: 'failed', key: undefined, error: cleanBridgeError(error, FAILED) }
    : { status: 'unknown', error: 'AI 生成结果待确认，再次点击将查询同一次请求。可先手动填写。' }
}

/** Has the AI write the drafts, or looks up the request whose answer never came. */
export async function generateMetadata(core: Core, drafts: Drafts): Promise<void> {
  const { client, read } = core
  const { assetId, narration, isOwn } = drafts.video()
  // The drafts must not change under a publish that is pending or being confirmed.
  const isFree = () => read().open && !read().pending && !read().confirmation
  if (!core.isLive() || !isFree() || !assetId || read().metadataStatus === 'loading') return

  const record = drafts.record()
  const checks = [core.begin(), drafts.beginRequest(), isFree]
  const isWanted = () => checks.every(holds => holds())
  const body: MetadataInput = {
    asset_id: assetId,
    ...(isOwn && narration.trim() !== '' && { script: narration }),
    platforms: [...socialPlatforms],
  }

  /** The drafts are read after the wait: the user may have edited them meanwhile. */
  const filledWith = (result: unknown): Partial<MetadataRecord> => ({
    status: 'ready',
    error: '',
    drafts: checkedItems(result).map((item, place) => keepingEdits(draftOf(item), record.drafts[place])),
  })

  // A 404 means that the cloud doesn't know the key, so the request is sent again with the same
  // key and the input recorded for it. Other errors go to afterFailure.
  async function lookUp(key: string): Promise<Partial<MetadataRecord>> {
    const found = await client.metadataRequest(key).catch(error => {
      if (statusOf(error) !== 404) throw error
    })
    if (!isWanted()) return {}
    if (!found) return filledWith(await client.metadata(record.input ?? body, key))
    if (found.status === 'succeeded' && found.result) return filledWith(found.result)
    if (found.status === 'failed') return { status: 'failed', key: undefined, error: found.error?.message || FAILED }
    // Leaves key and status alone, so the next click looks up the same request again.
    return { error: 'AI 请求已受理，结果待确认。再次点击只查询原请求；也可手动填写。' }
  }

  async function ask(): Promise<Partial<MetadataRecord>> {
    const key = core.newKey()
    // Stored before the call: if the answer is lost, lookUp needs this key and input.
    Object.assign(record, { key, input: body, status: 'unknown', error: '' })
    return filledWith(await client.metadata(body, key))
  }

  core.set({ metadataStatus: 'loading', metadataError: '' })
  const change = await (record.key && record.status === 'unknown' ? lookUp(record.key) : ask()).catch(afterFailure)
  if (!isWanted()) return
  Object.assign(record, change)
  drafts.showRecord()
}
