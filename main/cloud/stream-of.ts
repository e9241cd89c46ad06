import { ReadableStream as NodeStream } from 'node:stream/web'

/** A body that is read piece by piece. The browser's types, under which journeys are checked, don't know `from`. */
export const streamOf = (pieces: Iterable<Uint8Array> | AsyncIterable<Uint8Array>) =>
  NodeStream.from(pieces) as ReadableStream<Uint8Array>
