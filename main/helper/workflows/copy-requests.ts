/*
 * Checks the input of the copy steps and turns it into the request to send, and builds the path of
 * a library search. copyRequest validates first, then takes the method and route from addressOf
 * and the body from the builder of the step's type. Both validate and libraryQuery walk through
 * ordered tables of rules and throw the sentence of the first one violated. libraryQuery stands
 * apart from the steps: it takes a raw query and returns a path without a body.
 */
import { hasControlCharacters, hasOnly, isFilledText, isId, isWhole, type PlainRecord } from '#common/checks.ts'
import { structures } from '#common/workflow-steps/fields.ts'
import { isCopyReference } from '#common/workflow-steps/references.ts'
import type { StepType } from '#common/workflow-steps/table.ts'
import { ToolFailure } from '../media/frame/index.ts'
import { addressOf, type FrozenRequest } from './flow.ts'

/** The steps that search, write and save texts. They send the same requests as the copy screens. */
const copySteps = [
  ...(['library_source', 'discovery_search', 'extract', 'source_copy'] as const),
  ...(['persona_save', 'copy_save', 'copy_fission'] as const),
]
export type CopyStep = (typeof copySteps)[number]
export const isCopyStep = (type: StepType): type is CopyStep => copySteps.some(each => each === type)

const isKeyword = (value: unknown) => isFilledText(value, 100) && !hasControlCharacters(value)
const BAD_KEYWORD = '请输入1至100字搜索关键词'

/**
 * The length limit counts the text as given, while parsing ignores surrounding blanks. URL.parse
 * returns null for an unreadable link instead of throwing, so such a link is simply refused.
 */
function isPublicLink(value: unknown): boolean {
  const url = typeof value === 'string' && value.length <= 4096 ? URL.parse(value.trim()) : null
  return url !== null && ['http:', 'https:'].includes(url.protocol) && !url.username && !url.password
}

type Rule = readonly [field: string, fits: (value: unknown) => boolean, sentence: string]
const ids = ['source_id', 'persona_id', 'record_id', 'after_id']

/** The order in which violations are reported. */
const rules: readonly Rule[] = [
  ...ids.map(field => [field, isId, '文案、人设或搜索编号无效'] as const),
  ['source_version', value => isWhole(value, 1), '来源版本无效'],
  ['source_kind', value => value === 'library' || value === 'extraction', '请选择行业库或已提取的原文'],
  ['action', value => value === 'rewrite' || value === 'structured', '请选择仿写或结构创作'],
  ['structure_type', value => structures.some(each => each === value), '请选择现有的五种文案结构'],
  ['variant', value => isWhole(value, 1, 3), '文案裂变角度须为1、2或3'],
  ['keyword', isKeyword, BAD_KEYWORD],
  ['refresh', value => typeof value === 'boolean', '搜索刷新选项无效'],
  ['description', value => isFilledText(value, 1000) && !value.includes('\0'), '请提供不超过1000字的真实人设'],
  ['text', value => isFilledText(value, 12_000), '文案须为1至12000字'],
  ['title', value => typeof value === 'string' && value.length <= 160, '历史文案标题不能超过160字'],
  ['url', isPublicLink, '请提供要提取的作品分享链接'],
]

/** Fails with the first violated rule. References exist only until the earlier steps have succeeded. */
export function validate(type: CopyStep, input: PlainRecord, { allowReferences }: { allowReferences: boolean }): void {
  for (const [field, fits, sentence] of rules) {
    // An absent, null or empty field passes, so these rules judge values and don't demand
    // presence. False and 0 aren't replaced by '' and still reach their rule.
    const value = input[field] ?? ''
    if (value !== '' && !(allowReferences && isCopyReference(value)) && !fits(value)) throw new ToolFailure(sentence)
  }
  // Presence counts here, not the value: with a rewrite, even an empty structure_type is refused,
  // although the loop above lets it pass.
  if (type === 'source_copy' && input.action === 'rewrite' && Object.hasOwn(input, 'structure_type'))
    throw new ToolFailure('仿写不接受结构类型')
}

const queryRules: readonly Rule[] = [
  ['industry_id', value => typeof value === 'string' && /^[a-z][a-z-]{0,39}$/.test(value), '请从行业目录选择行业'],
  ['keyword_scope', value => value === 'all' || value === 'title', '搜索范围无效'],
  ['opc', value => typeof value === 'boolean', '搜索筛选无效'],
  ['favorites', value => typeof value === 'boolean', '搜索筛选无效'],
  ['limit', value => isWhole(value, 1, 100), '每页须为1至100条'],
  ['offset', value => isWhole(value, 0, 10_000), '分页位置无效'],
]
/**
 * The keyword is permitted here but has no entry in queryRules, because libraryQuery checks it
 * separately and accepts an empty one.
 */
const queryFields = [...queryRules.map(([field]) => field), 'keyword']

/** The path of a search in the industry library. */
export function libraryQuery(query: unknown) {
  if (!hasOnly(query, queryFields)) throw new ToolFailure('行业文案搜索参数无效')
  const { keyword = null } = query
  if (keyword !== null && keyword !== '' && !isKeyword(keyword)) throw new ToolFailure(BAD_KEYWORD)
  for (const [field, fits, sentence] of queryRules) {
    // Unlike in validate, an empty string isn't taken as absent: an empty industry_id is tested
    // and refused.
    const value = query[field] ?? null
    if (value !== null && !fits(value)) throw new ToolFailure(sentence)
  }
  const parameters = new URLSearchParams()
  // False and 0 are kept. For example, { favorites: true, opc: false, offset: 0 } gives
  // /v1/library/favorites?opc=false&offset=0, since favorites selects the path and isn't sent as a
  // parameter.
  for (const [name, value] of Object.entries(query))
    if (name !== 'favorites' && value !== undefined && value !== null && value !== '')
      parameters.set(name, String(value))
  const path = query.favorites === true ? '/v1/library/favorites' : '/v1/library/items'
  return parameters.size > 0 ? (`${path}?${String(parameters)}` as const) : path
}

const trimmed = (value: unknown) => String(value).trim()

/**
 * The record type demands a builder for each copy step, so a type added to copySteps without one
 * doesn't compile.
 */
const bodies: Readonly<Record<CopyStep, (input: PlainRecord) => PlainRecord>> = {
  // Not sent, because it is a GET: the answer is checked against it.
  library_source: input => input,
  discovery_search: ({ keyword, refresh, after_id }) => ({
    keyword: trimmed(keyword),
    sort: 'default',
    origin: 'desktop',
    refresh: refresh || false,
    ...(after_id ? { after_id } : {}),
  }),
  extract: ({ url }) => ({ url: trimmed(url), language: 'auto', origin: 'desktop' }),
  source_copy: input => input,
  persona_save: ({ description }) => ({ description: trimmed(description) }),
  // The text is sent untrimmed as content. findSaved recognises a saved copy by exactly equal
  // content, so altering the text here affects that lookup.
  copy_save: ({ text, title }) => ({ content: text, title: title || '' }),
  copy_fission: ({ variant }) => ({ variant }),
}

/** The request of a copy step, from an input with resolved references. */
export function copyRequest(type: CopyStep, input: PlainRecord): FrozenRequest {
  // References must be resolved by now, so a value that still looks like one has to satisfy its
  // field's rule like any other.
  validate(type, input, { allowReferences: false })
  const { method, route } = addressOf(type, input)
  return { method, route, body: bodies[type](input) }
}
