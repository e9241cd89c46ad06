import type { PosterScene } from './places.ts'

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
