import type { DovrelDesktop, DovrelDevelopment } from '#common/bridge/index.ts'
import { productionApiOrigin, webSiteOrigins } from '#common/product.ts'
import { browserPreviewBridge } from './preview.ts'

declare global {
  interface Window {
    readonly dovrelDesktop?: DovrelDesktop
    readonly dovrelDevelopment?: DovrelDevelopment
  }
}

/** Whether the page runs in the program's window and not in an ordinary browser. */
export const isDesktopShell = (): boolean => typeof window !== 'undefined' && window.dovrelDesktop !== undefined

/**
 * The way to the main process; in an ordinary browser a substitute that says what only the program can do.
 * Ask for it at every call. The substitute lacks some methods: test for one before you call it there.
 */
export const getDesktopBridge = (): DovrelDesktop =>
  window.dovrelDesktop ?? (browserPreviewBridge as Partial<DovrelDesktop> as DovrelDesktop)

/** A development run talks to a cloud of its own, which the build can't know. */
export const cloudApiBase = (): string => window.dovrelDevelopment?.cloudApiBase ?? productionApiOrigin
/** The one origin beside the product's own that media may come from. */
export const developmentOrigin = (): string | null => window.dovrelDevelopment?.cloudApiBase ?? null
export const webSite = (): string => window.dovrelDevelopment?.webSite ?? webSiteOrigins[0]
