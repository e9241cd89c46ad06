import type { SessionScope } from '#common/account.ts'
import type { UploadKind } from '#common/bridge/records.ts'
import type { PlainRecord } from '#common/checks.ts'
import { noteCloudTime } from '#common/cloud/time.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import type { PlatformPortraitFilters, PortraitLookRequest } from '#common/creation/persons.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { CloudCallError } from '#ui/kit/cloud/request.ts'
import { parseDirectorResult, type TextRequestRecord } from '../model/form/director.ts'
import type { CreationJobBody, PromptIntent } from '../model/form/intents.ts'
import { worksPageUrl } from '../model/works/works.ts'
import { callCloud } from './call-cloud.ts'
import { cloudApi, queryOf } from './cloud-api.ts'

const { localizeMedia, media } = cloudApi

/** An answer with the ids of uploaded media replaced by their local ones. */
export const localized = async <Value>(answer: Promise<Value>): Promise<Value> => localizeMedia(await answer)

const withUrl = async (asset: LibraryAsset) => ({ ...asset, url: (await media(asset.id)).url })

async function textRecord(key: string): Promise<TextRequestRecord> {
  try {
    return await callCloud('GET', `/v1/text/requests/${key}`)
  } catch (error) {
    if (error instanceof CloudCallError && error.status === 404) return { status: 'not_found' }
    throw error
  }
}

const putProject = (project: CreationProject, changes: Partial<Pick<CreationProject, 'name' | 'draft'>>) =>
  callCloud('PUT', `/v1/creation/projects/${project.id}`, { expected_version: project.version, ...changes })

/** Projects, video models, planned scripts and the people who appear, one method per operation. */
export const creationApi = {
  importReferenceLink: async (url: string) =>
    withUrl(await callCloud('POST', '/v1/reference-video/from-link', { url })),

  director: (request: PlainRecord, key: string) =>
    localized(
      callCloud('POST', '/v1/text/generate', { kind: 'commerce_director', text: JSON.stringify(request) }, key),
    ),
  /** The state of the director's script that was requested under this key. */
  async directorResult(key: string) {
    const [visual, script] = await Promise.all([textRecord(`${key}-visual`), textRecord(`${key}-script`)])
    return localizeMedia(parseDirectorResult(key, visual, script))
  },

  portraitCatalog: () => localized(callCloud('GET', '/v1/commerce/portraits')),
  platformPortraits: ({ page, search, gender, country, age }: PlatformPortraitFilters) =>
    callCloud('GET', `/v1/commerce/platform-portraits${queryOf({ page, search, gender, country, age })}`),
  platformPortrait: (id: string) => callCloud('GET', `/v1/commerce/platform-portraits/${id}`),
  /** Idempotent by `id`: a repeated call returns the existing record. So does `createPortrait`. */
  createPortraitGroup: (id: string, name: string) => callCloud('POST', '/v1/commerce/portrait-groups', { id, name }),
  portraitGroup: (id: string) => callCloud('GET', `/v1/commerce/portrait-groups/${id}`),
  createPortrait: (look: PortraitLookRequest) => localized(callCloud('POST', '/v1/commerce/portraits', look)),
  portrait: (id: string) => localized(callCloud('GET', `/v1/commerce/portraits/${id}`)),

  /** Asks for the cloud's present time, which every page of works carries. */
  learnTime: async () => noteCloudTime((await callCloud('GET', worksPageUrl(0))).server_time),

  catalog: () => callCloud('GET', '/v1/creation/models'),

  projects: () => callCloud('GET', '/v1/creation/projects'),
  project: (id: string) => callCloud('GET', `/v1/creation/projects/${id}`),
  complete: (id: string) => callCloud('POST', `/v1/creation/projects/${id}/complete`),
  create: (mode: CreationMode, id: string, name?: string) =>
    callCloud('POST', '/v1/creation/projects', { id, mode, ...(name && { name }) }),
  save: (project: CreationProject, draft: PlainRecord, name = project.name) => putProject(project, { draft, name }),
  rename: (project: CreationProject, name: string) => putProject(project, { name }),
  /** Makes an asset the video that the project's effects, cover and publishing work on. */
  confirm: (project: CreationProject, assetId: string) =>
    callCloud('POST', `/v1/creation/projects/${project.id}/source`, {
      expected_version: project.version,
      asset_id: assetId,
    }),

  quote: (order: CreationJobBody) => callCloud('POST', '/v1/creation/quote', order),
  generate: (order: CreationJobBody, key: string) => callCloud('POST', '/v1/creation/jobs', order, key),
  prompt: (wish: PromptIntent['body'], key: string) => callCloud('POST', '/v1/creation/prompt', wish, key),

  /** Keeps a file on this machine; it is uploaded with the first request that uses it. */
  upload: async (kind: UploadKind, file: File, expectedSession?: SessionScope) =>
    withUrl(await cloudApi.selectLocal(kind, file.name, file, expectedSession)),
}
