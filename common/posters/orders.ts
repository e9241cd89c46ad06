import type { PosterScene } from './places.ts'

/** A poster's records: brief, plan, order and job, as the page and the cloud exchange them. */

export const productModes = ['main', 'scene', 'angles', 'detail', 'bundle'] as const
export type ProductMode = (typeof productModes)[number]

/** The use of a picture. */
export type PosterMaterialRole = 'product' | 'front' | 'side' | 'back' | 'top' | 'detail' | 'person' | 'reference'

export const posterAngles = ['front', 'quarter', 'detail', 'side', 'back', 'top'] as const
export type PosterAngle = (typeof posterAngles)[number]

/** The user's information. Only fields with a value are sent. */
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
    /** One of the workspace's scenes, `custom`, or a free description. */
    scene: PosterScene | 'custom' | (string & {})
    mode: ProductMode | 'poster_remake' | 'product_remake' | 'detail_remake'
    /** The aspect ratio, such as "3:4". */
    ratio: string
    facts: PosterFacts
    count: number
    angles?: PosterAngle[]
    /** The titles of the detail pictures, in order. */
    modules?: string[]
    materials: PosterMaterial[]
  }
}

/** The current capabilities of the poster service. */
export type PosterCapabilities = {
  enabled: boolean
  /** Free descriptions of a scene are allowed. */
  open_scene?: boolean
  /** The image model renders the text itself. */
  native_typography?: boolean
  /** Orders include the picture's confirmed description. */
  modular_references?: boolean
  ratios?: string[]
  /** Why the service is unavailable, as a code and as a message. */
  reason?: string
  user_note?: string
  retry_automatically?: boolean
}

/** x, y, width and height as fractions of the canvas. */
export type PosterBox = readonly [x: number, y: number, width: number, height: number]

/** Sizes are in pixels of a canvas 1080 wide. `line_height` is a multiple of the size. */
export type PosterTextStyle = {
  font: string
  size: number
  weight: number
  color: string
  line_height: number
  /** The background colour behind the text. */
  background?: string | null
  radius?: number
}

export type PosterDesign = {
  /** `none`: no text. `native`: the image model renders it. Any other value: the page does. */
  text_mode: string
  headline: PosterTextStyle
  body: PosterTextStyle
}

/** One picture of a plan. A model wrote these texts, so they must be escaped in markup. */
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
  /** The brief that the plan is based on. */
  brief: PosterBrief['brief']
}

/** A plan looked up by its request's idempotency key. */
export type PosterPlanLookup = { status: string; result?: PosterPlan | null }

/** The order of one picture of a plan. */
export type PosterOrder = {
  plan_id: string
  /** The picture's index in the plan. */
  index: number
  /** The user's change request for this picture. */
  revision?: string
  /** The confirmed description of the picture. */
  approved_prompt?: string
  /** The text that the image model renders. */
  approved_copy?: { headline: string; body: string }
}

/** A text layer as rendered by the cloud, in pixels of the canvas. */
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
  /** Default: true. */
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
  /** Such as `compose_fix`: the text can be rendered again without a new picture. */
  repair_operation?: string | null
}

export type PosterReceipt = {
  /**
   * The state of the picture itself. `unknown`: the cloud can't tell. `succeeded`: it exists, but may not have been
   * fetched yet.
   */
  status: string
  text_layers?: ReceiptLayer[]
  /** The picture without text, if the text was rendered separately. */
  background_asset_id?: string | null
  quality?: PosterQuality
}

export type PosterJob = {
  id: string
  /** `succeeded` or `failed`; any other value means that the job is running. */
  status: string
  artifact_id?: string | null
  error?: string | null
  receipt?: PosterReceipt | null
}

/**
 * The picture exists and is paid for, but the cloud couldn't fetch it from its provider. The action `recover` retries
 * that for free; a new order would cost again.
 */
export const isUnfetched = ({ status, receipt }: Pick<PosterJob, 'status' | 'receipt'>): boolean =>
  status === 'failed' && receipt?.status === 'succeeded'
