import type { Answer } from './writer.ts'

/** `halt` leaves the answer open behind its text until the order is taken back. */
export type Reply = Pick<Answer, 'text' | 'calls' | 'thinking' | 'stop'> & { halt?: true }

/**
 * What can go otherwise with an article: its review leaves a check open, an answer doesn't fit, or one stops half-way
 * until the order is taken back.
 */
export const twists = ['repair', 'invalid', 'halt'] as const
export type Twist = (typeof twists)[number]

type Turn = { twist: Twist; left: number; met(): void; released: Promise<void> }
type Entry = { replies: Reply[]; met(): void; released: Promise<void> }

/** Answers that somebody has laid in the model's mouth, one a call. */
export function createSays() {
  const waiting: Entry[] = []
  const turns: Turn[] = []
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

    /** Has the next `times` articles that can take it go otherwise. Answers how to take that back. */
    twist(twist: Twist, times: number, met: () => void, used: () => void): () => void {
      let release = () => {}
      const released = new Promise<void>(resolve => {
        release = resolve
      })
      const turn: Turn = {
        twist,
        released,
        left: times,
        met() {
          met()
          if (turn.left === 0 && twist !== 'halt') used()
        },
      }
      turns.push(turn)
      return () => {
        turn.left = 0
        release()
      }
    },

    /** Null where nothing of the kind was ordered. */
    ordered(twist: Twist): Promise<void> | null {
      const turn = turns.find(each => each.twist === twist && each.left > 0)
      if (!turn) return null
      turn.left--
      turn.met()
      return turn.released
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
