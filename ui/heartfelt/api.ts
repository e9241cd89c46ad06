import { listOf, number, optional, recordOf, shaped, text } from '#common/cloud/answers/shapes.ts'
import type { HeartfeltJobOptions } from '#common/heartfelt/options.ts'
import { callCloud } from '#ui/creation/cloud/call-cloud.ts'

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

const soundCatalog = shaped<HeartfeltCatalog>(
  recordOf({
    music: listOf(recordOf({ id: text, name: text, categories: listOf(text), duration: number })),
    recommendations: recordOf({}),
  }),
)
const soundPreview = shaped<HeartfeltPreview>(
  recordOf({ pages: listOf(recordOf({ image: text, width: number, height: number })) }),
)
const soundEvidence = shaped<HeartfeltEvidence>(
  recordOf({ category: text, music: optional(listOf(recordOf({ id: text, music_start: number }))) }),
)

export const heartfeltApi = {
  catalog: () => callCloud('GET', '/v1/heartfelt/catalog').then(soundCatalog),
  preview: (options: HeartfeltJobOptions) => callCloud('POST', '/v1/heartfelt/preview', { options }).then(soundPreview),
  evidence: (id: string) => callCloud('GET', `/v1/heartfelt/library/${id}`).then(soundEvidence),
}
