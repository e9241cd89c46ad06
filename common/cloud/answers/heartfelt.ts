/*
 * Checks the heartfelt catalog, preview and evidence answers. One broken row fails the whole
 * answer, and a valid answer is returned as it came, so a null `music` in the evidence stays null.
 */
import type { HeartfeltCatalog, HeartfeltEvidence, HeartfeltPreview } from '../../heartfelt/catalog.ts'
import { listOf, number, optional, recordOf, shaped, text } from './shapes.ts'

/**
 * `recommendations` must be a record, but none of its members are checked.
 */
export const readHeartfeltCatalog = shaped<HeartfeltCatalog>(
  recordOf({
    music: listOf(recordOf({ id: text, name: text, categories: listOf(text), duration: number })),
    recommendations: recordOf({}),
  }),
)
export const readHeartfeltPreview = shaped<HeartfeltPreview>(
  recordOf({ pages: listOf(recordOf({ image: text, width: number, height: number })) }),
)
export const readHeartfeltEvidence = shaped<HeartfeltEvidence>(
  recordOf({ category: text, music: optional(listOf(recordOf({ id: text, music_start: number }))) }),
)
