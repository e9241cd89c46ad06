import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { Core } from '../core/core.ts'
import type { Job } from '../core/jobs.ts'
import { recordsIn } from '../core/route.ts'

/** The text of the sample voice. It stands in for the speech of all uploads. */
export const SAMPLE_SPEECH = '大家好，欢迎来到禾田烘焙。今天的面包刚刚出炉。'

const SHORTEST_SECONDS = 0.5

/** The prefix of the kinds of all remix jobs. */
export const REMIX = 'remix'

export type Segment = { start: number; end: number; text: string }

/** The job whose result an asset is. */
export const makerOf = ({ jobs }: Core, owner: string, id: unknown): Job | undefined =>
  id === undefined ? undefined : jobs.list(owner).find(({ end }) => end?.result?.artifact_id === id)

const PROMPT_LETTERS = 22

/** The shots of a product or store video's script. */
export function shotsOf({ commerce }: PlainRecord): PlainRecord[] {
  const { director } = isRecord(commerce) ? commerce : {}
  return isRecord(director) && isRecord(director.script) ? recordsIn(director.script.shots) : []
}
export const lineOf = ({ voice, dialogue }: PlainRecord) => (voice === 'silent' ? '' : String(dialogue ?? ''))

/** The beginning of a prompt, which stands for the video that is made from it. */
export const ideaOf = ({ prompt }: PlainRecord) =>
  Array.from(String(prompt).replace(/\s+/g, ' ')).slice(0, PROMPT_LETTERS).join('')

function generatedSpeech(core: Core, owner: string, request: PlainRecord): string {
  const { audio_id, materials } = request
  const reference = recordsIn(materials).find(({ role }) => role === 'reference_video')
  const heard = audio_id ?? reference?.asset_id
  if (heard) return speechOf(core, owner, heard)
  const lines = shotsOf(request).map(lineOf)
  return lines.length > 0 ? lines.join('\n') : ideaOf(request)
}

/** The text spoken in a video or dubbing, known from the jobs that made it; empty for silent ones. */
export function speechOf(core: Core, owner: string, id: unknown): string {
  const { kind, request = {} } = makerOf(core, owner, id) ?? {}
  if (kind === 'voice' || kind?.startsWith(REMIX)) return String(request.text ?? '')
  if (kind === 'avatar') return speechOf(core, owner, request.audio_id)
  if (kind === 'effects' || kind === 'standard_packaging' || kind === 'subtitles')
    return request.mute_source ? '' : speechOf(core, owner, request.reference_id)
  const isSilent = core.assets.has(owner, String(id)) && core.assets.get(owner, String(id)).has_audio === false
  if (isSilent) return ''
  return kind === 'video_generate' ? generatedSpeech(core, owner, request) : SAMPLE_SPEECH
}

/** Splits a speech into clauses with times, for subtitles. Clauses that would be shown too briefly are joined. */
export function segmentsOf(speech: string, seconds: number): Segment[] {
  const clauses = speech
    .split(/[，。！？；：…!?;\n]|[,.:](?!\d)/)
    .map(clause => clause.trim())
    .filter(clause => /[\p{L}\p{N}]/u.test(clause))
  const together = Math.ceil(clauses.length / Math.max(1, Math.floor(seconds / SHORTEST_SECONDS)))
  const texts = clauses.flatMap((_, at) => (at % together === 0 ? clauses.slice(at, at + together).join('，') : []))
  // A pause counts as two letters.
  const lengthUpTo = (end: number) => texts.slice(0, end).reduce((sum, text) => sum + text.length + 2, 0)
  const timeOf = (index: number) => Math.floor((lengthUpTo(index) / lengthUpTo(texts.length)) * seconds * 100) / 100
  return texts.map((text, index) => ({ start: timeOf(index), end: timeOf(index + 1), text }))
}
