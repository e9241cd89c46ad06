import type { PageHandle } from '../pages/page.ts'

/** A page that does nothing for so long after being told to close will never do it by itself. */
const HUNG_MS = 5000

/**
 * A page that guards its unsaved work makes the browser ask the user, in the browser's own words. The question is
 * refused at once, since the page stands still until then; then the program asks, and what was wanted is done again.
 */
export function guardLeaving(
  { page, session, targetId, destroy, allowsNavigation, toProgram }: PageHandle,
  mayLeave: () => boolean | Promise<boolean>,
) {
  /** What the page itself is about to do. The browser announces no closing, so nothing here means just that. */
  let navigation: { url: string; isReload: boolean } | null = null
  let asking = false
  let agreed = false
  /** Runs while a page has been told to close and has neither closed nor asked. */
  let patience: NodeJS.Timeout | undefined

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
    agreed = false
    // The browser heeds the guard only of pages that the user has touched; work may have come otherwise.
    session.tell('Runtime.evaluate', { expression: '0', userGesture: true })
  })

  session.on('Page.javascriptDialogOpening', async ({ type }) => {
    if (type !== 'beforeunload') return
    clearTimeout(patience)
    const wanted = navigation
    navigation = null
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
