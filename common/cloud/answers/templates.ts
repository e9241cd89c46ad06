import type {
  CustomStyle,
  LegacyCoverTemplate,
  PackagingTemplate,
  StaticCoverTemplate,
} from '../../creation/templates.ts'
import { recordOf, text } from './shapes.ts'
import { readItems } from './works.ts'

/** `client_supported` is for the program to say. */
export type PackagingCatalog = {
  schema_version: number
  templates: readonly Omit<PackagingTemplate, 'client_supported'>[]
}

export type CoverTemplates = {
  schema_version: number
  templates: readonly StaticCoverTemplate[]
  legacy_templates?: readonly LegacyCoverTemplate[]
}

/** Where the package of a standard template is loaded from. */
export type TemplateDownload = { template_id: string; content_sha256: string; filename: string; url: string }

export const readCustomStyles = readItems<CustomStyle>(recordOf({ id: text, display_name: text }))
