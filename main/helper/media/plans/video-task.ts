/*
 * Turns one requested video into a project in the cloud and a draft of its order. The task's
 * fields are checked first, so an invalid one creates no project. Then the project is created, its
 * materials are looked up, and a second request fills in the values that the creation screens
 * show. The returned `body` holds the order's values in the form for the service; it isn't sent
 * here.
 */
import { isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import type { VideoCatalog } from '../catalog.ts'
import {
  type ChoiceFailures,
  COMMERCE_PROMPT,
  chooseVideo,
  type MediaCall,
  newId,
  ToolFailure,
  type VideoChoice,
} from '../frame/index.ts'
import { assetView, filledText, rules } from '../rules.ts'
import type { TaskDraft } from './prepare.ts'

const MOST_PROMPT = 3072
const MOST_SEED = 2_147_483_647

/**
 * These lie flat in a task and are gathered into `params` before the model is chosen.
 */
export const paramKeys = ['resolution', 'duration', 'ratio', 'audio', 'seed'] as const

/**
 * `mode` and `model` build their failures themselves, which lets `model` carry a code of its own;
 * the others are mere sentences.
 */
const failures: ChoiceFailures = {
  mode: () => new ToolFailure('不支持的生成模式'),
  model: () => new ToolFailure('当前场景没有所选可用模型', 'MODEL_UNAVAILABLE'),
  values: '画质、时长或声音参数无效',
  ratio: '模型不支持此画幅',
  duration: '模型不支持此单段时长',
}

/** The materials as the creation screens keep them: pictures, and the video that is followed. */
async function materialsOf(call: MediaCall, { materials }: VideoChoice) {
  // The links are requested one by one, so `refs` keeps the order of the materials. The followed
  // video goes into its own slot without a role; if there were several, the last would stay.
  const refs: PlainRecord[] = []
  let video: PlainRecord | null = null
  for (const { asset_id, role } of materials) {
    const link = await call.request('GET', `/v1/assets/${asset_id}/media`)
    const asset = assetView(isRecord(link) ? link.asset : undefined)
    if (role === 'reference_video') video = asset
    else refs.push({ ...asset, role })
  }
  return { refs, video }
}

/** The same values for the form of the creation screens, so that the project opens filled in. */
function formOf(flat: PlainRecord, { isCommerce }: VideoChoice, commerce: PlainRecord): PlainRecord {
  // The prompt of these videos is no text of the user's.
  const { intent, prompt, shots, ...shared } = flat
  // Entries that are no records are dropped before numbering, so the ids have no gaps.
  const list = Array.isArray(shots) ? shots.filter(isRecord) : []
  // The generated id comes before the spread, so a shot's own id wins: two shots without one
  // become `shot-1` and `shot-2`. An empty list leaves the `shots` key out.
  return {
    ...shared,
    ...(isCommerce ? { commerce } : { intent, prompt }),
    ...(list.length > 0 && { shots: list.map((shot, index) => ({ id: `shot-${index + 1}`, ...shot })) }),
  }
}

/** Checks a video, and creates the project that it belongs to. */
export async function videoTask(call: MediaCall, task: PlainRecord, catalog: VideoCatalog): Promise<TaskDraft> {
  // Fields of picture editing are refused, not ignored. Only undefined counts as absent, so null
  // is refused as well.
  if (['reference_id', 'edit_target', 'material_id', 'system_material_id'].some(key => task[key] !== undefined))
    throw new ToolFailure('视频任务不能携带图片编辑字段')
  // Absent parameters get no key at all: a task with only `duration: 5` gives `{ duration: 5 }`.
  const given = paramKeys.filter(key => task[key] !== undefined)
  const params = Object.fromEntries(given.map(key => [key, task[key]]))
  const choice = chooseVideo(catalog, { ...task, params }, rules, failures)
  const { mode, isCommerce, model, capabilities } = choice
  // Checked apart from the choice, whose failures have no sentence for a seed.
  if (task.seed !== undefined && !isWhole(task.seed, 0, MOST_SEED)) throw new ToolFailure('随机种子无效')
  const { commerce = {}, storyboard_mode = 'single', shots = [] } = task
  if (isCommerce && !isRecord(commerce)) throw new ToolFailure('生成参数无效')
  // The model can only lower the limit: 2000 gives 2000, but 5000 still gives 3072.
  const longest = Math.min(MOST_PROMPT, Number(capabilities.promptLimit ?? MOST_PROMPT))
  // For commerce videos the prompt is fixed, and a prompt in the task isn't even looked at.
  const prompt = isCommerce ? COMMERCE_PROMPT : filledText(task.prompt, longest)
  const name = task.name === undefined ? '生意帮手视频' : filledText(task.name, 160)

  const wanted = { id: newId(), mode, name }
  const created = await call.request('POST', '/v1/creation/projects', wanted)
  const project = isRecord(created) ? created : {}
  // The id is taken from the answer, not from `wanted`. An answer that is no record has become
  // `{}`, so the check gets undefined.
  const projectId = rules.id(project.id)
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

  // The seed is taken out because the draft keeps it as text: 7 becomes `'7'`, and a missing one
  // an empty string. The order's `params` keep it as it was.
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
  const draft = { ...flat, form: formOf(flat, choice, commerce as PlainRecord) }
  // The draft holds the values twice, flat and under `form`. `expected_version` names the version
  // that the creation answered with, the state that this change builds on.
  const change = { expected_version: project.version as number, name, draft }
  await call.request('PUT', `/v1/creation/projects/${projectId}`, change)
  return { type: 'video', name, model_name: model.name, body }
}
