import { randomUUID } from 'node:crypto'
import type { StreamChunk, StreamFrame } from '#common/agent/events.ts'

/**
 * Streams a model's answer as frames. The running attempt is also buffered, with merged chunks, for pages that begin to
 * watch in the middle.
 */
export function createFrames(send: (frame: StreamFrame) => void) {
  type Attempt = { attemptId: string; revision: number; chunks: StreamChunk[] }
  let open: Attempt | null = null

  function keep(chunks: StreamChunk[], chunk: StreamChunk) {
    const last = chunks.at(-1)
    if (chunk.type === 'text-delta' && last?.type === 'text-delta') last.text += chunk.text
    else if (chunk.type === 'tool-call-delta' && last?.type === 'tool-call-delta' && last.id === chunk.id)
      last.argumentsDelta += chunk.argumentsDelta
    else chunks.push({ ...chunk })
  }

  return {
    attempt() {
      const current: Attempt = { attemptId: randomUUID(), revision: 0, chunks: [] }
      open = current
      let index = 0
      const next = () => ({ attemptId: current.attemptId, revision: ++current.revision })
      send({ ...next(), type: 'start' })
      return {
        chunk(chunk: StreamChunk) {
          if (open !== current) return
          keep(current.chunks, chunk)
          send({ ...next(), type: 'chunk', index: index++, chunk })
        },
        end(kind: 'completed' | 'abandoned') {
          if (open !== current) return
          open = null
          send({ ...next(), type: 'end', outcome: { kind } })
        },
      }
    },
    /** The running attempt so far, in merged frames whose revisions the next live frame continues. */
    soFar(): StreamFrame[] {
      if (!open) return []
      const { attemptId, revision, chunks } = open
      const first = revision - chunks.length
      return [
        { attemptId, revision: first, type: 'start' },
        ...chunks.map((chunk, index): StreamFrame => {
          return { attemptId, revision: first + 1 + index, type: 'chunk', index, chunk: { ...chunk } }
        }),
      ]
    },
  }
}

export type Frames = ReturnType<typeof createFrames>
