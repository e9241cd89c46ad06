/*
 * Rebuilds an article preview while the model is still streaming its answer. A start frame opens a
 * fresh attempt under the request's key, later frames must continue it without a gap, and the
 * arguments of its submit_content call pile up as text. That text is parsed only when a caller
 * reads, not at every chunk.
 */
import type { GrowthResultSpec } from '#common/agent/article-request.ts'
import type { StreamChunk, StreamFrame } from '#common/agent/events.ts'
import { type ArticlePreview, LONGEST_ANSWER, partialArticle } from './partial-article.ts'

const MOST_KEYS = 100

type Stream = {
  attemptId: string
  revision: number
  /** The expected index of the next chunk. */
  next: number
  calls: Map<number, { name: string; text: string }>
  /** Kept while the model makes another attempt. */
  latest: ArticlePreview | null
}

const written = ['write', 'remix', 'rewrite', 'continue', 'deai']

/** Whether this stage has a live preview. */
export const streamsArticle = (spec: GrowthResultSpec | undefined): boolean =>
  spec !== undefined &&
  ['compose', 'review', 'layout'].includes(spec.phase) &&
  written.includes(spec.workflow) &&
  spec.constraints?.editScope !== 'title_only'

/** The articles in progress, by the idempotency keys of their requests. */
export function createArticleStreams() {
  const streams = new Map<string, Stream>()

  function begin(key: string, { attemptId, revision }: StreamFrame) {
    const latest = streams.get(key)?.latest ?? null
    streams.set(key, { attemptId, revision, next: 0, calls: new Map(), latest })
    // A Map iterates in insertion order, and setting a key again keeps its place, so a restarted
    // request doesn't become newer. With 101 keys, the first one inserted goes.
    for (const oldest of streams.keys()) {
      if (streams.size <= MOST_KEYS) break
      streams.delete(oldest)
    }
  }

  function collect({ calls }: Stream, chunk: StreamChunk) {
    if (chunk.type !== 'tool-call-delta') return
    const { index, name, argumentsDelta } = chunk
    const call = calls.get(index) ?? { name: '', text: '' }
    calls.set(index, call)
    if (name) call.name = name
    if (call.name !== 'submit_content') return
    // After this deletion, later deltas without a name land in a new, nameless call and are
    // ignored too.
    if (call.text.length + argumentsDelta.length > LONGEST_ANSWER) calls.delete(index)
    else call.text += argumentsDelta
  }

  function follow(stream: Stream, frame: StreamFrame) {
    stream.revision = frame.revision
    if (frame.type !== 'chunk') return
    stream.next++
    collect(stream, frame.chunk)
  }

  return {
    accept(key: string, frame: StreamFrame): void {
      const stream = streams.get(key)
      if (frame.type === 'start') begin(key, frame)
      else if (stream && frame.attemptId === stream.attemptId && frame.revision > stream.revision) {
        // With revision 7 and next 2 stored, a chunk must bring revision 8 and index 2. Any gap
        // drops the stream, because the text would have a hole.
        const isNext = frame.revision === stream.revision + 1 && (frame.type === 'end' || frame.index === stream.next)
        const isVoid = frame.type === 'end' && frame.outcome.kind === 'abandoned'
        if (!isNext || isVoid) streams.delete(key)
        else follow(stream, frame)
      }
    },

    read(key: string): ArticlePreview | null {
      const stream = streams.get(key)
      if (!stream) return null
      // Text that gives no preview yet leaves the former one standing.
      for (const { text } of stream.calls.values()) stream.latest = partialArticle(text) ?? stream.latest
      return stream.latest
    },

    clear: (key: string): void => void streams.delete(key),
  }
}

export type ArticleStreams = ReturnType<typeof createArticleStreams>
