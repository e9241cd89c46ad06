import type { DovrelDesktop } from '#common/bridge/index.ts'
import { messageOf } from '#common/failure.ts'

const LOOK_AGAIN_MS = 20

/** Of this page load: there is one handshake, however often the page's root is mounted. */
let resourceHandshake: Promise<void> | undefined

/**
 * Tells the main process that this revision of the page has drawn something; until then it may go back to another one.
 * An ordinary browser has nobody to tell.
 */
export function startResourceHandshake(desktop: Partial<DovrelDesktop> | undefined, isDrawn: () => boolean): void {
  if (!desktop?.webResourceInfo || !desktop.webResourceReady) return
  if (resourceHandshake) return
  resourceHandshake = shakeHands(desktop as DovrelDesktop, isDrawn).catch(error =>
    console.warn('网页资源握手未完成', messageOf(error)),
  )
}

async function shakeHands(desktop: DovrelDesktop, isDrawn: () => boolean) {
  await new Promise<void>(resolve => {
    const timer = setInterval(() => {
      if (!isDrawn()) return
      clearInterval(timer)
      resolve()
    }, LOOK_AGAIN_MS)
  })
  const handshake = await desktop.webResourceInfo()
  // The program's built-in page has no revision to confirm.
  if (handshake) await desktop.webResourceReady(handshake)
}
