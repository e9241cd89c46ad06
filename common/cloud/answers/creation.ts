/*
 * Turns the cloud's answers about projects, models, portraits and remix jobs into the types that
 * the program works with. Each reader first checks the outer record, then filters lists row by row
 * or fills in missing members. Shapes name just the members that are checked; the others are
 * carried along by the spread.
 */
import { isRecord } from '../../checks.ts'
import type { ModelCatalog } from '../../creation/models.ts'
import type {
  PlatformPortrait,
  PlatformPortraitLook,
  PlatformPortraitPage,
  PortraitCatalog,
  PortraitGroup,
  PortraitItem,
} from '../../creation/persons.ts'
import type { CreationProject } from '../../creation/projects.ts'
import type { RemixJob } from '../../creation/remix.ts'
import { checkedRows, flag, listOf, number, optional, recordOf, shaped, text, withoutNulls } from './shapes.ts'

const hasId = recordOf({ id: text })
const projectShape = recordOf({
  id: text,
  mode: text,
  version: number,
  draft: optional(isRecord),
  source: optional(hasId),
})

/**
 * An answer with only id, mode and version gets an empty name, a null source, an empty draft and
 * no outputs, so callers needn't test for missing members.
 */
export function readProject(answer: unknown): CreationProject {
  const project = shaped<CreationProject>(projectShape)(answer)
  // An output without an asset id is dropped, and the project stays.
  const outputs = checkedRows<CreationProject['outputs'][number]>(project.outputs ?? [], recordOf({ asset: hasId }))
  return { ...project, name: project.name ?? '', source: project.source ?? null, draft: project.draft ?? {}, outputs }
}

/**
 * Stricter than the project shape, and needed before `readProject`, which would turn missing
 * outputs into an empty list. A null `source` passes, since only undefined counts as absent.
 */
const isWhole = (row: unknown) =>
  isRecord(row) && row.source !== undefined && Number.isFinite(row.source_revision) && Array.isArray(row.outputs)

/** Rows without `outputs` are dropped: such a project would look like one without any videos. */
export const readProjects = (rows: unknown): CreationProject[] =>
  checkedRows(rows, row => projectShape(row) && isWhole(row)).map(readProject)

/**
 * Models and scenes are filtered separately, so an entry without an id costs only itself.
 */
export function readModels(answer: unknown): ModelCatalog {
  const catalog = withoutNulls(shaped<ModelCatalog>(isRecord)(answer))
  return { ...catalog, models: checkedRows(catalog.models, hasId), scenes: checkedRows(catalog.scenes, hasId) }
}

/** The version of the price list that the order refers to. */
export type Quote = { catalog_version: number }

const groupShape = recordOf({ id: text, name: text, status: text, qr_data_url: optional(text) })
const itemShape = recordOf({ id: text, group_id: text, asset_id: text, name: text, status: text })
const presetShape = recordOf({ id: text, name: text, group_name: optional(text), url: optional(text) })

export const readPortraitGroup = shaped<PortraitGroup>(groupShape)
export const readPortrait = shaped<PortraitItem>(itemShape)

/**
 * Only `presets` may be missing, in which case it becomes an empty list; `groups` and `items` have
 * no such default.
 */
export function readPortraits(answer: unknown): PortraitCatalog {
  const catalog = shaped<PortraitCatalog>(isRecord)(answer)
  return {
    ...catalog,
    groups: checkedRows(catalog.groups, groupShape),
    items: checkedRows(catalog.items, itemShape),
    presets: checkedRows(catalog.presets ?? [], presetShape),
  }
}

const lookShape = recordOf({ id: text, name: text, look: text, url: text })
/**
 * Asks only for a list here; `readPlatformPage` checks the single looks.
 */
const personShape = recordOf({ id: text, name: text, images: Array.isArray })

/**
 * Filters twice: first the persons, then the looks of each, and a person left without looks is
 * dropped. `total` and `has_more` stay as sent, so a page can hold fewer items than the cloud
 * counted, or none although more follow.
 */
export function readPlatformPage(answer: unknown): PlatformPortraitPage {
  const page = shaped<PlatformPortraitPage>(recordOf({ total: number, has_more: flag }))(answer)
  const items = checkedRows<PlatformPortrait>(page.items, personShape)
    .map(person => ({ ...person, images: checkedRows<PlatformPortraitLook>(person.images, lookShape) }))
    .filter(({ images }) => images.length > 0)
  return { ...page, items }
}

export const readPlatformLook = shaped<Pick<PlatformPortraitLook, 'id' | 'name' | 'url'>>(
  recordOf({ id: text, name: text, url: text }),
)

const shotShape = recordOf({ start: number, end: number, asset_id: text, source_start: number, source_end: number })
const candidateShape = recordOf({
  id: text,
  status: text,
  asset: optional(recordOf({ id: text, duration: number })),
  plan: optional(recordOf({ shots: listOf(shotShape) })),
})
/**
 * The nested lists belong to the check of the job itself, unlike the portrait lists, which are
 * filtered afterwards.
 */
const jobShape = recordOf({
  id: text,
  status: text,
  text: optional(text),
  candidates: optional(listOf(candidateShape)),
  sound_mapping: optional(listOf(recordOf({ start: number, end: number, source_start: number }))),
  materials: optional(listOf(recordOf({ asset_id: text, description: optional(text) }))),
})

/**
 * A job with only id and status gets an empty text, a count of 0 and no candidates. Missing
 * `sound_mapping` and `materials` stay missing, so callers must allow for that.
 */
export function readRemixJob(answer: unknown): RemixJob {
  const job = shaped<RemixJob>(jobShape)(answer)
  return { ...job, text: job.text ?? '', requested_count: job.requested_count ?? 0, candidates: job.candidates ?? [] }
}
export const readRemixCapability = shaped<{ available: boolean; reason?: string }>(recordOf({ available: flag }))
export const readRemixScript = shaped<{ text: string }>(recordOf({ text }))
