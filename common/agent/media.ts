import { isAmong } from '../checks.ts'
import { materialRoles } from '../creation/models.ts'

/** The operations of the helper's media tools. The main process carries them out. */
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

/** The modes in which a video is made from a prompt and materials; the first is the default. */
export const videoModes = ['creative', 'motion', 'omni', 'product_oral', 'product_showcase', 'store_visit'] as const
export const isVideoMode = isAmong(videoModes)

/** The roles of a video's materials. A reference video determines length and aspect ratio. */
export const videoRoles = [...materialRoles, 'reference_video'] as const
export const isVideoRole = isAmong(videoRoles)

/** The kinds of files that the user can be asked for, each with its limit in MiB. */
export const uploadMebibytes = {
  reference_image: 10,
  reference_video: 200,
  photo: 10,
  outfit_material: 10,
  background_material: 10,
  voice: 256,
  voice_source: 64,
  avatar: 256,
  /** Two recordings of one scene, from the front and from the side. The limit holds for each of them. */
  avatar_pair: 1024,
  music: 256,
  pip_video: 256,
  pip_image: 3,
  live_video: 256,
} as const
export type MediaUploadKind = keyof typeof uploadMebibytes
