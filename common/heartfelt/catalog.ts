export type HeartfeltTrack = {
  /** An asset that everybody may play. */
  id: string
  name: string
  description: string
  categories: readonly string[]
  /** Seconds. */
  duration: number
  /** Where its melody begins. */
  cue_start: number
}
export type HeartfeltRecommendation = { id: string; music_start: number }
export type HeartfeltCatalog = {
  music: readonly HeartfeltTrack[]
  /** By category, the best first. */
  recommendations: Readonly<Record<string, readonly HeartfeltRecommendation[]>>
}

/** The drawn subtitles, one entry a screen, in pixels of a frame that is 1080 wide. */
export type HeartfeltPreview = { pages: readonly { image: string; width: number; height: number }[] }

/** What the cloud knows about a copy of the library. */
export type HeartfeltEvidence = {
  category: string
  music?: readonly HeartfeltRecommendation[]
  sources?: readonly {
    source_kind?: string
    subtitle_verified?: boolean
    verification?: string
    music_references?: readonly { title: string }[]
  }[]
}
