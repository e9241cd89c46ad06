import { messageOf } from '#common/failure.ts'
import type { WebLoader } from './loader.ts'

const FIRST_MS = 60_000
const EVERY_MS = 6 * 60 * 60 * 1000

/** Looks for a new interface once the program has settled, then every six hours. The user hears of neither outcome. */
export function followFeed(loader: Pick<WebLoader, 'check'>): void {
  const lookAfter = (ms: number) =>
    setTimeout(async () => {
      await loader.check().catch(error => console.warn('未能检查界面更新', messageOf(error)))
      lookAfter(EVERY_MS)
    }, ms).unref()
  lookAfter(FIRST_MS)
}
