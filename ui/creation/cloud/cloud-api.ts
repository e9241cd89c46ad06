/*
 * Turns each operation into a method, path and body for `callCloud`, checks or reshapes some of
 * the answers, and sends ids that start with `local-` to this machine instead. Job orders take the
 * longest way: the session is read first, a chosen template then decides path and body, and the
 * order is sent. If the cloud answers that the portrait must be prepared, the desktop bridge makes
 * a new video and the order goes out once more under the same key. Other methods keep no state
 * here, so a key must come from the caller.
 */
import type { DovrelDesktop } from '#common/bridge/index.ts'
import type { BrandImageCategory } from '#common/bridge/records.ts'
import { isHash, isRecord, type PlainRecord, searchedText } from '#common/checks.ts'
import type { CopyVariant, SourceOrder } from '#common/cloud/answers/texts.ts'
import type { CloudBody } from '#common/cloud/contract.ts'
import type { DefaultSettingKey } from '#common/creation/default-settings.ts'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import type { PackagingTemplate } from '#common/creation/templates.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { type CloudCall, CloudCallError } from '#ui/kit/cloud/request.ts'
import { developmentOrigin, getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import type { CoverCatalog } from '../model/media/catalog-cache.ts'
import { parsePackagingTemplateCatalog } from '../model/templates/catalog.ts'
import {
  fetchStaticCoverCatalog,
  parseLegacyCoverTemplates,
  parseStaticCoverCatalog,
} from '../model/templates/cover-catalog.ts'
import { isPackagingTemplateId } from '../model/templates/input-schema.ts'
import {
  buildStandardPackagingApply,
  checkPackagingSelection,
  type StandardPackagingOrder,
} from '../model/templates/standard-requests.ts'
import { signedIn } from './account.ts'
import { assetMedia } from './asset-media.ts'
import { callCloud, deleteOnce, orderLookup } from './call-cloud.ts'
import { localMedia } from './local-media.ts'
import { assetsChanged, uploads } from './uploads.ts'

/**
 * `bridge` is a function that is called again at each use, not once when the sender is made.
 * Passing all three in lets a sender run without the desktop or the cloud.
 */
type JobNeeds = {
  bridge(): Pick<DovrelDesktop, 'getSession' | 'portraitPrepare'>
  call: CloudCall
  packagingTemplates(): Promise<readonly PackagingTemplate[]>
}

type JobOrder = CloudBody<'POST', '/v1/jobs'>
/**
 * Path and body travel as one pair, because an order to a template's own path has another body
 * than one to the jobs.
 */
type Order = { path: '/v1/jobs'; body: JobOrder } | StandardPackagingOrder

/** Orders generation jobs. `key` is the idempotency key, which the caller stores: the same key never orders twice. */
export function createJobSender({ bridge, call, packagingTemplates }: JobNeeds) {
  /** The path and the body of an order: a standard packaging template has a path of its own. */
  async function addressed(body: JobOrder): Promise<Order> {
    const plain = { path: '/v1/jobs', body } as const
    // Returning before the catalog is read spares an order without a template the extra request,
    // and a failing catalog cannot stop it.
    if (body.packaging_template === undefined) return plain
    const { packaging_template: id, packaging_inputs: inputs } = body
    // The catalog is read again for every order with a template, so the choice is checked against
    // the present list. A template that is not available throws here, before anything is sent.
    const template = checkPackagingSelection(await packagingTemplates(), id, inputs)
    // A template without `standard` is still ordered through the jobs, with the body unchanged.
    return template.standard ? buildStandardPackagingApply(template, body) : plain
  }

  /** Beautifies the portrait on this machine and returns the id of the new video. */
  async function preparedPortrait({ reference_id, portrait_config }: PlainRecord): Promise<string> {
    // Gives every way the preparation can fail the same status and code, so callers need to check
    // only one. Called without an error, it yields the fallback message.
    const unfinished = (error?: unknown) => {
      const message = cleanBridgeError(error, '本地人像美化未完成')
      return new CloudCallError({ status: 422, code: 'PORTRAIT_PREPARATION_FAILED', message })
    }
    const prepared = await bridge()
      .portraitPrepare({ assetId: String(reference_id), config: portrait_config })
      .catch(error => {
        throw unfinished(error)
      })
    // An answer that is not a record makes `id` false, which the type check below rejects together
    // with a missing or empty id.
    const id = isRecord(prepared) && prepared.assetId
    if (typeof id !== 'string' || id === '') throw unfinished()
    return id
  }

  return async (
    request: JobOrder,
    key: string,
    onPortraitPreparing?: (preparing: boolean) => void,
  ): Promise<GenerationJob> => {
    // The account is fixed before the first wait. If another one signs in while the catalog is
    // read, the bound `addressed` rejects with `AUTH_SESSION_CHANGED` and no order goes out.
    const account = await signedIn(() => bridge().getSession())
    const own = account.bind({ addressed, preparedPortrait })
    const { path, body } = await own.addressed(request)
    try {
      // The `await` is needed: without it a rejected call would leave the function past the
      // `catch` below, and the portrait would never be prepared.
      return await call('POST', path, body, key)
    } catch (error) {
      const needsPortrait = error instanceof CloudCallError && error.code === 'PORTRAIT_PREP_REQUIRED'
      // Preparation needs both the settings and the source video. With either missing, the cloud's
      // own error goes to the caller unchanged.
      if (!needsPortrait || !request.portrait_config || !request.reference_id) throw error
    }
    onPortraitPreparing?.(true)
    // `finally` reports false after a failure too, so a progress display cannot stay on. The
    // report comes before the second order is sent.
    const portrait = await own.preparedPortrait(request).finally(() => onPortraitPreparing?.(false))
    // This call stands outside the `try`, so a second demand for a portrait reaches the caller
    // instead of starting a loop. The new id is added to the addressed body, which keeps a
    // template order on its own path.
    return call('POST', path, { ...body, portrait_asset_id: portrait }, key)
  }
}

export const packagingTemplates = async () =>
  parsePackagingTemplateCatalog(await callCloud('GET', '/v1/packaging-templates'))

const createJob = createJobSender({ bridge: getDesktopBridge, call: callCloud, packagingTemplates })

/** Query parameters of a search or a list. */
export type Filters = Readonly<Record<string, string | number | boolean | null | undefined>>

/** The filters that are set, as a query string. */
export function queryOf(filters: Filters): '' | `?${string}` {
  // `??` empties only null and undefined, so 0 and false go on as "0" and "false" and are not
  // dropped as unset. Values whose searched text is empty are left out below.
  const texts = Object.entries(filters).map(([name, value]) => [name, searchedText(String(value ?? ''))])
  const query = new URLSearchParams(texts.filter(([, text]) => text !== '')).toString()
  return query === '' ? '' : `?${query}`
}

const coverCatalog = () => fetchStaticCoverCatalog(path => callCloud('GET', path))

/** The cloud API as most screens use it, one method per operation. `key` is an idempotency key. */
export const cloudApi = {
  defaultSettings: () => callCloud('GET', '/v1/me/default-settings'),
  updateDefaultSetting: (expectedRevision: number, category: DefaultSettingKey, value: unknown) =>
    callCloud('PUT', '/v1/me/default-settings', { expected_revision: expectedRevision, category, value }),
  resetDefaultSettings: (expectedRevision: number) =>
    callCloud('POST', '/v1/me/default-settings/reset', { expected_revision: expectedRevision }),
  storageUsage: () => callCloud('GET', '/v1/storage/usage'),

  async templateDownload(templateId: string, contentSha256: string) {
    // Both values go into the URL as they are, so their form is checked before the request.
    if (!isPackagingTemplateId(templateId) || !isHash(contentSha256)) throw new Error('模板身份无效')
    const answer = await callCloud('GET', `/v1/templates/${templateId}/download-info?sha256=${contentSha256}`)
    const { template_id, content_sha256, filename } = answer
    // The answer must repeat the requested id and hash, and the file name must follow from the id:
    // `morvia-news-1` requires `morvia-news-1.zip`. A single mismatch rejects the whole answer.
    if (template_id !== templateId || content_sha256 !== contentSha256 || filename !== `${templateId}.zip`)
      throw new Error('模板下载回执不匹配')
    return answer
  },
  packagingTemplates,
  staticCoverTemplates: async () => parseStaticCoverCatalog(await coverCatalog(), developmentOrigin()),
  async coverCatalog(): Promise<CoverCatalog> {
    // One answer feeds both parsers, so the items and the legacy templates come from the same
    // catalog. Without legacy templates the `legacy` key is absent, not undefined.
    const answer = await coverCatalog()
    const legacy = parseLegacyCoverTemplates(answer, developmentOrigin())
    return { items: parseStaticCoverCatalog(answer, developmentOrigin()), ...(legacy && { legacy }) }
  },
  customStyles: () => callCloud('GET', '/v1/custom-styles'),
  createCustomStyle: (displayName: string, description: string, key: string) =>
    callCloud('POST', '/v1/custom-styles', { display_name: displayName, description }, key),
  speechCapabilities: () => callCloud('GET', '/v1/speech/capabilities'),

  copyStructures: () => callCloud('GET', '/v1/copy/structures'),
  // `provider` is taken out of the order, so it does not reach the cloud even when a caller passes
  // it.
  generateFromSource: ({ provider: _, ...request }: SourceOrder & { provider?: string }) =>
    callCloud('POST', '/v1/copy/generate', request),
  copyHistory: () => callCloud('GET', '/v1/copy/history'),
  saveCopyHistory: (content: string, title = '') => callCloud('POST', '/v1/copy/history', { content, title }),
  deleteCopyHistory: (id: string) => deleteOnce(`/v1/copy/history/${id}`),
  fissionCopyHistory: (id: string, variant: CopyVariant, key: string) =>
    callCloud('POST', `/v1/copy/history/${id}/fission`, { variant }, key),

  libraryIndustries: () => callCloud('GET', '/v1/library/industries'),
  libraryItems: (filters: Filters = {}, favorites = false) =>
    callCloud('GET', `/v1/library/${favorites ? 'favorites' : 'items'}${queryOf(filters)}`),
  libraryDetail: (id: string) => callCloud('GET', `/v1/library/items/${id}`),
  libraryFavorite: (id: string, favorite: boolean) =>
    callCloud('POST', `/v1/library/items/${id}/favorite`, { favorite }),

  mentorProfile: () => callCloud('GET', '/v1/mentor/profile'),
  mentorMemory: () => callCloud('GET', '/v1/mentor/memory'),
  saveMentorMemory: (content: string) => callCloud('PUT', '/v1/mentor/memory', { content }),
  mentorConversations: () => callCloud('GET', '/v1/mentor/conversations'),
  mentorConversation: (id: string) => callCloud('GET', `/v1/mentor/conversations/${id}`),
  createMentorConversation: (personaId: string) =>
    callCloud('POST', '/v1/mentor/conversations', { persona_id: personaId }),
  askMentor: (conversationId: string, text: string, key: string) =>
    callCloud('POST', `/v1/mentor/conversations/${conversationId}/messages`, { text }, key),
  mentorRequest: (key: string) => callCloud('GET', `/v1/mentor/requests/${key}`),

  /** The cloud chooses the text model; `_provider` is only shown until the answer names it. */
  generateText(
    kind: string,
    text: string,
    context = '',
    _provider?: string,
    key?: string,
    useMyContext = kind !== 'title',
  ) {
    // The flag is sent only to switch the context off. `generateText('title', 'x')` sends
    // `use_my_context: false` by default, while other kinds leave the field out unless the caller
    // passes false.
    const body = { kind, text, context, ...(!useMyContext && { use_my_context: false }) }
    return callCloud('POST', '/v1/text/generate', body, key)
  },
  /** Fails with 404 and `TEXT_REQUEST_NOT_FOUND` when the cloud never received it. */
  textRequest: (key: string) => callCloud('GET', `/v1/text/requests/${key}`),

  /** The user's library; materials that are still on this machine come first. */
  async assets(): Promise<LibraryAsset[]> {
    // Both lists are requested at once, and a failure of either rejects the whole call, so a
    // partial library is not returned.
    const [local, own] = await Promise.all([localMedia.listMaterials(), callCloud('GET', '/v1/assets')])
    return [...local, ...own]
  },
  /** Removes a local medium from this machine, and any other one from the cloud. */
  deleteAsset: removeAsset,
  deletePipAsset: removeAsset,
  selectLocal: localMedia.select,
  orderedId: localMedia.orderedId,
  localPreviewBlob: localMedia.previewBlob,
  uploadLocal: localMedia.upload,
  localizeMedia: localMedia.localize,

  brandAssets: () => callCloud('GET', '/v1/brand-assets'),
  async updateBrandAsset(id: string, name: string, category: BrandImageCategory) {
    const item = await callCloud('PUT', `/v1/brand-assets/${id}`, { name, category })
    // Signalled only after the cloud has accepted the change; a failed update rejects on the line
    // before.
    assetsChanged('dovrel-brand-assets-changed')
    return item
  },
  async deleteBrandAsset(id: string) {
    await deleteOnce(`/v1/brand-assets/${id}`)
    assetsChanged('dovrel-brand-assets-changed')
  },
  ...uploads,

  /** Orders one step of a video. */
  create: createJob,
  job: (id: string) => callCloud('GET', `/v1/jobs/${id}`),
  cancel: (id: string) => callCloud('POST', `/v1/jobs/${id}/cancel`),
  jobByKey: (key: string) => orderLookup(callCloud('GET', `/v1/jobs/by-key/${key}`)),
  /** The URL that an asset can be loaded from; brand images and local media come from this machine. */
  media: assetMedia,
}

/**
 * A function declaration is hoisted, which lets `cloudApi` above refer to it while the object is
 * being built.
 */
async function removeAsset(id: string): Promise<void> {
  if (id.startsWith('local-')) await localMedia.remove(id)
  else await deleteOnce(`/v1/assets/${id}`)
}
