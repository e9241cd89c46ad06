import { CloudCallError } from '#ui/kit/cloud/request.ts'

const OLD = 60_000
const RENEW_EVERY = 240_000

type Needs = {
  read(): Promise<{ url: string }>
  /** Told of every address, and of none once the asset is gone. */
  publish(url: string | undefined): void
  /** False for sounds: a new address would begin them anew. */
  renews: boolean
  visible(): boolean
  now?(): number
}

/** Finds the address of something that is shown, and keeps it from running out. */
export function followAssetAddress({ read, publish, renews, visible, now = Date.now }: Needs) {
  let stopped = false
  let reading = false
  let readAt = Number.NEGATIVE_INFINITY

  async function load() {
    if (reading) return
    reading = true
    try {
      const { url } = await read()
      readAt = now()
      if (!stopped) publish(url)
    } catch (error) {
      const isGone = error instanceof CloudCallError && (error.status === 404 || error.status === 410)
      if (isGone && !stopped) publish(undefined)
    }
    reading = false
  }

  /** Reads again when the address is old and somebody looks. */
  function renew() {
    if (renews && visible() && now() - readAt >= OLD) void load()
  }
  const timer = setInterval(renew, RENEW_EVERY)
  void load()
  return {
    renew,
    stop() {
      stopped = true
      clearInterval(timer)
    },
  }
}
