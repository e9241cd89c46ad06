/*
 * Assembles what can be made for the account: the video models and scenes read from the cloud,
 * with optional portraits, and a fixed description of image editing. Cloud answers are narrowed to
 * listed members before they are passed on. Models or scenes that aren't lists fail the whole
 * answer, whereas missing portraits only leave their part empty.
 */
import { isVideoMode, videoRoles } from '#common/agent/media.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { type MediaCall, membersOf } from './frame/index.ts'
import { invalidReceipt } from './rules.ts'

export const MOST_TASKS = 6
export const MOST_EDIT_TEXT = 120
export const EDIT_MODEL = 'qwen-image-edit-plus'

const capabilityKeys = [
  ...['id', 'family', 'adapter', 'type', 'scenes', 'resolutions', 'durations', 'ratios', 'audio', 'lastFrame'],
  ...['tailOnly', 'minDuration', 'maxDuration', 'imageLimit', 'commerceImageLimit', 'imageMaxMB', 'videoMaxMB'],
  ...['videoMinDuration', 'videoMaxDuration', 'videoFormats', 'videoMinDimension', 'videoMaxDimension'],
  ...['videoMinPixels', 'videoMaxPixels', 'videoMinFPS', 'videoMaxFPS', 'videoImageLimit', 'videoCodecs'],
  ...['audioCodecs', 'motionPrompt', 'inputHint', 'shotPromptLimit', 'promptLimit'],
]

/**
 * Entries that aren't records are dropped, and a value that isn't a list gives an empty one, so
 * callers can map without checks.
 */
const recordsOf = (value: unknown): PlainRecord[] => (Array.isArray(value) ? value.filter(isRecord) : [])

/** Optional: on any failure videos are offered without persons. */
async function portraitOptions(call: MediaCall): Promise<PlainRecord> {
  // A failed request becomes null, which then yields two empty lists and `authorization_available:
  // false`.
  const answer = await call.request('GET', '/v1/commerce/portraits').catch(() => null)
  const { presets, items, authorization_available } = isRecord(answer) ? answer : {}
  return {
    presets: recordsOf(presets).map(preset => membersOf(preset, ['id', 'name', 'group_name', 'url'])),
    authorized_photos: recordsOf(items)
      .filter(({ status }) => status === 'active')
      .map(({ asset_id, name }) => ({ asset_id, name })),
    authorization_available: authorization_available === true,
  }
}

/**
 * `roleGuidance` is nested, so it is narrowed separately to the known video roles, and is left out
 * altogether when it isn't a record.
 */
function modelView({ id, name, defaults, capabilities }: PlainRecord): PlainRecord {
  const { roleGuidance } = isRecord(capabilities) ? capabilities : {}
  return {
    id,
    name,
    defaults: membersOf(defaults, ['resolution', 'duration', 'ratio']),
    capabilities: {
      ...membersOf(capabilities, capabilityKeys),
      ...(isRecord(roleGuidance) && { roleGuidance: membersOf(roleGuidance, videoRoles) }),
    },
  }
}

/** The currently available kinds of videos. */
export async function videoCatalog(call: MediaCall) {
  const answer = await call.request('GET', '/v1/creation/models')
  const { revision, models, scenes } = isRecord(answer) ? answer : {}
  // Empty lists pass and give an empty catalog; only a wrong shape is refused.
  if (!Array.isArray(models) || !Array.isArray(scenes)) throw invalidReceipt('模型目录无效')
  const offered = recordsOf(scenes).filter(({ id }) => isVideoMode(id))
  // Scenes allowing [a, b] and [b, c] give a, b and c. Scenes of unknown modes are already gone,
  // so a model that only they allow isn't offered; a scene without a list adds nothing.
  const allowed = new Set(offered.flatMap(scene => (Array.isArray(scene.allowed) ? scene.allowed : [])))
  const isVideo = ({ capabilities }: PlainRecord) => isRecord(capabilities) && capabilities.type === 'video'
  return {
    revision,
    scenes: offered.map(scene => membersOf(scene, ['id', 'allowed', 'default_model'])),
    portrait_options: await portraitOptions(call),
    models: recordsOf(models)
      .filter(model => isVideo(model) && allowed.has(model.id))
      .map(modelView),
  }
}
/**
 * Derived from the function, so a member added to its result appears here by itself.
 */
export type VideoCatalog = Awaited<ReturnType<typeof videoCatalog>>

/**
 * The video part is requested anew at each call, and its failure fails the image part as well,
 * though that is constant.
 */
export const capabilities = async (call: MediaCall) => ({
  video: await videoCatalog(call),
  image: {
    operation: 'image_edit',
    model: EDIT_MODEL,
    targets: ['outfit', 'background'],
    requires: 'photo asset',
    prompt_limit: MOST_EDIT_TEXT,
    availability: '服务未提供独立健康状态，准备与提交时校验',
  },
  text_to_image: false,
  batch_limit: MOST_TASKS,
})
