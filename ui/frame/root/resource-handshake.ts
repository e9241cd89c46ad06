import type { DovrelDesktop } from '#common/bridge/index.ts'
import { messageOf } from '#common/failure.ts'

const LOOK_AGAIN_MS = 20

/** One handshake for each page load, however often the root component is mounted. */
let resourceHandshake: Promise<void> | undefined

/**
 * Tells the main process that this release of the interface has rendered something; until then it may roll back to
 * another one. Does nothing in an ordinary browser.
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
  // The program's built-in interface has no release to confirm.
  if (handshake) await desktop.webResourceReady(handshake)
}
