/*
 * Turns the cloud's answer about packaging templates into checked entries and prepares them for
 * the chooser. `parsePackagingTemplateCatalog` parses each entry with its input schema, preview
 * and download identity, and works out `client_supported`. `collapsePackagingFamilies` then
 * reduces the revisions to one choice per family, for which it relies on that flag. Malformed data
 * throws, whereas a template that is valid but can't be used stays in the list, marked by its
 * flags.
 */
import { hasOnly, isFilledText, isHash, isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import type { PackagingTemplate, TemplatePreview, TemplateStandard } from '#common/creation/templates.ts'
import {
  BUILTIN_PACKAGING_TEMPLATE_ID,
  builtinPackagingInputSchema,
  effectivePackagingInputSchema,
  isPackagingInputKey,
  isPackagingTemplateId,
  needsInput,
  parsePackagingInputSchema,
} from './input-schema.ts'
import { BUILTIN_TEMPLATE_FAMILY, packagingPreviewName, packagingTemplateFamily } from './template-families.ts'

const BUILTIN_NAME = '利落红'

/**
 * The name has no slash and no dot before the extension, so a path can't leave the folder:
 * './template-previews/a-1.webp' fits, 'template-previews/../a.webp' doesn't.
 */
const ownPreview = /^(?:\.\/|\/static\/)?template-previews\/[a-z0-9-]+\.(?:webp|jpg|png|mp4)$/
const localPreview = /^\/v1\/templates\/[a-z][a-z0-9-]{0,127}\/preview\/(?:poster|video)$/

/** Whether a preview may be loaded from a URL: a shipped file, HTTPS, or a local cloud. */
export function isTemplatePreviewUrl(value: unknown): value is string {
  // `URL` drops tabs and line breaks and reads a backslash as a slash in web addresses. Refusing
  // them first keeps the checked text and the loaded address the same.
  if (!isFilledText(value, 4096) || /[\s\\\0-\x1f\x7f]/.test(value)) return false
  // Shipped files are relative paths, which `URL` can't parse without a base, so they have to be
  // accepted before that.
  if (ownPreview.test(value)) return true
  if (!URL.canParse(value)) return false
  const { protocol, hostname, pathname, username, password } = new URL(value)
  if (username || password) return false
  const isLocal = hostname === '127.0.0.1' || hostname === 'localhost'
  // HTTPS may have any host and path, plain HTTP only a local host with the exact preview path.
  // `hostname` leaves out the port, so a local cloud can use any.
  return protocol === 'https:' || (protocol === 'http:' && isLocal && localPreview.test(pathname))
}

/** The preview of a template, if it has its own. */
export function parseTemplatePreview(value: unknown): TemplatePreview | undefined {
  if (value === undefined) return undefined
  const fits =
    hasOnly(value, ['poster_url', 'video_url']) &&
    isTemplatePreviewUrl(value.poster_url) &&
    (value.video_url === undefined || isTemplatePreviewUrl(value.video_url))
  if (!fits) throw new Error('网感包装模板预览异常')
  return value as TemplatePreview
}

function parseStandard(value: unknown, id: string): TemplateStandard | undefined {
  if (value === undefined) return undefined
  // The path has to contain the entry's own id, so a template can't refer to the download of
  // another one.
  const fits =
    hasOnly(value, ['schema_version', 'content_sha256', 'download_path']) &&
    value.schema_version === 1 &&
    isHash(value.content_sha256) &&
    value.download_path === `/v1/templates/${id}/download`
  if (!fits) throw new Error('标准包装模板身份无效')
  return value as TemplateStandard
}

const malformed = () => new Error('网感包装模板目录响应异常')

/**
 * The copy turns holes of a sparse array into undefined. `every` would skip them in the original,
 * and they would pass as texts.
 */
const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && [...value].every(text => typeof text === 'string')

/**
 * Duplicates are refused here, because `parseTemplate` compares the number of keys with the number
 * of schema fields.
 */
const isKeyList = (value: unknown): value is string[] =>
  isTextList(value) && value.every(isPackagingInputKey) && new Set(value).size === value.length

/** Additional checks of the built-in template. */
const fitsBuiltin = ({ id, version, name, supported_aspects: aspects, requires_speech: speech }: PlainRecord) =>
  id !== BUILTIN_PACKAGING_TEMPLATE_ID ||
  (version === 1 && name === BUILTIN_NAME && isTextList(aspects) && aspects.includes('9:16') && speech === true)

function parseTemplate(entry: unknown): PackagingTemplate {
  if (!isRecord(entry)) throw malformed()
  const { id, version, name, available, supported_aspects, requires_speech, summary, supported_inputs: inputs } = entry
  const fits =
    isPackagingTemplateId(id) &&
    isWhole(version, 1) &&
    isFilledText(name, Number.POSITIVE_INFINITY) &&
    typeof available === 'boolean' &&
    isTextList(supported_aspects) &&
    typeof requires_speech === 'boolean' &&
    typeof summary === 'string' &&
    fitsBuiltin(entry) &&
    (inputs === undefined || isKeyList(inputs))
  if (!fits) throw malformed()

  // The built-in schema steps in only for version 1 and only if the entry brings none. A schema in
  // the entry is always parsed, and an invalid one isn't replaced by the built-in.
  const builtin = version === 1 ? builtinPackagingInputSchema(id) : undefined
  const schema = entry.input_schema === undefined ? builtin : parsePackagingInputSchema(entry.input_schema)
  // The order doesn't matter: fields a, b match inputs b, a, but not a alone. Without a schema
  // there is nothing to compare, and the template ends up as not supported.
  if (schema && inputs) {
    const sameKeys = schema.fields.length === inputs.length && schema.fields.every(({ key }) => inputs.includes(key))
    if (!sameKeys) throw malformed()
  }
  const preview = parseTemplatePreview(entry.preview)
  const standard = parseStandard(entry.standard, id)
  // The result is built key by key, so unknown keys of the entry are dropped. `client_supported`
  // is computed afresh and never read from the entry. It needs a schema and a list of inputs,
  // though the built-in template may do without the list.
  return {
    id,
    version,
    name,
    available,
    supported_aspects,
    requires_speech,
    summary,
    ...(inputs && { supported_inputs: inputs }),
    ...(schema && { input_schema: schema }),
    client_supported: schema !== undefined && (inputs !== undefined || id === BUILTIN_PACKAGING_TEMPLATE_ID),
    ...(preview && { preview }),
    ...(standard && { standard }),
  }
}

/** Parses the catalogue of packaging templates. One invalid entry refuses the whole answer. Accepts its own output. */
export function parsePackagingTemplateCatalog(answer: unknown): PackagingTemplate[] {
  if (!isRecord(answer) || answer.schema_version !== 1 || !Array.isArray(answer.templates)) throw malformed()
  const templates = [...answer.templates].map(parseTemplate)
  // Ids have to be unique, since the map in `collapsePackagingFamilies` would keep just the last
  // of two.
  if (new Set(templates.map(({ id }) => id)).size < templates.length) throw malformed()
  return templates
}

/** Whether a template can be applied to a vertical talking-head video. */
export const isUsablePackagingTemplate = (template: PackagingTemplate | undefined): template is PackagingTemplate =>
  template?.available === true &&
  template.client_supported !== false &&
  template.supported_aspects.includes('9:16') &&
  template.requires_speech === true &&
  effectivePackagingInputSchema(template) !== undefined

/** The URLs of a template's preview. `base` is the path of shipped ones. */
export function templatePreviewSources(
  { id, preview }: Pick<PackagingTemplate, 'id' | 'preview'>,
  base = './',
): TemplatePreview | undefined {
  // A preview of the template's own is checked again, as the argument needn't come from the
  // parser. A bad one throws and doesn't fall back to the shipped files.
  if (preview) return parseTemplatePreview(preview)
  const name = packagingPreviewName(id)
  const file = `${base}template-previews/${name}`
  return name === undefined ? undefined : { poster_url: `${file}.webp`, video_url: `${file}.mp4` }
}

/** Whether the chosen template is this one or another revision of it. */
export const isSameTemplateChoice = ({ id }: Pick<PackagingTemplate, 'id'>, chosen: string | undefined) =>
  id === chosen || (chosen !== undefined && packagingTemplateFamily(id)?.includes(chosen) === true)

/** Reduces the revisions of each template to the newest usable one, at the position of the first. */
export function collapsePackagingFamilies(templates: readonly PackagingTemplate[]): PackagingTemplate[] {
  const byId = new Map(templates.map(template => [template.id, template]))
  const newest = (family: readonly string[]) => {
    // Revisions that the catalogue lacks are left out. The family's order counts as oldest to
    // newest, not the order of the catalogue.
    const revisions = family.flatMap(id => byId.get(id) ?? [])
    // With revisions 1, 2 and 3 of which 3 is unusable, 2 is chosen. If none is usable, 3 stays,
    // so that the template remains visible.
    return revisions.findLast(isUsablePackagingTemplate) ?? revisions.at(-1)
  }
  // Families are compared by reference, so `packagingTemplateFamily` has to return the same array
  // for each member, or a family would show up more than once.
  const seen = new Set<readonly string[]>()
  const choices = templates.flatMap(template => {
    const family = packagingTemplateFamily(template.id)
    // A template without a family stands for itself and keeps its place.
    if (!family) return template
    if (seen.has(family)) return []
    seen.add(family)
    const choice = newest(family) ?? template
    return family === BUILTIN_TEMPLATE_FAMILY ? { ...choice, name: BUILTIN_NAME } : choice
  })
  // Templates are applied without inputs, so one with required inputs can't be chosen.
  return choices.map(template =>
    effectivePackagingInputSchema(template)?.fields.some(needsInput)
      ? { ...template, client_supported: false }
      : template,
  )
}
