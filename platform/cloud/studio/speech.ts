import type { Core } from '../core/core.ts'
import type { Job } from '../core/jobs.ts'

/** What the sample voice says, and so whatever was uploaded with sound. */
export const SAMPLE_SPEECH = '大家好，欢迎来到禾田烘焙。今天的面包刚刚出炉。'

const SHORTEST_SECONDS = 0.5

/** The jobs that make films of the user's own material; each kind begins with it. */
export const REMIX = 'remix'

export type Segment = { start: number; end: number; text: string }

/** The job whose result an asset is. */
export const makerOf = ({ jobs }: Core, owner: string, id: unknown): Job | undefined =>
  id === undefined ? undefined : jobs.list(owner).find(({ end }) => end?.result?.artifact_id === id)

/** What is said in a video or a dubbing, by the jobs that made it; empty where nothing can be heard. */
export function speechOf(core: Core, owner: string, id: unknown): string {
  const { kind, request = {} } = makerOf(core, owner, id) ?? {}
  if (kind === 'voice' || kind?.startsWith(REMIX)) return String(request.text ?? '')
  if (kind === 'avatar') return speechOf(core, owner, request.audio_id)
  if (kind === 'effects' || kind === 'standard_packaging' || kind === 'subtitles')
    return request.mute_source ? '' : speechOf(core, owner, request.reference_id)
  const isSilent = core.assets.has(owner, String(id)) && core.assets.get(owner, String(id)).has_audio === false
  return isSilent ? '' : SAMPLE_SPEECH
}

/** A text cut at its punctuation and spread over a time. Where the clauses would only flash by, neighbours stay together. */
export function segmentsOf(speech: string, seconds: number): Segment[] {
  const clauses = speech
    .split(/[，。！？；：…!?;\n]|[,.:](?!\d)/)
    .map(clause => clause.trim())
    .filter(clause => /[\p{L}\p{N}]/u.test(clause))
  const together = Math.ceil(clauses.length / Math.max(1, Math.floor(seconds / SHORTEST_SECONDS)))
  const texts = clauses.flatMap((_, at) => (at % together === 0 ? clauses.slice(at, at + together).join('，') : []))
  // A breath counts as two letters.
  const lengthUpTo = (end: number) => texts.slice(0, end).reduce((sum, text) => sum + text.length + 2, 0)
  const timeOf = (index: number) => Math.floor((lengthUpTo(index) / lengthUpTo(texts.length)) * seconds * 100) / 100
  return texts.map((text, index) => ({ start: timeOf(index), end: timeOf(index + 1), text }))
}
