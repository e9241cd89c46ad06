import { isHash, isId, isRecord, type PlainRecord } from '#common/checks.ts'
import type { CloudBody } from '#common/cloud/contract.ts'
import { isNormalizedPortraitConfig } from '#common/creation/portrait.ts'
import type { PackagingInputSchema, PackagingInputs, PackagingTemplate } from '#common/creation/templates.ts'
import { Failure } from '#common/failure.ts'
import { isUsablePackagingTemplate } from './catalog.ts'
import { builtinPackagingInputSchema, effectivePackagingInputSchema, isPackagingTemplateId } from './input-schema.ts'
import { validateFilledPackagingInputs, validatePackagingInputs } from './inputs.ts'

/** The fields of an effects request for its packaging template. */
export function buildPackagingFields(
  id: string,
  inputs: unknown,
  schema: PackagingInputSchema | undefined = builtinPackagingInputSchema(id),
): { packaging_template: string; packaging_inputs: PackagingInputs } {
  if (!isPackagingTemplateId(id) || !schema) throw new Error('所选网感包装模板暂不可用，请重新选择')
  return { packaging_template: id, packaging_inputs: validateFilledPackagingInputs(inputs, schema) }
}

/** The template with this id. Fails when it can't be used any more. */
export function requireUsablePackagingTemplate(catalog: readonly PackagingTemplate[], id: unknown): PackagingTemplate {
  const template = isPackagingTemplateId(id) ? catalog.find(entry => entry.id === id) : undefined
  if (!isUsablePackagingTemplate(template)) throw new Error('所选网感包装模板暂不可用，草稿已保留，请稍后重新查询')
  return template
}

/** The same, with its inputs validated. */
export function checkPackagingSelection(
  catalog: readonly PackagingTemplate[],
  id: unknown,
  inputs: unknown = {},
): PackagingTemplate {
  const template = requireUsablePackagingTemplate(catalog, id)
  validatePackagingInputs(inputs, effectivePackagingInputSchema(template))
  return template
}

/** The fields of an effects request that are allowed with a standard template. */
const STANDARD_APPLY_ACCEPTED_KEYS = new Set([
  ...['kind', 'reference_id', 'packaging_template', 'packaging_inputs', 'big_text', 'expected_sha256'],
  ...['bgm_id', 'bgm_volume', 'music_enabled', 'project_id', 'source_revision', 'portrait_config', 'portrait_asset_id'],
])
const copied = ['bgm_id', 'bgm_volume', 'project_id', 'source_revision', 'portrait_config', 'portrait_asset_id']

type ApplyPath = `/v1/templates/${string}/apply`
export type StandardPackagingApply = CloudBody<'POST', ApplyPath>
/** The request for a standard template, which has a path of its own. */
export type StandardPackagingOrder = { path: ApplyPath; body: StandardPackagingApply }

/** Converts an effects request to the request for a standard template. */
export function buildStandardPackagingApply(
  { id, standard }: PackagingTemplate,
  body: PlainRecord,
): StandardPackagingOrder {
  if (!standard || body.kind !== 'effects' || !isId(body.reference_id)) throw new Error('标准包装需要口播原片')
  // Without a hash the template was chosen before it became a package. The status ends the order, which isn't sent.
  if (body.expected_sha256 !== standard.content_sha256)
    throw new Failure('所选模板已更新，请重新选择后生成', { status: 409 })
  if (body.portrait_config !== undefined && !isNormalizedPortraitConfig(body.portrait_config))
    throw new Error('人像美化参数无效')
  if (body.big_text !== undefined && body.big_text !== false) throw new Error('标准模板的花字由模板规则生成')
  if (Object.entries(body).some(([name, value]) => value !== undefined && !STANDARD_APPLY_ACCEPTED_KEYS.has(name)))
    throw new Error('标准模板已有完整包装，请取消叠加的旧特效设置')
  return {
    path: `/v1/templates/${id}/apply`,
    body: {
      reference_id: body.reference_id,
      expected_sha256: standard.content_sha256,
      music_enabled: Boolean(body.music_enabled ?? body.bgm_id),
      ...Object.fromEntries(copied.filter(name => body[name] !== undefined).map(name => [name, body[name]])),
    },
  }
}

/** The manifest of a job's template package; undefined for an unknown format. */
export function standardManifest(snapshot: unknown): PlainRecord | undefined {
  const pack = isRecord(snapshot) ? snapshot.standard_package : undefined
  const manifest = isRecord(pack) ? pack.manifest : undefined
  const known = isRecord(manifest) && manifest.schema === 'morvia.template-package' && manifest.schema_version === 1
  return known ? manifest : undefined
}

/** Whether a job belongs to a request. An effects request may be answered by a job of kind `standard_packaging`. */
export function jobMatchesRequest(job: unknown, body: unknown, kind: string): boolean {
  if (!isRecord(job)) return false
  if (job.kind === kind) return true
  if (kind !== 'effects' || job.kind !== 'standard_packaging' || !isRecord(body) || !isRecord(job.snapshot))
    return false
  const { snapshot } = job
  const manifest = standardManifest(snapshot)
  // Earlier versions sent orders without a hash with that of the package, and stored them without it.
  const { expected_sha256: hash = snapshot.expected_sha256 } = body
  return (
    manifest !== undefined &&
    manifest.template_id === body.packaging_template &&
    isHash(hash) &&
    hash === manifest.content_sha256 &&
    hash === snapshot.expected_sha256 &&
    ['reference_id', 'project_id', 'source_revision'].every(name => snapshot[name] === body[name])
  )
}
