/*
 * Builds the frozen request of a media step. mediaRequest checks the ids, takes the route from
 * addressOf and lets the builder of the step's type make the body. Builders that work in a project
 * call projectFor first and copy its id into the body, mostly with its source revision; some
 * orders also carry the catalog version of a fresh quote. Building has effects of its own: it
 * sends requests to the cloud, may prepare a portrait and can set the step's project_id.
 */
import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { CloudBody } from '#common/cloud/contract.ts'
import { captionRecipes } from '#common/creation/effects.ts'
import type { StepType } from '#common/workflow-steps/table.ts'
import type { PortraitService } from '../../portrait/index.ts'
import { COMMERCE_PROMPT, chooseVideo, type MediaCall, recordOf, ToolFailure } from '../media/frame/index.ts'
import { addressOf, type FlowStep, type FrozenRequest, rules, type Work } from './flow.ts'
import { listOf, projectFor, readAsset, withSource } from './projects.ts'

/** The fields that must contain ids, whether from an agent or an earlier step. */
const idFields = [
  ...['reference_id', 'audio_id', 'source_id', 'voice_id', 'bgm_id', 'material_id', 'custom_style_id'],
  ...['analysis_job_id', 'parent_job_id', 'operation_id', 'reference_job_id'],
]

/**
 * Input is spread over these, so they fill just the members it lacks: { count: 3 } keeps the
 * aspect 9:16, while an explicit null replaces a default.
 */
const remixDefaults = {
  mode: 'oral',
  source_id: null,
  voice_id: null,
  text: '',
  material_ids: [],
  count: 1,
  aspect: '9:16',
  trim_pauses: false,
}

/** The price revision of the order: an outdated one is refused. */
async function catalogVersion(
  call: MediaCall,
  path: '/v1/creation/quote' | '/v1/avatar/image/quote' | '/v1/photo-edit/quote',
  body: PlainRecord,
): Promise<PlainRecord> {
  // Of the quote's answer, only the version is used; it goes into the order as
  // expected_catalog_version.
  const { catalog_version } = recordOf(await call.request('POST', path, body as CloudBody<'POST', typeof path>))
  return { expected_catalog_version: catalog_version }
}

type Building = {
  work: Work
  step: FlowStep
  /** The input with resolved references. */
  input: PlainRecord
  /** The input without the members that are part of the path. */
  rest: PlainRecord
  /**
   * May be absent; an effects step with a portrait_config then fails with PORTRAIT_UNAVAILABLE.
   */
  portraitPrepare?: PortraitService['prepare']
}
type Builder = (building: Building) => PlainRecord | Promise<PlainRecord>

/** The members of the project that its jobs send. */
const inProject = ({ id, source_revision }: PlainRecord) => ({ project_id: id, source_revision })

const unavailable = () => new ToolFailure('此创作模式当前没有可用模型', 'MODEL_UNAVAILABLE')
const NOT_SUPPORTED = '模型不支持所选画质、画幅或时长'

const video: Builder = async ({ work, step, input }) => {
  const { call } = work
  const { scenes, models } = recordOf(await call.request('GET', '/v1/creation/models'))
  if (input.params !== undefined && !isRecord(input.params)) throw new ToolFailure('视频流程参数无效')
  // Empty choices become undefined, so that chooseVideo sees them as not made.
  const wish = {
    mode: input.mode || undefined,
    model_id: input.model_id || undefined,
    materials: input.materials ?? undefined,
    params: recordOf(input.params),
  }
  const { mode, model, materials, params, isCommerce } = chooseVideo(
    { scenes: listOf(scenes), models: listOf(models) },
    wish,
    rules,
    { mode: unavailable, model: unavailable, values: NOT_SUPPORTED, ratio: NOT_SUPPORTED, duration: NOT_SUPPORTED },
  )
  // Follows chooseVideo because it needs the chosen mode. An unsupported wish thus fails before
  // projectFor is called.
  const project = await projectFor(work, step, input, mode)
  // Input comes first so that the settled mode, model, params and materials override what was
  // asked for. The quote below gets this same body, so it covers what is ordered.
  const body = {
    ...input,
    prompt: isCommerce ? COMMERCE_PROMPT : input.prompt,
    mode,
    model_id: model.id,
    params,
    materials,
    storyboard_mode: input.storyboard_mode || 'single',
    shots: input.shots ?? [],
    ...inProject(project),
  }
  return { ...body, ...(await catalogVersion(call, '/v1/creation/quote', body)) }
}

const avatar: Builder = async ({ work, step, input }) => {
  const { call } = work
  const project = await projectFor(work, step, input, 'digital')
  const body = { kind: 'avatar', ...input, ...inProject(project) }
  const { reference_id, audio_id, avatar_resolution } = input
  // The quote is requested just for a photo; with any other kind of reference the body goes out
  // without a catalog version.
  if ((await readAsset(call, reference_id)).kind !== 'photo') return body
  const order = { reference_id, audio_id, resolution: avatar_resolution || '720P' }
  return { ...body, ...(await catalogVersion(call, '/v1/avatar/image/quote', order)) }
}

const imageEdit: Builder = async ({ work, input }) => {
  const body = { kind: 'outfit', ...input }
  return { ...body, ...(await catalogVersion(work.call, '/v1/photo-edit/quote', body)) }
}

/** A job on a project's video, which becomes the project's current one. */
const onProjectVideo: Builder = async ({ work, step, input }) => {
  const project = await projectFor(work, step, input, 'live')
  // With remix set to true the project is used as it stands; otherwise withSource supplies the
  // project whose id and revision are sent.
  const current = input.remix === true ? project : await withSource(work.call, project, input.reference_id)
  return { kind: step.type, ...input, ...inProject(current) }
}

const effects: Builder = async building => {
  const { work, input, portraitPrepare } = building
  const body = await onProjectVideo(building)
  const { portrait_config: config, big_text, packaging_template, style, custom_style_id } = input
  if (config) {
    if (!portraitPrepare) throw new ToolFailure('本机人像美化尚未接通', 'PORTRAIT_UNAVAILABLE')
    // Runs inside the call's during, and the returned id is checked before it joins the body,
    // since it comes from the portrait service and not from the input.
    const prepared = await work.call.during(() => portraitPrepare({ assetId: input.reference_id, config }))
    body.portrait_asset_id = rules.id(prepared.assetId)
  }
  // Any packaging template, custom style or the style 'mg' rules out the recipe. Otherwise
  // big_text alone is enough, and the last caption recipe overrides members of the same name in
  // the body.
  const hasPlainCaptions = big_text && !packaging_template && style !== 'mg' && !custom_style_id
  return hasPlainCaptions ? { ...body, ...captionRecipes.at(-1) } : body
}

const remix: Builder = async ({ work, step, input }) => {
  const project = await projectFor(work, step, input, 'live')
  return { ...remixDefaults, ...input, ...inProject(project) }
}

/**
 * Sends the project's id without its source revision, unlike the jobs that use inProject.
 */
const analysis: Builder = async ({ work, step, input }) => {
  const { id } = await projectFor(work, step, input, 'live')
  return { ...input, project_id: id }
}

/** A changed or repeated remix stays in the original's project. */
const afterRemix: Builder = ({ work, step, input, rest }) => {
  // The parent is sought by job id within this flow. If no step here holds that job, project_id
  // becomes null. It is recorded on the step and not added to the body.
  const parent = work.flow.steps.find(({ job }) => job?.job_id === input.parent_job_id)
  step.project_id = parent?.project_id ?? null
  return rest
}

const asGiven: Builder = ({ rest }) => rest

/**
 * A type without an entry falls back to asGiven, which sends the input minus the members already
 * used in the path.
 */
const builders: Readonly<Partial<Record<StepType, Builder>>> = {
  // Names its members one by one, so anything else in the input is left out of the body.
  text: ({ input: { kind, text, context } }) => ({ kind: kind || 'copy', text, context: context || '' }),
  voice: ({ input }) => ({ kind: 'voice', ...input }),
  avatar,
  video,
  image_edit: imageEdit,
  effects,
  cover: onProjectVideo,
  subtitles: onProjectVideo,
  timeline: onProjectVideo,
  remix,
  analyze: analysis,
  transcribe: analysis,
  remix_script: analysis,
  remix_adjust: afterRemix,
  remix_retry: afterRemix,
}

/** The request of a media step, from an input with resolved references. */
export async function mediaRequest(
  work: Work,
  step: FlowStep,
  input: PlainRecord,
  portraitPrepare?: PortraitService['prepare'],
): Promise<FrozenRequest> {
  // Ids taken from earlier steps are known only once references are resolved, hence the check at
  // this point. Empty ones are skipped.
  for (const field of idFields) if (input[field]) rules.id(input[field])
  const { method, route, rest } = addressOf(step.type, input)
  const build = builders[step.type] ?? asGiven
  return { method, route, body: await build({ work, step, input, rest, portraitPrepare }) }
}
