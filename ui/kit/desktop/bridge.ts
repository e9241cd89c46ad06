import type { DovrelDesktop, DovrelDevelopment } from '#common/bridge/index.ts'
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
