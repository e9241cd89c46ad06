import { listOf, recordOf, text } from '#common/cloud/answers/shapes.ts'
import {
  isSocialPlatform,
  type MetadataInput,
  type PlatformMetadata,
  socialPlatforms,
} from '#common/cloud/answers/social.ts'
import { cleanBridgeError, codeOf, Failure, messageOf, statusOf } from '#common/failure.ts'
import { checkPlatformMetadata, joinKeywords, titleFaults } from '../platforms.ts'
import { type Core, definiteSocialFailure } from './core.ts'
import { type DraftField, isLocked, type MetadataDraft, type MetadataRecord, type PublishSnapshot } from './state.ts'

export const copyMetadata = ({ platform, title, summary, keywords }: PlatformMetadata): PlatformMetadata => ({
  platform,
  title,
  summary,
  keywords: [...keywords],
})

const draftOf = (metadata: PlatformMetadata): MetadataDraft => ({
  ...copyMetadata(metadata),
  keywordText: joinKeywords(metadata.keywords),
  dirty: {},
})

/** The draft, with the fields that the user has edited taken over from `edited`. */
function keepingEdits(draft: MetadataDraft, edited: MetadataDraft | undefined): MetadataDraft {
  if (!edited) return draft
  const { title, summary, keywords, keywordText, dirty } = edited
  return {
    ...draft,
    ...(dirty.title && { title }),
    ...(dirty.summary && { summary }),
    ...(dirty.keywords && { keywords: [...keywords], keywordText }),
    dirty: { ...draft.dirty, ...dirty },
  }
}

/** The fields that hold text of the user. One that he has emptied again has nothing to lose. */
const editedFields = ({ title, summary, keywordText, dirty }: MetadataDraft): MetadataDraft['dirty'] => ({
  ...(dirty.title && title && { title: true }),
  ...(dirty.summary && summary && { summary: true }),
  ...(dirty.keywords && keywordText && { keywords: true }),
})
const holdsEdits = (draft: MetadataDraft): boolean => Object.keys(editedFields(draft)).length > 0

type Video = {
  assetId?: string
  /** The title of the cover page, with its topics. */
  initialTitle: string
  /** The narration in effect, and whether the user typed it. */
  narration: string
  isOwn: boolean
}
const noVideo: Video = { initialTitle: '', narration: '', isOwn: false }
const draftKeyOf = ({ assetId, narration, isOwn }: Video) => JSON.stringify([assetId, narration, isOwn])

export type Drafts = ReturnType<typeof createDrafts>

/** The video to be published, and its drafts for each platform. */
export function createDrafts(core: Core) {
  const { registry, read, set } = core
  let video = noVideo
  let pageNarration = ''
  let aiRequests = 0

  /**
   * The stored drafts of this video and narration. Only titles of the user or the AI are stored: the cover page's may
   * still change.
   */
  function record(): MetadataRecord {
    const found = registry.metadata.get(draftKeyOf(video)) ?? {
      status: 'idle',
      error: '',
      drafts: socialPlatforms.map(platform => draftOf({ platform, title: '', summary: '', keywords: [] })),
    }
    registry.metadata.set(draftKeyOf(video), found)
    return found
  }

  /**
   * The draft with the cover page's title, unless the user has typed another, or the platform only accepts the AI's.
   */
  function titled(draft: MetadataDraft): MetadataDraft {
    const title = (video.initialTitle.split(/[\r\n#]/)[0] ?? '').trim()
    const keepsOwn = draft.dirty.title || (draft.title && titleFaults(draft.platform, title).length > 0)
    return keepsOwn ? draft : { ...draft, title }
  }

  /** Shows the drafts: those of the pending publish while there is one. */
  function show(more: Partial<PublishSnapshot> = {}): void {
    if (!core.isLive()) return
    const { pending, contentPlatform, errorAbout } = { ...read(), ...more }
    const drafts = pending ? pending.body.platform_metadata.map(draftOf) : structuredClone(record().drafts).map(titled)
    const tab = drafts.find(({ platform }) => platform === contentPlatform) ?? drafts[0]
    if (!pending && video.assetId) {
      registry.edited.set(video.assetId, drafts.filter(holdsEdits).map(copyMetadata))
    }
    const isMended = drafts.some(draft => draft.platform === errorAbout && checkPlatformMetadata(draft).length === 0)
    set({
      ...more,
      ...(isMended && { error: '' }),
      metadataDrafts: drafts,
      contentPlatform: tab?.platform ?? contentPlatform,
      ...(tab && !pending && { title: tab.title, description: tab.summary }),
    })
  }

  function showRecord(more: Partial<PublishSnapshot> = {}): void {
    const { status, error } = record()
    show({ ...more, metadataStatus: status, metadataError: error })
  }

  /** Drops the answer of a running AI request. Its key is kept, so that the next press looks it up. */
  function invalidateRequest(): void {
    aiRequests++
    if (read().metadataStatus === 'loading') set({ metadataStatus: 'unknown' })
  }

  function ownNarration(assetId: string, ofPage: string): string | undefined {
    if (ofPage && ofPage !== registry.manualNarrationSources.get(assetId)) {
      registry.manualNarrations.delete(assetId)
      registry.manualNarrationSources.delete(assetId)
    }
    return registry.manualNarrations.get(assetId)
  }

  function setAsset(assetId: string | undefined, initialTitle: string, narration = ''): void {
    if (!core.isLive()) return
    pageNarration = narration
    const own = assetId ? ownNarration(assetId, narration) : undefined
    const next = { assetId, initialTitle, narration: own ?? narration, isOwn: own !== undefined }
    if (draftKeyOf(next) === draftKeyOf(video)) {
      if (initialTitle === video.initialTitle) return
      video = next
      // The title under confirmation is outdated; a pending publish is sent again unchanged.
      show(read().pending ? {} : { confirmation: null })
      return
    }
    invalidateRequest()
    const { pending, metadataDrafts, selected } = read()
    const isSame = video.assetId === assetId
    const before = isSame ? metadataDrafts : []
    const chosen = isSame || pending ? undefined : registry.selections.get(assetId ?? '')
    video = next
    // Also for an existing record: deleting one letter may lead back to an earlier narration, whose drafts lack the
    // newer edits.
    record().drafts = record().drafts.map(draft =>
      keepingEdits(
        draft,
        before.find(({ platform }) => platform === draft.platform),
      ),
    )
    showRecord({
      confirmation: null,
      assetChanged: pending !== null && pending.body.asset_id !== assetId,
      narration: video.narration,
      selected: chosen ?? selected,
    })
  }

  if (read().pending) show()

  return {
    video: () => video,
    record,
    show,
    showRecord,
    invalidateRequest,
    setAsset,

    /** Starts an AI request; the returned function tells whether its result is still wanted. */
    beginRequest(): () => boolean {
      const begun = ++aiRequests
      return () => aiRequests === begun
    },

    forget(): void {
      aiRequests++
      video = noVideo
      pageNarration = ''
    },

    narration(text: string): void {
      const { assetId, initialTitle } = video
      if (!core.isLive() || isLocked(read()) || !assetId) return
      if (text === pageNarration) registry.manualNarrations.delete(assetId)
      else registry.manualNarrations.set(assetId, text)
      registry.manualNarrationSources.set(assetId, pageNarration)
      setAsset(assetId, initialTitle, pageNarration)
    },

    contentPlatform(platform: string): void {
      if (isSocialPlatform(platform)) show({ contentPlatform: platform })
    },

    metadataDraft(fields: Partial<Pick<PlatformMetadata, DraftField>>, keywordText?: string): void {
      if (!core.isLive() || isLocked(read())) return
      const { title, summary, keywords } = fields
      const draft = record().drafts.find(({ platform }) => platform === read().contentPlatform)
      if (!draft) return
      if (title !== undefined) Object.assign(draft, { title, dirty: { ...draft.dirty, title: true } })
      if (summary !== undefined) Object.assign(draft, { summary, dirty: { ...draft.dirty, summary: true } })
      if (keywords)
        Object.assign(draft, {
          keywords: [...keywords],
          keywordText: keywordText ?? joinKeywords(keywords),
          dirty: { ...draft.dirty, keywords: true },
        })
      show()
    },
  }
}

const FAILED = 'AI 生成失败，可重新生成或手动填写'

const isResult = recordOf({
  kind: kind => kind === 'social_metadata',
  items: listOf(recordOf({ title: text, summary: text, keywords: listOf(text) })),
})

/** One valid entry for each platform; fails without. */
function checkedItems(result: unknown): PlatformMetadata[] {
  const items = isResult(result) ? (result as { items: PlatformMetadata[] }).items : []
  const fit = socialPlatforms.flatMap(
    platform => items.find(item => item.platform === platform && checkPlatformMetadata(item).length === 0) ?? [],
  )
  if (items.length === socialPlatforms.length && fit.length === items.length) return fit
  const invalid = { status: 422, code: 'SOCIAL_METADATA_INVALID_RESULT' }
  throw new Failure('AI 返回内容不符合平台规则，请手动填写或重新生成', invalid)
}

function afterFailure(error: unknown): Partial<MetadataRecord> {
  const code = codeOf(error)
  const isOpen = code === 'TEXT_REQUEST_PENDING' || code === 'TEXT_REQUEST_UNKNOWN'
  return code === 'TEXT_REQUEST_FAILED' || (definiteSocialFailure(error) && !isOpen)
    ? { status: 'failed', key: undefined, error: cleanBridgeError(error, FAILED) }
    : { status: 'unknown', error: 'AI 生成结果待确认，再次点击将查询同一次请求。可先手动填写。' }
}

/** Has the AI write the drafts, or looks up a request whose answer was lost. */
export async function generateMetadata(core: Core, drafts: Drafts): Promise<void> {
  const { client, read } = core
  const { assetId, narration, isOwn } = drafts.video()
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

  /** Reads the drafts after the wait, because the user may have edited them meanwhile. */
  const filledWith = (result: unknown): Partial<MetadataRecord> => ({
    status: 'ready',
    error: '',
    drafts: checkedItems(result).map((item, place) => keepingEdits(draftOf(item), record.drafts[place])),
  })

  async function lookUp(key: string): Promise<Partial<MetadataRecord>> {
    const found = await client.metadataRequest(key).catch(error => {
      if (codeOf(error) === 'TEXT_REQUEST_FAILED') throw error
      // Without its status: a refused look-up says nothing about the request itself.
      if (statusOf(error) !== 404) throw new Failure(messageOf(error))
    })
    if (!isWanted()) return {}
    if (!found) return filledWith(await client.metadata(record.input ?? body, key))
    if (found.status === 'succeeded' && found.result) return filledWith(found.result)
    if (found.status === 'failed') return { status: 'failed', key: undefined, error: found.error?.message || FAILED }
    return { error: 'AI 请求已受理，结果待确认。再次点击只查询原请求；也可手动填写。' }
  }

  async function ask(): Promise<Partial<MetadataRecord>> {
    const key = core.newKey()
    Object.assign(record, { key, input: body, status: 'unknown', error: '' })
    return filledWith(await client.metadata(body, key))
  }

  // Not when the answer comes: by then the user may have emptied a field to write it himself.
  for (const draft of record.drafts) draft.dirty = editedFields(draft)
  drafts.show({ metadataStatus: 'loading', metadataError: '' })
  const change = await (record.key && record.status === 'unknown' ? lookUp(record.key) : ask()).catch(afterFailure)
  if (!isWanted()) return
  Object.assign(record, change)
  drafts.showRecord()
}
