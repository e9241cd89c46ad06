import type { PageHandle } from '../pages/page.ts'

/** A page that does nothing for so long after being told to close will never do it by itself. */
const HUNG_MS = 5000

/**
 * What a page is about to do when the browser asks whether it may be left. The browser announces no closing, so nothing
 * here means just that.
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
    // The browser heeds the guard only of pages that the user has touched; work may have come otherwise.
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
 * A page that guards its unsaved work makes the browser ask the user, in the browser's own words. The question is
 * refused at once, since the page stands still until then; then the program asks, and what was wanted is done again.
 */
export function guardLeaving(handle: PageHandle, mayLeave: () => boolean | Promise<boolean>) {
  const { page, session, targetId, destroy, allowsNavigation } = handle
  const departures = watchDepartures(handle)
  let asking = false
  let agreed = false
  /** Runs while a page has been told to close and has neither closed nor asked. */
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
      if (!(await mayLeave())) return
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
