import { evaluate } from '../browser/protocol.ts'
import type { PageHandle } from '../pages/page.ts'

/** A page that hasn't reacted to its closing by then hangs, and is destroyed. */
const HUNG_MS = 5000
/**
 * Whether the page itself asks before it is left. page/view-frames.ts, which refuses every real event while there is a
 * view, lets this one pass.
 */
const GUARDS = "!dispatchEvent(new Event('beforeunload', { cancelable: true }))"

/**
 * Tracks why a page is being left, for its `beforeunload` question: `take` returns the pending navigation, or null when
 * the page is closing, for which the browser has no event.
 */
export function watchDepartures({ session, targetId, toProgram }: PageHandle) {
  let navigation: { url: string; isReload: boolean } | null = null
  session.on('Page.frameRequestedNavigation', ({ frameId, reason, url, disposition }) => {
    if (frameId === targetId && disposition === 'currentTab') {
      navigation = { url: toProgram(url), isReload: reason === 'reload' }
    }
  })
  session.on('Page.frameStartedNavigating', ({ frameId, navigationType, url }) => {
    if (frameId === targetId) navigation = { url: toProgram(url), isReload: navigationType.startsWith('reload') }
  })
  session.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId === targetId) navigation = null
  })
  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id !== targetId) return
    navigation = null
    // The browser ignores `beforeunload` before the first user gesture, but there may be unsaved work already.
    session.tell('Runtime.evaluate', { expression: '0', userGesture: true })
  })
  return {
    take() {
      const wanted = navigation
      navigation = null
      return wanted
    },
  }
}

/**
 * Replaces the browser's `beforeunload` dialog with the program's own question. The browser's is refused at once, since
 * it blocks the page; if the program agrees, the navigation or closing is repeated.
 */
export function guardLeaving(handle: PageHandle, mayLeave: (isGuarded: boolean) => boolean | Promise<boolean>) {
  const { page, session, targetId, destroy, allowsNavigation } = handle
  const departures = watchDepartures(handle)
  let asking = false
  let agreed = false
  /** Destroys the page when it neither closes nor asks. */
  let patience: NodeJS.Timeout | undefined

  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id === targetId) agreed = false
  })

  session.on('Page.javascriptDialogOpening', async ({ type }) => {
    if (type !== 'beforeunload') return
    clearTimeout(patience)
    const wanted = departures.take()
    session.tell('Page.handleJavaScriptDialog', { accept: agreed })
    if (agreed || asking || (wanted && !allowsNavigation(wanted.url))) return
    asking = true
    try {
      const isGuarded = await evaluate<boolean>(session, GUARDS)
      if (!(await mayLeave(isGuarded))) return
      agreed = true
      if (!wanted) destroy()
      else if (wanted.isReload) await session.tell('Page.reload')
      else await page.load(wanted.url)
    } catch (error) {
      console.warn('The page could not be left', error)
    } finally {
      asking = false
    }
  })

  session.gone.then(() => clearTimeout(patience))

  return {
    close() {
      session.tell('Page.close')
      clearTimeout(patience)
      patience = setTimeout(destroy, HUNG_MS)
    },
  }
}
