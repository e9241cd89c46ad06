/*
 * Turns an agent's loosely typed video wish into a checked choice of model, parameters and
 * materials, based on the cloud's catalogue. `chooseVideo` settles the mode first, then a model
 * that the mode's scene allows, then the materials, because a reference video changes which
 * defaults apply. The defaults are merged under the given parameters and the merged set is
 * checked, so a default has to pass the same tests as a wish. Nothing is requested or stored here.
 */
import { isVideoMode, isVideoRole, type videoModes, type videoRoles } from '#common/agent/media.ts'
import { isWhole, type PlainRecord } from '#common/checks.ts'
import { isCommerceMode } from '#common/creation/modes.ts'
import { type InputRules, ToolFailure } from './failure.ts'
import { recordOf } from './views.ts'

/** The placeholder prompt of product and store videos; the cloud writes the real one. */
export const COMMERCE_PROMPT = '商品视频生成'
const COMMERCE_SECONDS = 15
const MOST_MATERIALS = 30

type Mode = (typeof videoModes)[number]
export type VideoMaterial = { asset_id: string; role: (typeof videoRoles)[number] }

/** The used part of the cloud's model catalogue. */
export type OfferedModels = { scenes: readonly PlainRecord[]; models: readonly PlainRecord[] }

/** An agent's wishes for a video; `params` are the given parameters of the cloud's job. */
export type VideoWish = { mode?: unknown; model_id?: unknown; materials?: unknown; params: PlainRecord }

/** The failures that each service words itself. */
export type ChoiceFailures = {
  /**
   * A function, so that the service can choose the error code too; the plain sentences below are
   * thrown with `INVALID_INPUT`.
   */
  mode(): ToolFailure
  model(): ToolFailure
  /** Picture quality, length and sound. */
  values: string
  ratio: string
  duration: string
}

export type VideoChoice = {
  mode: Mode
  isCommerce: boolean
  /** Whether a reference video determines duration and aspect ratio. */
  follows: boolean
  model: PlainRecord
  capabilities: PlainRecord
  materials: VideoMaterial[]
  params: PlainRecord
}

const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : [])

/** Chooses the model and all parameters of a video, or throws why it isn't possible. */
export function chooseVideo(
  { scenes, models }: OfferedModels,
  wish: VideoWish,
  rules: InputRules,
  failures: ChoiceFailures,
): VideoChoice {
  const { mode = 'creative' } = wish
  if (!isVideoMode(mode)) throw failures.mode()
  const scene = scenes.find(({ id }) => id === mode)
  const modelId = wish.model_id ?? scene?.default_model
  const model = models.find(({ id }) => id === modelId)
  // The model must be in the catalogue and also allowed in the scene. A valid mode without a scene
  // in the catalogue has an empty allowed list and ends here too.
  if (!model || !listOf(scene?.allowed).includes(modelId)) throw failures.model()

  const materials = materialsOf(wish.materials, rules)
  const follows = materials.some(({ role }) => role === 'reference_video')
  const isCommerce = isCommerceMode(mode)
  // Missing capabilities become an empty record; then no resolution is offered and `checkParams`
  // refuses the choice.
  const capabilities = recordOf(model.capabilities)
  const usual = usualParams({ model, capabilities, follows, isCommerce })
  // The order matters: given values override the defaults. A key that is present but undefined
  // would erase its default, so callers leave such keys out.
  const params = { ...usual, ...wish.params }
  checkParams(params, capabilities, follows, failures)
  return { mode, isCommerce, follows, model, capabilities, materials, params }
}

function materialsOf(value: unknown = [], rules: InputRules): VideoMaterial[] {
  // Undefined means no materials, but null is refused because it isn't an array. 30 entries pass,
  // 31 don't.
  if (!Array.isArray(value) || value.length > MOST_MATERIALS) throw new ToolFailure('参考素材数量无效')
  return value.map(entry => {
    const { asset_id, role } = rules.record(entry, ['asset_id', 'role'])
    const id = rules.id(asset_id)
    if (!isVideoRole(role)) throw new ToolFailure('参考素材角色无效')
    return { asset_id: id, role }
  })
}

function usualParams(chosen: Pick<VideoChoice, 'model' | 'capabilities' | 'follows' | 'isCommerce'>): PlainRecord {
  const { model, capabilities, follows, isCommerce } = chosen
  const { resolutions, durations, audio } = capabilities
  const defaults = recordOf(model.defaults)
  // For commerce videos 15 replaces the model's own default. It still counts as a default, so a
  // given duration wins and `checkParams` compares either with the offered lengths.
  const duration = isCommerce ? COMMERCE_SECONDS : (defaults.duration ?? listOf(durations)[0])
  return {
    resolution: defaults.resolution ?? listOf(resolutions)[0],
    ratio: follows ? 'auto' : (defaults.ratio ?? '9:16'),
    audio: audio !== 'off',
    ...(!follows && duration !== undefined && { duration }),
  }
}

function checkParams(params: PlainRecord, capabilities: PlainRecord, follows: boolean, failures: ChoiceFailures): void {
  const { resolution, ratio, audio, duration } = params
  const { resolutions, ratios, durations, audio: sound } = capabilities
  // A model that lists no durations accepts any whole length within the general bounds.
  const offered = listOf(durations)
  const isLength = duration === undefined || isWhole(duration, 1, 30)
  if (!listOf(resolutions).includes(resolution) || !isLength || typeof audio !== 'boolean')
    throw new ToolFailure(failures.values)
  // `auto` passes even if the model doesn't list it, since it is the default ratio beside a
  // reference video.
  if (ratio !== 'auto' && !listOf(ratios).includes(ratio)) throw new ToolFailure(failures.ratio)
  if (!follows && duration !== undefined && offered.length > 0 && !offered.includes(duration))
    throw new ToolFailure(failures.duration)
  // Sound is on by default for these models, so this stops an explicit `audio: false`.
  if (sound === 'native' && !audio) throw new ToolFailure('此模型生成原生声音')
}
