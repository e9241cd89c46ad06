import type { CreationMode } from './modes.ts'

/** What a reference picture is for, with the name that the screens show. */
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

/** What a video model can do and how much it takes. A limit that is absent isn't set or has a usual value. */
export type ModelCapabilities = {
  /** Which model it is at its maker. */
  id?: string
  /** What it makes. */
  type?: 'video' | 'image'
  /** How requests reach the model: `seedance`, `kling`, `kling_omni`, `kling_motion`, … */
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
  /** The limit beside a reference video. */
  videoImageLimit?: number
  commerceImageLimit?: number
  commerceDurations?: readonly number[]
  imageMaxMB?: number
  lastFrame?: boolean
  /** A last frame may come without a first one. */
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
  /** What to tell the model about the use of a picture. */
  roleGuidance?: Readonly<Partial<Record<MaterialRole, string>>>
  /** A sentence that ends every prompt of a motion video. */
  motionPrompt?: string
}

export type CreationModel = {
  id: string
  /** As the screens show it. */
  name?: string
  /** What users should know about the material that it takes. */
  inputHint?: string
  defaults?: { resolution?: string; duration?: number; ratio?: string }
  capabilities: ModelCapabilities
}

/** The video models of the account and the modes that may use them. */
export type ModelCatalog = {
  /** Changes with the catalogue. */
  revision?: string
  models: readonly CreationModel[]
  scenes: readonly { id: CreationMode; allowed: readonly string[]; default_model?: string }[]
}
