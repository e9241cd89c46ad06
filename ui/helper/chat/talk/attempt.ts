import type { AnswerBlock, StreamFrame } from '#common/agent/events.ts'

/** A segment of an answer: text or a tool call. */
export type Segment = { kind: 'text'; text: string } | { kind: 'call'; id: string; name: string; argsRaw: string }

/** The answer that is streaming in. */
export type Attempt = { id: string; revision: number; segments: readonly Segment[] }

const replaceLast = (segments: readonly Segment[], last: Segment) => [...segments.slice(0, -1), last]

function withChunk(segments: readonly Segment[], frame: Extract<StreamFrame, { type: 'chunk' }>): readonly Segment[] {
  const { chunk } = frame
  const last = segments.at(-1)
  if (chunk.type === 'text-delta') {
    if (!chunk.text) return segments
    return last?.kind === 'text'
      ? replaceLast(segments, { ...last, text: last.text + chunk.text })
      : [...segments, { kind: 'text', text: chunk.text }]
  }
  const known = segments.findIndex(segment => segment.kind === 'call' && segment.id === chunk.id)
  const call = segments[known]
  if (call?.kind !== 'call')
    return [...segments, { kind: 'call', id: chunk.id, name: chunk.name ?? '', argsRaw: chunk.argumentsDelta }]
  return segments.map((segment, at) =>
    at === known ? { ...call, argsRaw: call.argsRaw + chunk.argumentsDelta } : segment,
  )
}

/** Applies a frame of the stream. After a reconnect the stream restarts; frames with a known revision are skipped. */
export function withFrame(attempt: Attempt | null, frame: StreamFrame): Attempt | null {
  const { attemptId: id, revision } = frame
  if (frame.type === 'start') return { id, revision, segments: [] }
  const open = attempt?.id === id ? attempt : { id, revision: -1, segments: [] }
  if (revision <= open.revision) return attempt
  // An ended attempt is kept until its message has arrived in the log.
  return { id, revision, segments: frame.type === 'chunk' ? withChunk(open.segments, frame) : open.segments }
}

/** The segments of a logged answer. */
export function segmentsOf(content: readonly AnswerBlock[]): readonly Segment[] {
  const segments: Segment[] = []
  for (const block of content) {
    const last = segments.at(-1)
    if (block.type === 'tool-call')
      segments.push({ kind: 'call', id: block.id, name: block.name, argsRaw: block.arguments })
    else if (last?.kind === 'text') last.text += block.text
    else if (block.text) segments.push({ kind: 'text', text: block.text })
  }
  return segments
}
