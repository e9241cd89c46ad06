import { limits } from '../state/scenes.ts'
import { state } from '../state/state.ts'
import { draw } from './draw.ts'
import { focusIn, marksOf } from './focus.ts'
import { html, type Markup } from './html.ts'
import { icon } from './icons.ts'

/** The page's three elements: the workspace, the notice line, and what comes up over the workspace. */
const place = (id: 'workspace' | 'notice' | 'overlay'): HTMLElement => {
  const element = document.getElementById(id)
  if (!element) throw new Error(`The page has no element "${id}"`)
  return element
}
export const workspacePlace = () => place('workspace')
const noticePlace = () => place('notice')
const overlayPlace = () => place('overlay')

/** Puts the three elements into the page, which says that it is loading until the host's first route arrives. */
export function setUpPlaces(): void {
  draw(
    document.body,
    html`<main id="workspace"><div class="face loading" role="status"><span class="spinner"></span><p>正在载入海报工作区…</p></div></main>
      <div id="overlay"></div>
      <div id="notice" class="toasts" data-position="top-center" role="status" aria-live="polite"></div>`,
  )
}

let hiding: ReturnType<typeof setTimeout> | undefined

/** Shows one notice; a later one takes its place. */
export function toast(message: string): void {
  clearTimeout(hiding)
  draw(noticePlace(), html`<div class="toast">${message}</div>`)
  hiding = setTimeout(() => draw(noticePlace(), html``), limits.noticeMs)
}

/** Where the focus goes when the overlay closes: the control itself, or the one that was drawn in its place. */
let opener: { control: Element; marks: Record<string, string> } | null = null

export const isOverlayOpen = () => overlayPlace().childElementCount > 0

function open(markup: Markup): void {
  const control = document.activeElement
  if (!isOverlayOpen() && control) opener = { control, marks: marksOf(control) }
  // Always a fresh dialog, never what is left of the last one.
  overlayPlace().replaceChildren()
  draw(overlayPlace(), markup)
  workspacePlace().inert = true
  overlayPlace().querySelector<HTMLElement>('[data-action="close"]')?.focus()
}

const closing = html`<button class="tool" data-action="close" aria-label="关闭" title="关闭">${icon('close', 20)}</button>`

/** Shows a dialog over the workspace. Its body is `drawerBody()`, to be drawn again as needed. */
export const openDrawer = (title: string | Markup, content: Markup): void =>
  open(html`<div class="shade">
    <div class="closable" role="dialog" aria-modal="true" aria-labelledby="drawer-title">
      <div class="dialog stack">
        <h2 class="paper-title" id="drawer-title">${title}</h2>
        <div class="stack dialog-body" id="drawer-body">${content}</div>
      </div>
      ${closing}
    </div>
  </div>`)

export const drawerBody = (): HTMLElement | null => document.getElementById('drawer-body')

/** Shows a picture, or a poster's drawing, large. */
export function showImage(content: Markup): void {
  state.picker = null
  state.materialPicker = null
  open(html`<div class="shade" data-lightbox>
    <div class="closable lightbox" role="dialog" aria-modal="true" aria-label="图片预览">${content}${closing}</div>
  </div>`)
}

/** Closes whatever is open and gives the focus back. */
export function closeDrawer(): void {
  state.picker = null
  state.materialPicker = null
  if (!isOverlayOpen()) return
  overlayPlace().replaceChildren()
  workspacePlace().inert = false
  const { control, marks } = opener ?? {}
  opener = null
  if (control instanceof HTMLElement && control.isConnected && control !== document.body) control.focus()
  else if (marks) focusIn(document.body, marks)
}

/** Tab goes round inside the overlay, never to the workspace behind it. */
export function keepFocusInside(event: KeyboardEvent): void {
  const controls = [
    ...overlayPlace().querySelectorAll<HTMLElement>(
      ':is(button, input, select, textarea):not(:disabled), [tabindex="0"]',
    ),
  ].filter(control => control.checkVisibility())
  const [first, last] = [controls[0], controls.at(-1)]
  const [edge, other] = event.shiftKey ? [first, last] : [last, first]
  const isInside = overlayPlace().contains(document.activeElement)
  if (!other || (isInside && document.activeElement !== edge)) return
  event.preventDefault()
  other.focus()
}
