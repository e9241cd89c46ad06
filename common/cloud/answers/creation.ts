import { isRecord } from '../../checks.ts'
import type { ModelCatalog } from '../../creation/models.ts'
import type { CreationProject } from '../../creation/projects.ts'
import { checkedRows, number, optional, recordOf, shaped, text } from './shapes.ts'

const hasId = recordOf({ id: text })
const projectShape = recordOf({
  id: text,
  mode: text,
  version: number,
  draft: optional(isRecord),
  source: optional(hasId),
})

export function readProject(answer: unknown): CreationProject {
  const project = shaped<CreationProject>(projectShape)(answer)
  const outputs = checkedRows<CreationProject['outputs'][number]>(project.outputs ?? [], recordOf({ asset: hasId }))
  return { ...project, name: project.name ?? '', source: project.source ?? null, draft: project.draft ?? {}, outputs }
}

const isWhole = (row: unknown) =>
  isRecord(row) && row.source !== undefined && Number.isFinite(row.source_revision) && Array.isArray(row.outputs)

/** A listed project that doesn't tell its videos is left out: it would pass for one without any. */
export const readProjects = (rows: unknown): CreationProject[] =>
  checkedRows(rows, row => projectShape(row) && isWhole(row)).map(readProject)

export function readModels(answer: unknown): ModelCatalog {
  const catalog = shaped<ModelCatalog>(isRecord)(answer)
  return { ...catalog, models: checkedRows(catalog.models, hasId), scenes: checkedRows(catalog.scenes, hasId) }
}

/** The version of the price list that an order is paid by. */
export type Quote = { catalog_version: number }
