import { messageOf } from '#common/failure.ts'
import { type Control, isControl } from './draw.ts'
import { closeDrawer, isOverlayOpen, keepFocusInside, toast } from './overlay.ts'
import { isRendering } from './render.ts'

/** The `data-…` attributes of a control. */
export type Marks = Readonly<Partial<Record<string, string>>>

/** A click handler. Its uncaught errors are shown as a toast. */
export type Action = (marks: Marks, control: HTMLElement) => void | Promise<void>
export type Actions = Readonly<Record<string, Action>>

/** The handlers of an input control. */
export type Entry = {
  /** Called at each key press. Must store the value and must not render the page. */
  input?(control: Control, marks: Marks): void
  /** Called when the user has finished the input. */
  change?(control: Control, marks: Marks): void
  focus?(control: Control, marks: Marks): void
  /** Called when the user copies from the control by the keyboard or the mouse. */
  copy?(control: Control, marks: Marks): void
}
export type Entries = Readonly<Record<string, Entry>>

export type Handlers = {
  actions: Actions
  entries: Entries
  /** Pointer and key handlers of the layer editor. `keys` returns true if it has handled the key. */
  board: Readonly<Record<'down' | 'move' | 'up' | 'cancel', (event: PointerEvent) => void>> & {
    keys(event: KeyboardEvent): boolean
  }
}

const isDisabled = (control: Element) => control.matches(':disabled, [aria-disabled="true"]')

/** Event delegation: registers one listener for each type of event on the document. */
export function listen({ actions, entries, board }: Handlers): void {
  const entryOf = (target: unknown) => {
    if (!isControl(target)) return null
    const entry = entries[target.dataset.input ?? '']
    return entry ? { entry, control: target } : null
  }
  for (const kind of ['input', 'change', 'copy'] as const)
    document.addEventListener(kind, ({ target }) => {
      // A field that a render removes fires a last `change`, which would end up in the draft now shown.
      if (isRendering()) return
      const found = entryOf(target)
      found?.entry[kind]?.(found.control, found.control.dataset)
    })
  document.addEventListener('focusin', ({ target }) => {
    const found = entryOf(target)
    found?.entry.focus?.(found.control, found.control.dataset)
  })

  document.addEventListener('click', async ({ target }) => {
    if (!(target instanceof Element)) return
    if (target.matches('[data-lightbox]')) return closeDrawer()
    const control = target.closest<HTMLElement>('[data-action]')
    if (!control || isDisabled(control)) return
    try {
      await actions[control.dataset.action ?? '']?.(control.dataset, control)
    } catch (error) {
      toast(messageOf(error))
    }
  })

  document.addEventListener('keydown', event => {
    if (isOverlayOpen()) {
      if (event.key === 'Escape') closeDrawer()
      if (event.key === 'Tab') keepFocusInside(event)
    } else if (board.keys(event)) event.preventDefault()
  })

  document.addEventListener('pointerdown', board.down)
  document.addEventListener('pointermove', board.move)
  document.addEventListener('pointerup', board.up)
  document.addEventListener('pointercancel', board.cancel)
}
