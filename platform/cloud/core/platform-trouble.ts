import { refusal } from './route.ts'

const troubles = ['hold', 'unknown', 'fail'] as const
type Trouble = (typeof troubles)[number]

export type PlatformOrder = {
  do: 'platform'
  as: Trouble
  /** What the platform is doing; any work if absent. */
  kind?: string
  /** Why it fails. */
  message?: string
}

type Entry = { order: PlatformOrder; work: string; kind: string; met(): void; used(): void }

/** What was ordered for the work of the platforms. An order meets one piece of work and stays with it. */
export function createPlatformTrouble() {
  const entries = new Set<Entry>()
  const fits = ({ kind }: PlatformOrder, name: string) => kind === undefined || kind === name
  const of = (work: string) => [...entries].find(entry => entry.work === work)

  function bind(entry: Entry, work: string, kind: string) {
    Object.assign(entry, { work, kind })
    entry.met()
  }
  function finish(entry: Entry) {
    entries.delete(entry)
    entry.used()
  }

  return {
    /** The way back lets go whatever the order holds. */
    give(order: PlatformOrder, met: () => void, used: () => void): () => void {
      if (!troubles.includes(order.as)) throw refusal(422, `How? "as" is one of ${troubles.join(', ')}`)
      const entry: Entry = { order, work: '', kind: '', met, used }
      // What already waits is what somebody wants to see fail.
      const held = order.as === 'fail' && [...entries].find(({ work, kind }) => work && fits(order, kind))
      if (held) {
        bind(entry, held.work, held.kind)
        finish(held)
      }
      entries.add(entry)
      return () => entries.delete(entry)
    },
    /** New work meets the oldest order that waits for it. */
    meet(work: string, kind: string) {
      const entry = [...entries].find(({ order, work }) => !work && fits(order, kind))
      if (entry) bind(entry, work, kind)
    },
    of: (work: string) => of(work)?.order,
    end(work: string) {
      const entry = of(work)
      if (entry) finish(entry)
    },
  }
}

export type PlatformTrouble = ReturnType<typeof createPlatformTrouble>
