/*
 * Answers what a flow can be built from: fixed facts held here, or lists read from the cloud and
 * cut down to selected members. A section name decides between the two through `sectionTable`,
 * with 'assets' as a special case that joins two requests. Creation projects are read separately,
 * one or all, in the same reduced form.
 */
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { coverTemplates, gradeTemplates } from '#common/workflow-steps/fields.ts'
import { referenceKeys } from '#common/workflow-steps/references.ts'
import { isSection, type SectionRow, sectionTable } from '#common/workflow-steps/sections.ts'
import { MOST_STEPS, stepTypes } from '#common/workflow-steps/table.ts'
import { type MediaCall, membersOf, ToolFailure } from '../media/frame/index.ts'
import { assetView, rules } from './flow.ts'
import { listOf } from './projects.ts'

const [firstKey, ...otherKeys] = referenceKeys

/**
 * The answers for sections without a route, which need no request.
 */
const known: Readonly<Record<string, PlainRecord>> = {
  overview: {
    step_types: stepTypes,
    single_skill: 'morvia-video-creation',
    materials_tool: 'morvia_media_assets',
    unavailable: ['高级数字人当前为售前咨询入口', '麦克风录音已取消'],
    reference_format: `@步骤ID.${firstKey}${otherKeys.map(key => `、.${key}`).join('')}`,
    max_steps: MOST_STEPS,
  },
  cover: { templates: coverTemplates, title_max: 120, source: '既有封面JobInput' },
  grade: { templates: gradeTemplates, source: '既有调色JobInput' },
}

async function listAssets(call: MediaCall) {
  const items = listOf(await call.request('GET', '/v1/assets'))
  const brand = listOf(await call.request('GET', '/v1/brand-assets'))
  const brand_assets = brand.map(each => membersOf(each, ['id', 'asset_id', 'name', 'category', 'revision']))
  return { items: items.map(assetView), brand_assets }
}

/** The available materials and options for flows, by section. */
export async function readCatalog(call: MediaCall, section: unknown = 'overview'): Promise<unknown> {
  // A missing section means 'overview', while an unknown name is refused before any request.
  if (!isSection(section)) throw new ToolFailure('请选择支持的能力目录')
  if (section === 'assets') return listAssets(call)
  const { route, keep, of }: SectionRow = sectionTable[section]
  if (!route) return known[section]
  const answer = await call.request('GET', route)
  if (!keep) return answer
  // Without `of` the answer itself is the record to reduce; with it, the rows are in one of its
  // members.
  if (!of) return membersOf(answer, keep)
  // The first named member that holds an array is used. For names a and b and an answer in which a
  // is null and b a list, the rows of b are returned.
  const lists = of.map(name => (isRecord(answer) ? answer[name] : undefined))
  return { items: listOf(lists.find(Array.isArray)).map(each => membersOf(each, keep)) }
}

const projectView = (project: unknown) =>
  membersOf(project, ['id', 'mode', 'name', 'source_revision', 'source', 'outputs'])

/** One creation project, or all. */
export async function readProjects(call: MediaCall, id: unknown): Promise<unknown> {
  // The id goes through `rules.id` before it becomes part of the route.
  if (id !== undefined) return projectView(await call.request('GET', `/v1/creation/projects/${rules.id(id)}`))
  return { items: listOf(await call.request('GET', '/v1/creation/projects')).map(projectView) }
}
