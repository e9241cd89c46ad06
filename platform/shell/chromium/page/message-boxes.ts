import type { BridgeHost } from '../../index.ts'
import type { BoxView } from '../page-options.ts'

/** Draws the program's message boxes in the page, one at a time. After a reload the program sends them again. */
export default function messageBoxes(host: BridgeHost) {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(`
    :host { all: initial }
    dialog { box-sizing: border-box; width: min(440px, 100vw - 32px); max-height: 86vh; padding: 24px; border: 0;
      overflow: auto; border-radius: 12px; background: #fff; color: #1a1a1a;
      box-shadow: 0 0 0 1px rgb(74 48 22 / 0.05), 0 1px 2px rgb(74 48 22 / 0.05), 0 8px 24px rgb(74 48 22 / 0.06);
      font: 400 14px/22px "PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC", sans-serif; outline: 0;
      overflow-wrap: anywhere }
    dialog::backdrop { background: rgb(26 26 26 / 0.45) }
    b { display: block; font-size: 20px; line-height: 28px; font-weight: 600; white-space: pre-line }
    p { margin: 8px 0 0; color: #67615b; white-space: pre-line }
    footer { display: flex; flex-flow: row-reverse wrap; gap: 8px; margin-top: 24px }
    button { all: unset; box-sizing: border-box; height: 40px; padding: 0 20px; border: 1px solid #c4bdb5;
      border-radius: 999px; background-color: #fff; font-weight: 600; white-space: nowrap }
    .meant { border-color: #ff6a00; background-color: #ff6a00 }
    button:hover { background-image: linear-gradient(rgb(74 48 22 / 0.06) 0 0) }
    button:active { background-image: linear-gradient(rgb(74 48 22 / 0.13) 0 0) }
    button:focus-visible { outline: 2px solid #c2410c; outline-offset: 2px }`)
  const place = document.createElement('div')
  // Tells every frame that a dialog is open, which they can't see in the shadow tree.
  place.dataset.messageBox = ''
  const root = place.attachShadow({ mode: 'open' })
  root.adoptedStyleSheets = [sheet]
  let open: { box: BoxView; dialog: HTMLDialogElement; answer(button: number): void } | null = null
  let focused: Element | null = null

  /** The button that Enter presses. */
  const meantOf = ({ careful, buttons }: BoxView) => (careful ? buttons.length - 1 : 0)

  const text = (tag: 'b' | 'p', textContent: string) => Object.assign(document.createElement(tag), { textContent })

  function draw(boxes: BoxView[]) {
    const [box] = boxes
    if (box?.id === open?.box.id) return
    if (open) {
      open.dialog.close()
      place.remove()
      if (focused instanceof HTMLElement) focused.focus()
      open = null
    }
    if (!box) return
    const dialog = document.createElement('dialog')
    dialog.setAttribute('role', 'alertdialog')
    dialog.setAttribute('aria-label', box.message)
    const answer = (button: number) => void host.invoke('~box-answer', box.id, button)
    const footer = document.createElement('footer')
    for (const [index, textContent] of box.buttons.entries()) {
      const button = Object.assign(document.createElement('button'), { textContent, onclick: () => answer(index) })
      if (index === meantOf(box)) button.className = 'meant'
      footer.append(button)
    }
    dialog.append(text('b', box.message), ...(box.detail ? [text('p', box.detail)] : []), footer)
    // Escape would close the dialog without an answer.
    dialog.oncancel = event => event.preventDefault()
    focused = document.activeElement
    root.replaceChildren(dialog)
    document.documentElement.append(place)
    dialog.showModal()
    dialog.querySelector<HTMLElement>('.meant')?.focus()
    open = { box, dialog, answer: button => answer(button < 0 ? box.buttons.length - 1 : button) }
    // Reported only when the box has been painted.
    requestAnimationFrame(() => host.invoke('~box-drawn', box.id))
  }

  const onKey = (event: KeyboardEvent) => {
    if (!open) return
    // Keeps the keys from the page's own dialogs and shortcuts.
    event.stopImmediatePropagation()
    if (event.type !== 'keydown' || event.repeat || event.isComposing) return
    const buttons = [...open.dialog.querySelectorAll('button')]
    const at = buttons.indexOf(root.activeElement as HTMLButtonElement)
    // With Alt they ask for another page, which mustn't choose another button.
    const by = event.altKey ? undefined : { ArrowRight: -1, ArrowLeft: 1 }[event.key]
    if (event.key === 'Escape') open.answer(-1)
    else if (event.key === 'Enter') open.answer(at < 0 ? meantOf(open.box) : at)
    else if (by) buttons.at((at + by) % buttons.length)?.focus()
    else return
    event.preventDefault()
  }
  addEventListener('keydown', onKey, true)
  addEventListener('keyup', onKey, true)
  // Keeps these events from the page's own dialogs, whose focus traps and outside clicks would react to them.
  for (const name of ['focusin', 'focusout', 'pointerdown', 'mousedown', 'click']) {
    place.addEventListener(name, event => event.stopPropagation())
  }
  // The focused field gets the focus back. The page would otherwise save it, or select its whole text.
  const onLeave = (event: FocusEvent) => event.relatedTarget === place && event.stopImmediatePropagation()
  for (const name of ['blur', 'focusout'] as const) addEventListener(name, onLeave, true)

  host.on('~boxes', draw)
  const start = () => host.invoke('~boxes').then(boxes => draw(boxes as BoxView[]))
  if (document.readyState === 'loading') addEventListener('DOMContentLoaded', start, { once: true })
  else start()
}
