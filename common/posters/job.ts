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
