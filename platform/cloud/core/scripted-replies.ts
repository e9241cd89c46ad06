import type { PlainRecord } from '#common/checks.ts'

/** One scripted answer of the model. */
export type ScriptedReply = {
  text?: string
  calls?: { name: string; input: PlainRecord }[]
  /** The model's thinking before the answer. The model requires it back until the turn has ended. */
  thinking?: string
  /** Stops the answer before its end: in the middle of the last call if there is one. */
  stop?: 'max_tokens' | 'refusal'
  /** Leaves the answer open behind its text until the order is taken back. */
  halt?: true
}

/**
 * What can go wrong with an article: its review leaves a check open, an answer doesn't fit, or one stops half-way until
 * the order is taken back.
 */
export const articleFaults = ['repair', 'invalid', 'halt'] as const
export type ArticleFault = (typeof articleFaults)[number]
/** Takes one fault of this kind; null if there is none. The promise settles when the order is taken back. */
export type TakeFault = (fault: ArticleFault) => Promise<void> | null

/** A promise, and the function that settles it. */
export function latch() {
  let open = () => {}
  const opened = new Promise<void>(resolve => {
    open = resolve
  })
  return { opened, open }
}

type Queued = { replies: ScriptedReply[]; met(): void; released: Promise<void> }
type QueuedFault = { fault: ArticleFault; left: number; met(): void; released: Promise<void> }

/**
 * The scripted answers of the model, one per call, and the faults for its articles. `met` is called when an order takes
 * effect, `used` when nothing of it is left or held open. Adding returns a function that undoes the order.
 */
export function createScriptedReplies() {
  const queue: Queued[] = []
  const faults: QueuedFault[] = []
  return {
    add(replies: readonly ScriptedReply[], met: () => void, used: () => void): () => void {
      const release = latch()
      const holds = replies.some(({ halt }) => halt)
      const entry: Queued = {
        replies: [...replies],
        released: release.opened,
        met() {
          met()
          if (!entry.replies.length && !holds) used()
        },
      }
      queue.push(entry)
      return () => {
        entry.replies.length = 0
        release.open()
      }
    },

    /** The next `times` articles that can have the fault get it. */
    addFault(fault: ArticleFault, times: number, met: () => void, used: () => void): () => void {
      const release = latch()
      const entry: QueuedFault = {
        fault,
        released: release.opened,
        left: times,
        met() {
          met()
          if (entry.left === 0 && fault !== 'halt') used()
        },
      }
      faults.push(entry)
      return () => {
        entry.left = 0
        release.open()
      }
    },

    takeFault: ((fault: ArticleFault) => {
      const entry = faults.find(each => each.fault === fault && each.left > 0)
      if (!entry) return null
      entry.left--
      entry.met()
      return entry.released
    }) satisfies TakeFault,

    /** The next scripted answer; null if the model has to find its own. */
    next(): { reply: ScriptedReply; halted?: Promise<void> } | null {
      while (queue[0] && !queue[0].replies.length) queue.shift()
      const [entry] = queue
      const reply = entry?.replies.shift()
      if (!entry || !reply) return null
      entry.met()
      return reply.halt ? { reply, halted: entry.released } : { reply }
    },
  }
}

export type ScriptedReplies = ReturnType<typeof createScriptedReplies>
