/*
 * Declares the types of template catalogs and downloads, and reads custom styles and heartfelt
 * answers. Broken styles are dropped one by one, while a broken row in a heartfelt answer fails
 * all of it.
 */
import type {
  CustomStyle,
  LegacyCoverTemplate,
  PackagingTemplate,
  StaticCoverTemplate,
} from '../../creation/templates.ts'
import type { HeartfeltCatalog, HeartfeltEvidence, HeartfeltPreview } from '../../heartfelt/options.ts'
import { listOf, number, optional, type Reader, recordOf, shaped, text, withoutNulls } from './shapes.ts'
import { readItems } from './works.ts'

/** The program itself adds `client_supported`. */
export type PackagingCatalog = {
  schema_version: number
  templates: readonly Omit<PackagingTemplate, 'client_supported'>[]
}

export type CoverTemplates = {
  schema_version: number
  templates: readonly StaticCoverTemplate[]
  legacy_templates?: readonly LegacyCoverTemplate[]
}

/** The download URL of a standard template's package. */
export type TemplateDownload = { template_id: string; content_sha256: string; filename: string; url: string }

export const readCustomStyles = readItems<CustomStyle>(recordOf({ id: text, display_name: text }))

/**
 * The check looks at the music rows in full, but at `recommendations` only as far as its being a
 * record.
 */
export const readHeartfeltCatalog = shaped<HeartfeltCatalog>(
  recordOf({
    music: listOf(recordOf({ id: text, name: text, categories: listOf(text), duration: number })),
    recommendations: recordOf({}),
  }),
)
export const readHeartfeltPreview = shaped<HeartfeltPreview>(
  recordOf({ pages: listOf(recordOf({ image: text, width: number, height: number })) }),
)
/**
 * `optional` lets a null `music` through, so this reader alone could return null where the caller
 * expects a list or nothing.
 */
const evidence = shaped<HeartfeltEvidence>(
  recordOf({ category: text, music: optional(listOf(recordOf({ id: text, music_start: number }))) }),
)
/**
 * Checks first, then strips nulls at any depth into a new object: `{ category: '客户感恩', music: null
 * }` becomes `{ category: '客户感恩' }`.
 */
export const readHeartfeltEvidence: Reader<HeartfeltEvidence> = answer => withoutNulls(evidence(answer))
