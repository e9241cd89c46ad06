/**
 * Turns the bytes of a model's stream into lines and remembers whether a `message_stop` or an
 * `error` event has gone by. `accept` takes the chunks in order, and `finish` must come last,
 * since it flushes the decoder and inspects a last line that has no line break.
 */
const LONGEST_LINE = 1_048_576

export type ModelStreamObserver = {
  readonly complete: boolean
  accept(bytes: Uint8Array): void
  finish(): 'complete' | 'error' | 'incomplete'
}

/** Watches a model's stream go by for its final event, and never touches it. */
export function createModelStreamObserver(): ModelStreamObserver {
  const decoder = new TextDecoder()
  let line = ''
  let complete = false
  let failed = false
  let skipping = false

  function inspect(text: string) {
    if (!text.startsWith('data:')) return
    try {
      const type = JSON.parse(text.slice(5))?.type
      if (type === 'message_stop') complete = true
      if (type === 'error') failed = true
    } catch {
      // Only whole events count.
    }
  }
  function consume(text: string) {
    for (const piece of text.split(/(?<=\n)/)) {
      if (!skipping) {
        line += piece
        if (line.length > LONGEST_LINE) {
          // The rest of this line is dropped up to its line break, where reading resumes with the
          // next one.
          skipping = true
          line = ''
        }
      }
      if (!piece.endsWith('\n')) continue
      if (!skipping) inspect(line.trimEnd())
      line = ''
      skipping = false
    }
  }
  return {
    get complete() {
      return complete
    },
    accept: bytes => consume(decoder.decode(bytes, { stream: true })),
    finish() {
      consume(decoder.decode())
      if (!skipping) inspect(line.trimEnd())
      if (complete) return 'complete'
      return failed ? 'error' : 'incomplete'
    },
  }
}
