import { isAmong } from '../checks.ts'
import { materialRoles } from '../creation/models.ts'

/** What the helper's media tools offer to its model, and what the main process carries out for them. */
const mediaOperations = [
  'capabilities',
  'assets',
  'prepare',
  'generate',
  'status',
  'result',
  'workflow',
  'poster',
] as const
export type MediaOperation = (typeof mediaOperations)[number]
export const isMediaOperation = isAmong(mediaOperations)

/** The ways to make a video of words and materials, the usual one first. */
export const videoModes = ['creative', 'motion', 'omni', 'product_oral', 'product_showcase', 'store_visit'] as const
export const isVideoMode = isAmong(videoModes)

/** What a material of such a video is for. A reference video decides length and shape. */
export const videoRoles = [...materialRoles, 'reference_video'] as const
export const isVideoRole = isAmong(videoRoles)

/** What the user can be asked to pick, and how many MiB each may have. */
export const uploadMebibytes = {
  reference_image: 10,
  reference_video: 200,
  photo: 10,
  outfit_material: 10,
  background_material: 10,
  voice: 256,
  voice_source: 64,
  avatar: 256,
  /** Two recordings of one moment, from the front and from the side; each may have this much. */
  avatar_pair: 1024,
  music: 256,
  pip_video: 256,
  pip_image: 3,
  live_video: 256,
} as const
export type MediaUploadKind = keyof typeof uploadMebibytes
