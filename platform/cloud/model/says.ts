import type { Answer } from './writer.ts'

/** `halt` leaves the answer open behind its text until the order is taken back. */
export type Reply = Pick<Answer, 'text' | 'calls'> & { halt?: true }

type Entry = { replies: Reply[]; met(): void; released: Promise<void> }

/** Answers that somebody has laid in the model's mouth, one a call. */
export function createSays() {
  const waiting: Entry[] = []
  return {
    /** `used` tells that the last one was given and none is held open. Answers how to take back the rest. */
    give(replies: readonly Reply[], met: () => void, used: () => void): () => void {
      let release = () => {}
      const released = new Promise<void>(resolve => {
        release = resolve
      })
      const holds = replies.some(({ halt }) => halt)
      const entry: Entry = {
        replies: [...replies],
        released,
        met() {
          met()
          if (!entry.replies.length && !holds) used()
        },
      }
      waiting.push(entry)
      return () => {
        entry.replies.length = 0
        release()
      }
    },

    /** The answer to the next call, or nothing where the script has to find its own. */
    take(): { reply: Reply; halted?: Promise<void> } | null {
      while (waiting[0] && !waiting[0].replies.length) waiting.shift()
      const [entry] = waiting
      const reply = entry?.replies.shift()
      if (!entry || !reply) return null
      entry.met()
      return reply.halt ? { reply, halted: entry.released } : { reply }
    },
  }
}

export type Says = ReturnType<typeof createSays>
