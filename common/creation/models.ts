import type { CreationMode } from './modes.ts'

/** The uses of a reference picture, with their labels. */
export const materialRoleLabels = {
  person: '人物',
  product: '产品',
  outfit: '服装',
  background: '场景',
  prop: '道具',
  style: '风格',
  first_frame: '首帧',
  last_frame: '尾帧',
} as const
export type MaterialRole = keyof typeof materialRoleLabels
export const materialRoles = Object.keys(materialRoleLabels) as readonly MaterialRole[]

/** The capabilities and limits of a video model. An absent limit is unlimited or has a common default. */
export type ModelCapabilities = {
  /** The model's id at its provider. */
  id?: string
  /** The type of its results. */
  type?: 'video' | 'image'
  /** The API that the cloud uses for this model: `seedance`, `kling`, `kling_omni`, `kling_motion`, … */
  adapter: string
  family: string
  resolutions: readonly string[]
  /** Whole seconds. */
  durations: readonly number[]
  ratios: readonly string[]
  audio: 'off' | 'native' | 'toggle' | 'reference'
  promptLimit: number
  shotPromptLimit?: number
  imageLimit: number
  /** The limit if there is also a reference video. */
  videoImageLimit?: number
  commerceImageLimit?: number
  commerceDurations?: readonly number[]
  imageMaxMB?: number
  lastFrame?: boolean
  /** A last frame is allowed without a first frame. */
  tailOnly?: boolean
  minDuration?: number
  maxDuration?: number
  videoMinDuration?: number
  videoMaxDuration?: number
  videoMaxMB?: number
  videoFormats?: readonly string[]
  videoMinDimension?: number
  videoMaxDimension?: number
  videoMinPixels?: number
  videoMaxPixels?: number
  videoCodecs?: readonly string[]
  audioCodecs?: readonly string[]
  videoMinFPS?: number
  videoMaxFPS?: number
  /** Instructions for the model on how to use pictures of each role. */
  roleGuidance?: Readonly<Partial<Record<MaterialRole, string>>>
  /** A sentence that is added to the prompt of motion videos. */
  motionPrompt?: string
}

export type CreationModel = {
  id: string
  /** The displayed name. */
  name?: string
  /** Advice for users about suitable materials. */
  inputHint?: string
  defaults?: { resolution?: string; duration?: number; ratio?: string }
  capabilities: ModelCapabilities
}

/** The account's video models, and the modes that they support. */
export type ModelCatalog = {
  /** Changes with the catalogue. */
  revision?: string
  models: readonly CreationModel[]
  scenes: readonly { id: CreationMode; allowed: readonly string[]; default_model?: string }[]
}
