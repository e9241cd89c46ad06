import { within } from '#common/waiting.ts'

const PAGE_MS = 5_000
const QUIT_MS = 30_000
const INTERFACE_MS = 3_000
const QUIESCE_MS = 60_000

/** Ends the program after its services have written their data, at the latest after 30 seconds. */
export function createShutdown({
  savePage,
  drain,
  closeRelay,
  closeInterface,
  mayGo,
  exit,
}: {
  /** Has the page save its work. Not needed at an ordinary quit: closing the windows has done it. */
  savePage(): Promise<void>
  /** The services to wait for; a terminate signal doesn't wait for the portrait service. */
  drain(options: { portrait: boolean }): (Promise<unknown> | null | undefined)[]
  closeRelay(): void
  /** Defers a release on trial, which would otherwise count as having crashed the program. */
  closeInterface(): Promise<unknown> | undefined
  /** True during the start, while there is nothing to save. */
  mayGo(): boolean
  exit(code: number): void
}) {
  let quitReady = false
  let quitPending = false
  let terminated = false

  /** Waits for all services, also when one fails; then rethrows. */
  const drainWithin = async (portrait: boolean, ms: number) => {
    const settled = Promise.allSettled(drain({ portrait }))
    const outcomes = await within(ms, settled, () => new Error('当前任务尚未结束，请稍后重试'))
    for (const outcome of outcomes) if (outcome.status === 'rejected') throw outcome.reason
  }
  const end = async (portrait: boolean) => {
    const closed = Promise.resolve(closeInterface())
    // Limited: a running download of the interface may be aborted.
    const interfaceClosed = within(INTERFACE_MS, closed, () => new Error('界面资源未能及时停止'))
    await Promise.allSettled([drainWithin(portrait, QUIT_MS), interfaceClosed])
    quitReady = true
    exit(0)
  }

  return {
    /** Called by the shell at every quit. */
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
      terminated = true
      closeRelay()
      await within(PAGE_MS, savePage(), () => new Error('页面未能及时保存')).catch(() => {})
      await end(false)
    },
    /** True while the program is ending by itself, also with its window still open. An update opens the next one itself. */
    isEnding: () => quitPending || terminated,
    /** Waits for all services before an update; fails when they take too long. */
    quiesce: () => drainWithin(true, QUIESCE_MS),
    /** Ends at once, without waiting: the new version takes over. */
    leaveNow() {
      quitReady = true
      exit(0)
    },
  }
}
