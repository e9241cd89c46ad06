import { draw } from './draw.ts'
import { html } from './html.ts'

/** The page's three elements: the workspace, the notice line, and what comes up over the workspace. */
const place = (id: 'workspace' | 'notice' | 'overlay'): HTMLElement => {
  const element = document.getElementById(id)
  if (!element) throw new Error(`The page has no element "${id}"`)
  return element
}
export const workspacePlace = () => place('workspace')
export const noticePlace = () => place('notice')
export const overlayPlace = () => place('overlay')

/** Puts the three elements into the page, which says that it is loading until the host's first route arrives. */
export function setUpPlaces(): void {
  draw(
    document.body,
    html`<main id="workspace"><div class="face loading" role="status"><span class="spinner"></span><p>正在载入海报工作区…</p></div></main>
      <div id="overlay"></div>
      <div id="notice" class="toasts" data-position="top-center" role="status" aria-live="polite"></div>`,
  )
}
