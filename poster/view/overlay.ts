import { limits } from '../state/scenes.ts'
import { state } from '../state/state.ts'
import { draw } from './draw.ts'
import { focusIn, marksOf } from './focus.ts'
import { html, type Markup } from './html.ts'
import { icon } from './icons.ts'

/** The page's root elements: workspace, toasts and dialogs. */
const place = (id: 'workspace' | 'notice' | 'overlay'): HTMLElement => {
  const element = document.getElementById(id)
  if (!element) throw new Error(`The page has no element "${id}"`)
  return element
}
export const workspacePlace = () => place('workspace')
const noticePlace = () => place('notice')
const overlayPlace = () => place('overlay')

/** Creates the root elements, with a loading state until the host has sent the first route. */
export function setUpPlaces(): void {
  draw(
    document.body,
    html`<main id="workspace"><div class="face loading" role="status"><span class="spinner"></span><p>正在载入海报工作区…</p></div></main>
      <div id="overlay"></div>
      <div id="notice" class="toasts" data-position="top-center" role="status" aria-live="polite"></div>`,
  )
}

let hiding: ReturnType<typeof setTimeout> | undefined

/** Shows a toast, which replaces the previous one. */
export function toast(message: string): void {
  clearTimeout(hiding)
  draw(noticePlace(), html`<div class="toast">${message}</div>`)
  hiding = setTimeout(() => draw(noticePlace(), html``), limits.noticeMs)
}

/** The control that opened the dialog. Its attributes find its replacement if a render has removed it. */
let opener: { control: Element; marks: Record<string, string> } | null = null

export const isOverlayOpen = () => overlayPlace().childElementCount > 0

/** Answers the open question. */
let answer: ((agrees: boolean) => void) | null = null
function settle(agrees: boolean): void {
  answer?.(agrees)
  answer = null
}

function open(markup: Markup): void {
  settle(false)
  const control = document.activeElement
  if (!isOverlayOpen() && control) opener = { control, marks: marksOf(control) }
  // Cleared first, so that no element of the previous dialog is reused.
  overlayPlace().replaceChildren()
  draw(overlayPlace(), markup)
  workspacePlace().inert = true
  overlayPlace().querySelector<HTMLElement>('[data-action="close"]')?.focus()
}

const closing = html`<button class="tool" data-action="close" aria-label="关闭" title="关闭">${icon('close', 20)}</button>`

/** Opens a dialog. Its body, `drawerBody()`, can be redrawn. */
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

/** Shows a picture or poster enlarged. */
export function showImage(content: Markup): void {
  state.picker = null
  state.materialPicker = null
  open(html`<div class="shade" data-lightbox>
    <div class="closable lightbox" role="dialog" aria-modal="true" aria-label="图片预览">${content}${closing}</div>
  </div>`)
}

export type Question = { title: string; text: string; agree: string }

/** Asks for a confirmation. Resolves to whether the user agrees: whatever else closes the dialog means that he doesn't. */
export function ask({ title, text, agree }: Question): Promise<boolean> {
  state.picker = null
  state.materialPicker = null
  open(html`<div class="shade asking">
    <div class="dialog stack" role="alertdialog" aria-modal="true" aria-labelledby="question" aria-describedby="question-text">
      <header class="paper-head"><h2 class="paper-title" id="question">${title}</h2><p class="quiet" id="question-text">${text}</p></header>
      <footer class="actions">
        <button type="button" class="button outline" data-action="close">取消</button>
        <button type="button" class="button destructive" data-action="agree">${agree}</button>
      </footer>
    </div>
  </div>`)
  return new Promise(resolve => {
    answer = resolve
  })
}

/** The user agrees to the open question. */
export function agree(): void {
  settle(true)
  closeDrawer()
}

/** Closes the open dialog and restores the focus. */
export function closeDrawer(): void {
  settle(false)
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

/** Focus trap: keeps Tab inside the dialog. */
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
