import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { GenerationJob, JobLookup } from '#common/creation/jobs.ts'
import type { ModelCatalog } from '#common/creation/models.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { number, optional, recordOf, type Shape, shaped, soundRows, text } from '#ui/kit/cloud/answers.ts'
import type { LibraryAsset, Listed } from './records.ts'

/** What the creation clients ask of the cloud's answers, for `.then`: what screens read without looking. */

export const assetShape = recordOf({ id: text, kind: text, name: text, duration: optional(number) })
export const soundAsset = shaped<LibraryAsset>(assetShape)
export const soundAssets = (rows: unknown) => soundRows<LibraryAsset>(rows, assetShape)

/** An answer whose `items` are rows of this shape. */
export const soundItems =
  <Item>(shape: Shape) =>
  (answer: unknown): Listed<Item> => {
    const listed = shaped<PlainRecord>(isRecord)(answer)
    return { ...listed, items: soundRows<Item>(listed.items, shape) }
  }

const jobShape = recordOf({
  id: text,
  status: text,
  snapshot: optional(isRecord),
  progress: optional(recordOf({ label: optional(text), percent: optional(number) })),
})

export function soundJob(answer: unknown): GenerationJob {
  const job = shaped<GenerationJob>(jobShape)(answer)
  return { ...job, snapshot: job.snapshot ?? {} }
}

export const soundLookup = (answer: unknown): JobLookup =>
  isRecord(answer) && answer.status === 'unknown' ? { status: 'unknown' } : soundJob(answer)

const hasId = recordOf({ id: text })
const projectShape = recordOf({
  id: text,
  mode: text,
  version: number,
  draft: optional(isRecord),
  source: optional(hasId),
})

export function soundProject(answer: unknown): CreationProject {
  const project = shaped<CreationProject>(projectShape)(answer)
  const outputs = soundRows<CreationProject['outputs'][number]>(project.outputs ?? [], recordOf({ asset: hasId }))
  return { ...project, name: project.name ?? '', source: project.source ?? null, draft: project.draft ?? {}, outputs }
}

const isWhole = (row: unknown) =>
  isRecord(row) && row.source !== undefined && Number.isFinite(row.source_revision) && Array.isArray(row.outputs)

/** A listed project that doesn't tell its videos is left out: it would pass for one without any. */
export const soundProjects = (rows: unknown) =>
  soundRows(rows, row => projectShape(row) && isWhole(row)).map(soundProject)

export function soundCatalog(answer: unknown): ModelCatalog {
  const catalog = shaped<ModelCatalog>(isRecord)(answer)
  return { ...catalog, models: soundRows(catalog.models, hasId), scenes: soundRows(catalog.scenes, hasId) }
}
