import type { PosterBrief } from './brief.ts'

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
