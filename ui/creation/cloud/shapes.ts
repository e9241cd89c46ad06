/*
 * Tests the cloud's answers about projects and models for the members relied on, and fills in
 * those a project may lack. `soundProjects` passes its rows through `soundProject`, so a listed
 * project gets the same defaults as a single one.
 */
import { isRecord } from '#common/checks.ts'
import { number, optional, recordOf, shaped, soundRows, text } from '#common/cloud/answers/shapes.ts'
import type { ModelCatalog } from '#common/creation/models.ts'
import type { CreationProject } from '#common/creation/projects.ts'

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

/**
 * A null `source` passes and an absent one doesn't: null says that there is none, while absence
 * says nothing about it.
 */
const isWhole = (row: unknown) =>
  isRecord(row) && row.source !== undefined && Number.isFinite(row.source_revision) && Array.isArray(row.outputs)

/** A listed project that doesn't tell its videos is left out: it would pass for one without any. */
export const soundProjects = (rows: unknown) =>
  soundRows(rows, row => projectShape(row) && isWhole(row)).map(soundProject)

export function soundCatalog(answer: unknown): ModelCatalog {
  const catalog = shaped<ModelCatalog>(isRecord)(answer)
  return { ...catalog, models: soundRows(catalog.models, hasId), scenes: soundRows(catalog.scenes, hasId) }
}
