import { createStore } from '#ui/kit/store.ts'

/** A text on its way to the customer, as it was typed. */
export type Leaving = { typed: string }

/** What of `text` remains without `sent`; null where that no longer stands at its beginning. */
const without = (text: string, sent: string): string | null =>
  text === sent ? '' : text.startsWith(`${sent}\n`) ? text.slice(sent.length + 1) : null

/**
 * What is typed for each conversation. A text leaves its box when it is sent, so that the next one can be typed at once.
 * One that isn't sent comes back with those that were to follow it: a customer never gets the second half alone.
 */
export function createTypedTexts() {
  const texts = createStore<Record<string, string>>({})
  const leaving = createStore<Record<string, readonly Leaving[]>>({})
  const textOf = (id: string) => texts.read()[id] ?? ''
  const leavingOf = (id: string) => leaving.read()[id] ?? []
  let composing = false
  let waiting: (() => void)[] = []
  /** An input method in the middle of a word would leave its letters in a text that changes under it. */
  const change = (work: () => void) => (composing ? void waiting.push(work) : work())

  return {
    texts,
    leaving,
    compose(now: boolean) {
      composing = now
      if (now) return
      const works = waiting
      waiting = []
      for (const work of works) work()
    },
    /** Takes the text out of its box. */
    take(id: string): Leaving {
      const text = { typed: textOf(id) }
      texts.set({ [id]: '' })
      leaving.set({ [id]: [...leavingOf(id), text] })
      return text
    },
    /** False once it has arrived, or has come back together with one before it. */
    isLeaving: (id: string, text: Leaving) => leavingOf(id).includes(text),
    holds: ({ typed }: Leaving, sent: string) => without(typed, sent) !== null,
    /** The customer has got `sent`: it goes from where it stands by now. */
    arrived(id: string, sent: string) {
      const all = leavingOf(id)
      const text = all.find(({ typed }) => without(typed, sent) !== null)
      if (!text) return change(() => texts.set({ [id]: without(textOf(id), sent) ?? textOf(id) }))
      text.typed = without(text.typed, sent) ?? ''
      if (!text.typed) leaving.set({ [id]: all.filter(each => each !== text) })
    },
    /** Ends the way of a text. If it hasn't arrived, it stands in the box again, before what was typed meanwhile. */
    settle(id: string, text: Leaving) {
      const all = leavingOf(id)
      if (!all.includes(text)) return
      leaving.set({ [id]: [] })
      const back = all.map(({ typed }) => typed)
      change(() => texts.set({ [id]: [...back, textOf(id)].filter(Boolean).join('\n') }))
    },
  }
}
