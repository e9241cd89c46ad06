import { within } from '#common/waiting.ts'

const PAGE_MS = 5_000
const QUIT_MS = 30_000
const INTERFACE_MS = 3_000
const QUIESCE_MS = 60_000

/** Ends the program only when its services have written what they hold, and in any case after 30 seconds. */
export function createShutdown({
  savePage,
  drain,
  closeRelay,
  closeInterface,
  mayGo,
  exit,
}: {
  /** Has the page hand over what its user did last. At a quit its windows have closed and done so already. */
  savePage(): Promise<void>
  /** What must come to rest first; a terminate signal doesn't wait for the portrait service. */
  drain(options: { portrait: boolean }): (Promise<unknown> | null | undefined)[]
  closeRelay(): void
  /** A release on trial must be put off, or it would count as one that took the program down. */
  closeInterface(): Promise<unknown> | undefined
  /** True while there is nothing to save yet. */
  mayGo(): boolean
  exit(code: number): void
}) {
  let quitReady = false
  let quitPending = false

  /** One service that fails must not cut short what another still writes. */
  const rest = async (portrait: boolean, ms: number) => {
    const settled = Promise.allSettled(drain({ portrait }))
    const outcomes = await within(ms, settled, () => new Error('当前任务尚未结束，请稍后重试'))
    for (const outcome of outcomes) if (outcome.status === 'rejected') throw outcome.reason
  }
  const end = async (portrait: boolean) => {
    const closed = Promise.resolve(closeInterface())
    // Downloads may simply die.
    const interfaceRests = within(INTERFACE_MS, closed, () => new Error('界面资源未能及时停止'))
    await Promise.allSettled([rest(portrait, QUIT_MS), interfaceRests])
    quitReady = true
    exit(0)
  }

  return {
    /** The shell's question at every quit. */
    onQuit(): 'go' | 'hold' {
      closeRelay()
      if (quitReady || mayGo()) return 'go'
      if (!quitPending) {
        quitPending = true
        void end(true)
      }
      return 'hold'
    },
    async onTerminate() {
      closeRelay()
      await within(PAGE_MS, savePage(), () => new Error('页面未能及时保存')).catch(() => {})
      await end(false)
    },
    /** Before an update: everything at rest, or the update waits for another time. */
    quiesce: () => rest(true, QUIESCE_MS),
    /** The new version takes over: nothing is waited for any more. */
    leaveNow() {
      quitReady = true
      exit(0)
    },
  }
}
