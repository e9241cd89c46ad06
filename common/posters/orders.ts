import type { PosterScene } from './places.ts'

/** A poster's records from the brief over the plan to the order and its job, as the page and the cloud exchange them. */

export const productModes = ['main', 'scene', 'angles', 'detail', 'bundle'] as const
export type ProductMode = (typeof productModes)[number]

/** What a picture is used for. */
export type PosterMaterialRole = 'product' | 'front' | 'side' | 'back' | 'top' | 'detail' | 'person' | 'reference'

export const posterAngles = ['front', 'quarter', 'detail', 'side', 'back', 'top'] as const
export type PosterAngle = (typeof posterAngles)[number]

/** The user's facts; only those that are given are sent. */
export type PosterFacts = Partial<
  Record<
    | 'name'
    | 'brief'
    | 'headline'
    | 'benefits'
    | 'price'
    | 'start'
    | 'end'
    | 'conditions'
    | 'cta'
    | 'contact'
    | 'style'
    | 'scene'
    | 'full_copy',
    string
  >
>

export type PosterMaterial = { asset_id: string; role: PosterMaterialRole }

/** The body of a planning request. */
export type PosterBrief = {
  kind?: 'poster_plan'
  provider?: 'qwen'
  brief: {
    /** One of the workspace's scenes, `custom`, or a free text that names the subject. */
    scene: PosterScene | 'custom' | (string & {})
    mode: ProductMode | 'poster_remake' | 'product_remake' | 'detail_remake'
    /** Width and height joined by a colon. */
    ratio: string
    facts: PosterFacts
    count: number
    angles?: PosterAngle[]
    /** The titles of the detail screens, in order. */
    modules?: string[]
    materials: PosterMaterial[]
  }
}

/** What the poster service offers at the moment. */
export type PosterCapabilities = {
  enabled: boolean
  /** Scenes in the user's own words. */
  open_scene?: boolean
  /** The image model draws the text itself. */
  native_typography?: boolean
  /** A picture's confirmed description is sent with its order. */
  modular_references?: boolean
  ratios?: string[]
  /** Why the service isn't available, as a code and as a sentence. */
  reason?: string
  user_note?: string
  retry_automatically?: boolean
}

/** x, y, width and height as fractions of the canvas. */
export type PosterBox = readonly [x: number, y: number, width: number, height: number]

/** Sizes are pixels of a canvas 1080 wide; the line height is a multiple of the size. */
export type PosterTextStyle = {
  font: string
  size: number
  weight: number
  color: string
  line_height: number
  /** The colour of a box behind the text. */
  background?: string | null
  radius?: number
}

export type PosterDesign = {
  /** `none`: the picture carries no text; `native`: the image model draws it; any other value: the page does. */
  text_mode: string
  headline: PosterTextStyle
  body: PosterTextStyle
}

/** One picture of a plan. A model wrote it: what goes into markup is escaped, whatever it says. */
export type PosterPanel = {
  label: string
  prompt: string
  headline: string
  subtitle: string
  headline_box: PosterBox
  subtitle_box: PosterBox
  font: string
  color: string
  design?: PosterDesign
}

export type PosterPlan = {
  id: string
  plan: {
    items: PosterPanel[]
    questions?: { text?: string; required?: boolean }[]
    /** The caption of a moments poster. */
    moments_copy?: string
  }
  /** The brief as planned. */
  brief: PosterBrief['brief']
}

/** What became of a planning request's key. */
export type PosterPlanLookup = { status: string; result?: PosterPlan | null }

/** The body of a generation request: one picture of a plan. */
export type PosterOrder = {
  plan_id: string
  /** The picture's position in the plan, from 0. */
  index: number
  /** The user's change request for this picture. */
  revision?: string
  /** The confirmed description of the picture. */
  approved_prompt?: string
  /** Text that the image model draws into the picture. */
  approved_copy?: { headline: string; body: string }
}

/** A text that the cloud has typeset; everything is in pixels of the canvas. */
export type ReceiptLayer = {
  text: string
  /** x, y, width and height. */
  box: readonly number[]
  font: string
  font_size: number
  color: string
  weight: number
  line_height: number
  lines?: string[]
  /** The horizontal start of each line. */
  line_offsets?: number[]
  /** True when absent. */
  backing?: boolean
  backing_color?: string
  text_padding?: number
  region_background?: string | null
  region_radius?: number
}

export type PosterQuality = {
  /** Such as `pass`, `hard_fail` or `not_evaluated`. */
  status: string
  hard_failures?: unknown[]
  user_note?: string
  /** Such as `compose_fix`: the text can be laid out again without a new picture. */
  repair_operation?: string | null
}

export type PosterReceipt = {
  /** What became of the picture itself: `unknown` while the cloud can't tell, `succeeded` also while it isn't fetched. */
  status: string
  text_layers?: ReceiptLayer[]
  /** The picture without its text, where the text was typeset apart. */
  background_asset_id?: string | null
  quality?: PosterQuality
}

export type PosterJob = {
  id: string
  /** `succeeded`, `failed`; any other value while the job runs. */
  status: string
  artifact_id?: string | null
  error?: string | null
  receipt?: PosterReceipt | null
}

/**
 * The picture is made and paid for, but the cloud couldn't fetch it from where it was made. The action `recover` has it
 * try again for nothing; a new order would pay twice.
 */
export const isUnfetched = ({ status, receipt }: Pick<PosterJob, 'status' | 'receipt'>): boolean =>
  status === 'failed' && receipt?.status === 'succeeded'
