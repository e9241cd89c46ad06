/*
 * Checks remix jobs, the remix capability and scripts. Lists inside a job are checked strictly:
 * one shot without a numeric `end` fails the whole job, not just its candidate.
 */
import type { RemixJob } from '../../creation/remix.ts'
import { flag, listOf, number, optional, recordOf, shaped, text } from './shapes.ts'

const shotShape = recordOf({ start: number, end: number, asset_id: text, source_start: number, source_end: number })
const candidateShape = recordOf({
  id: text,
  status: text,
  asset: optional(recordOf({ id: text, duration: number })),
  plan: optional(recordOf({ shots: listOf(shotShape) })),
})
const jobShape = recordOf({
  id: text,
  status: text,
  text: optional(text),
  candidates: optional(listOf(candidateShape)),
  sound_mapping: optional(listOf(recordOf({ start: number, end: number, source_start: number }))),
  materials: optional(listOf(recordOf({ asset_id: text, description: optional(text) }))),
})

/**
 * Fills in what a job may lack after the shape check, so callers get a string, a number and a
 * list. Null is replaced too, but an existing 0 or empty string is kept. `requested_count` isn't
 * part of `jobShape`, so its type is unchecked.
 */
export function readRemixJob(answer: unknown): RemixJob {
  const job = shaped<RemixJob>(jobShape)(answer)
  return { ...job, text: job.text ?? '', requested_count: job.requested_count ?? 0, candidates: job.candidates ?? [] }
}
export const readRemixCapability = shaped<{ available: boolean; reason?: string }>(recordOf({ available: flag }))
export const readRemixScript = shaped<{ text: string }>(recordOf({ text }))
