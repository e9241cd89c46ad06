/*
 * Builds a plan of video and photo-edit tasks that can be ordered later. `prepare` checks the
 * fields of the tasks, then drafts, quotes and keys them one after another, and stores the plan
 * once the last has succeeded. Drafting a video creates a project in the cloud and fills it in,
 * while a photo edit is drafted without a request. `quoted` is also used by `generate`, which
 * quotes a stored plan again just before ordering.
 */
import { isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import type { CloudBody } from '#common/cloud/contract.ts'
import { MOST_EDIT_TEXT, MOST_TASKS, type VideoCatalog, videoCatalog } from '../catalog.ts'
import {
  type ChoiceFailures,
  COMMERCE_PROMPT,
  chooseVideo,
  type MediaCall,
  membersOf,
  newId,
  ToolFailure,
  type VideoChoice,
} from '../frame/index.ts'
import { assetView, filledText, invalidReceipt, rules } from '../rules.ts'
import { type MediaPlan, type MediaPlanTask, plans, planView } from './records.ts'

const MOST_PROMPT = 3072
const MOST_SEED = 2_147_483_647

/**
 * A parameter added here is passed on for videos and, through `videoKeys`, refused for photos.
 * `taskKeys` must name it as well, or `rules.record` refuses the task.
 */
const paramKeys = ['resolution', 'duration', 'ratio', 'audio', 'seed'] as const

const failures: ChoiceFailures = {
  mode: () => new ToolFailure('不支持的生成模式'),
  model: () => new ToolFailure('当前场景没有所选可用模型', 'MODEL_UNAVAILABLE'),
  values: '画质、时长或声音参数无效',
  ratio: '模型不支持此画幅',
  duration: '模型不支持此单段时长',
}

/** The materials in the creation screens' format: pictures, and the reference video. */
async function materialsOf(call: MediaCall, { materials }: VideoChoice) {
  const refs: PlainRecord[] = []
  let video: PlainRecord | null = null
  for (const { asset_id, role } of materials) {
    const link = await call.request('GET', `/v1/assets/${asset_id}/media`)
    const asset = assetView(isRecord(link) ? link.asset : undefined)
    // `refs` keeps the order of the materials, each with its role; the reference video goes into
    // its own field and has no role there.
    if (role === 'reference_video') video = asset
    else refs.push({ ...asset, role })
  }
  return { refs, video }
}

/** The values for the form of the creation screens, so that the project opens filled in. */
function formOf(flat: PlainRecord, { isCommerce }: VideoChoice, commerce: PlainRecord): PlainRecord {
  // These videos have a placeholder prompt, which isn't the user's text.
  const { intent, prompt, shots, ...shared } = flat
  // Entries that aren't records are dropped before numbering, so [a, null, b] becomes `shot-1` and
  // `shot-2`. A shot's own `id` wins over the number. This affects the form; the order's body gets
  // the shots as given.
  const list = Array.isArray(shots) ? shots.filter(isRecord) : []
  return {
    ...shared,
    ...(isCommerce ? { commerce } : { intent, prompt }),
    ...(list.length > 0 && { shots: list.map((shot, index) => ({ id: `shot-${index + 1}`, ...shot })) }),
  }
}

/** Validates a video task and creates its project. */
async function videoTask(call: MediaCall, task: PlainRecord, catalog: VideoCatalog): Promise<TaskDraft> {
  if (['reference_id', 'edit_target', 'material_id', 'system_material_id'].some(key => task[key] !== undefined))
    throw new ToolFailure('视频任务不能携带图片编辑字段')
  // Copies just the given keys, because `chooseVideo` spreads them over the defaults and an
  // undefined value would replace one.
  const given = paramKeys.filter(key => task[key] !== undefined)
  const params = Object.fromEntries(given.map(key => [key, task[key]]))
  const choice = chooseVideo(catalog, { ...task, params }, rules, failures)
  const { mode, isCommerce, model, capabilities } = choice
  // `chooseVideo` passes the seed through unchecked, so its range is tested here.
  if (task.seed !== undefined && !isWhole(task.seed, 0, MOST_SEED)) throw new ToolFailure('随机种子无效')
  const { commerce = {}, storyboard_mode = 'single', shots = [] } = task
  // In other modes `commerce` is neither checked nor passed on.
  if (isCommerce && !isRecord(commerce)) throw new ToolFailure('生成参数无效')
  // The model can lower the limit but not raise it: a `promptLimit` of 2000 gives 2000, while 5000
  // or none gives 3072.
  const longest = Math.min(MOST_PROMPT, Number(capabilities.promptLimit ?? MOST_PROMPT))
  const prompt = isCommerce ? COMMERCE_PROMPT : filledText(task.prompt, longest)
  const name = task.name === undefined ? '生意帮手视频' : filledText(task.name, 160)

  // The first write to the cloud. The checks above come before it, so a value they refuse creates
  // no project.
  const wanted = { id: newId(), mode, name }
  const created = await call.request('POST', '/v1/creation/projects', wanted)
  const project = isRecord(created) ? created : {}
  // The id from the answer is used from here on, not the one sent; an answer without a valid id
  // stops the task.
  const projectId = rules.id(project.id)
  // This body is what gets quoted and later ordered. The draft further down fills the project's
  // screens from the same choice, so a change to one usually concerns the other.
  const body: PlainRecord = {
    ...(isCommerce && { commerce }),
    project_id: projectId,
    source_revision: project.source_revision,
    mode,
    model_id: model.id,
    prompt,
    params: choice.params,
    materials: choice.materials,
    storyboard_mode,
    shots,
  }

  // The seed is taken out because the screens get it as text, with '' for none: 0 becomes '0'. The
  // order keeps the number in `params`.
  const { seed, ...shown } = choice.params
  const { refs, video } = await materialsOf(call, choice)
  const flat = {
    modelId: model.id,
    intent: prompt,
    prompt,
    ...shown,
    seed: seed === undefined ? '' : String(seed),
    refs,
    video,
    storyboard: storyboard_mode,
    shots,
  }
  // The cast holds because `formOf` uses `commerce` in commerce modes alone, where it was checked
  // above.
  const draft = { ...flat, form: formOf(flat, choice, commerce as PlainRecord) }
  // The version comes from the creation's answer, so this request has to follow it.
  const change = { expected_version: project.version as number, name, draft }
  await call.request('PUT', `/v1/creation/projects/${projectId}`, change)
  return { type: 'video', name, model_name: model.name, body }
}

const videoKeys = ['mode', 'model_id', ...paramKeys, 'materials', 'storyboard_mode', 'shots']

/** Validates a photo edit: other clothes or another background. */
function imageTask(task: PlainRecord): TaskDraft {
  if (videoKeys.some(key => task[key] !== undefined)) throw new ToolFailure('图片编辑不能携带视频字段')
  const { edit_target = 'outfit', material_id, system_material_id } = task
  if (edit_target !== 'outfit' && edit_target !== 'background') throw new ToolFailure('当前只支持服装和背景编辑')
  const text = task.prompt === undefined ? '' : filledText(task.prompt, MOST_EDIT_TEXT)
  // `|| undefined` keeps the default '' from counting as a source, so a lone `material_id` gives a
  // length of 1 and passes.
  const sources = [text || undefined, material_id, system_material_id].filter(source => source !== undefined)
  if (sources.length !== 1) throw new ToolFailure('替换描述与素材须三选一')
  const body = {
    kind: 'outfit',
    reference_id: rules.id(task.reference_id),
    text,
    edit_target,
    ...(material_id !== undefined && { material_id: rules.id(material_id) }),
    ...(system_material_id !== undefined && { system_material_id: filledText(system_material_id, 60) }),
  }
  const name = task.name === undefined ? '生意帮手图片编辑' : filledText(task.name, 160)
  return { type: 'image_edit', name, model_name: '千问图片编辑', body }
}

/**
 * Half an hour, counted from before the first task is drafted, so the time for drafting and
 * quoting is part of it. `generate` refuses the plan from that moment on.
 */
const PLAN_MS = 30 * 60 * 1000

/** A validated task without price and idempotency key. */
export type TaskDraft = Pick<MediaPlanTask, 'type' | 'name' | 'model_name' | 'body'>

/**
 * The fields of both kinds together; `videoTask` and `imageTask` each refuse those of the other
 * kind.
 */
const taskKeys = [
  ...['type', 'name', 'prompt', 'mode', 'commerce', 'model_id', 'resolution', 'duration', 'ratio', 'audio', 'seed'],
  ...['materials', 'storyboard_mode', 'shots', 'reference_id', 'edit_target', 'material_id', 'system_material_id'],
]

/** Fetches the current price list. The order names its revision, and is refused once the prices have changed. */
export async function quoted<Task extends Pick<MediaPlanTask, 'type' | 'body'>>(call: MediaCall, task: Task) {
  // A stored task already carries the revision of its last quote. It is left out of the request
  // and replaced by the new one below.
  const { expected_catalog_version: _, ...body } = task.body
  const path = task.type === 'video' ? '/v1/creation/quote' : '/v1/photo-edit/quote'
  // Already validated by the task's own checks.
  const answer = await call.request('POST', path, body as CloudBody<'POST', typeof path>)
  const { name, catalog_version } = isRecord(answer) ? answer : {}
  if (!isWhole(catalog_version, 1)) throw invalidReceipt('生成服务返回无效，请稍后重试')
  const quote: PlainRecord = {
    ...(typeof name === 'string' && { name: name.slice(0, 160) }),
    catalog_version,
    ...membersOf(answer, ['duration', 'image_count']),
  }
  // The other members stay as they are, so a task quoted again keeps its idempotency key and
  // state.
  return { ...task, body: { ...body, expected_catalog_version: catalog_version }, quote }
}

/** Validates a model's tasks and stores them as a plan. Orders nothing. */
export async function prepare(call: MediaCall, args: PlainRecord, now: () => number) {
  const { tasks } = args
  if (!Array.isArray(tasks) || tasks.length < 1 || tasks.length > MOST_TASKS)
    throw new ToolFailure('每份方案须有1至6项生成任务')
  // Checks the fields of all tasks before the first request, so an unknown field in the last task
  // stops the plan before any project exists.
  const wanted = tasks.map(task => rules.record(task, taskKeys))
  // Fetched once for the whole plan, and not at all for photo edits alone.
  const catalog = wanted.some(({ type }) => type === 'video') ? await videoCatalog(call) : null

  const ready: MediaPlanTask[] = []
  const expires_at = now() + PLAN_MS
  for (const task of wanted) {
    const draft = await draftOf(task)
    // The key is made once and stored with the plan, since both the order and a later lookup of
    // its outcome must use the same one.
    ready.push({ ...(await quoted(call, draft)), key: `morvia-media-${newId()}`, state: 'ready' })
  }
  const { owner, sessionId: session_id } = call.context
  const plan: MediaPlan = { id: newId(), owner, session_id, state: 'prepared', expires_at, tasks: ready }
  // Stored before its id is returned, because `generate` gets just the id and loads the rest.
  await plans.save(call.context, plan)
  return planView(plan)

  async function draftOf(task: PlainRecord): Promise<TaskDraft> {
    // The catalogue is there whenever a task is a video; testing it also rules out null for the
    // type checker.
    if (task.type === 'video' && catalog) return videoTask(call, task, catalog)
    if (task.type === 'image_edit') return imageTask(task)
    throw new ToolFailure('当前支持视频生成和图片编辑')
  }
}
