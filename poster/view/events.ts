import { messageOf } from '#common/failure.ts'
import { type Control, isControl } from './draw.ts'
import { closeDrawer, isOverlayOpen, keepFocusInside, toast } from './overlay.ts'
import { isRendering } from './render.ts'

/** What the control says in `data-…`. */
export type Marks = Readonly<Partial<Record<string, string>>>

/** What a press does. A failure that escapes it is shown as a notice. */
export type Action = (marks: Marks, control: HTMLElement) => void | Promise<void>
export type Actions = Readonly<Record<string, Action>>

/** What happens to a value that the user enters. */
export type Entry = {
  /** At every key. Stores the value and never rebuilds the page. */
  input?(control: Control, marks: Marks): void
  /** When the user is done with it. */
  change?(control: Control, marks: Marks): void
  focus?(control: Control, marks: Marks): void
}
export type Entries = Readonly<Record<string, Entry>>

export type Handlers = {
  actions: Actions
  entries: Entries
  /** Pointer and keys of the layer editor. `keys` answers true for a key that it has used. */
  board: Readonly<Record<'down' | 'move' | 'up' | 'cancel', (event: PointerEvent) => void>> & {
    keys(event: KeyboardEvent): boolean
  }
}

const isDisabled = (control: Element) => control.matches(':disabled, [aria-disabled="true"]')

/** The page's handlers: one for each kind of event, for the whole document. */
export function listen({ actions, entries, board }: Handlers): void {
  const entryOf = (target: unknown) => {
    if (!isControl(target)) return null
    const entry = entries[target.dataset.input ?? '']
    return entry ? { entry, control: target } : null
  }
  for (const kind of ['input', 'change'] as const)
    document.addEventListener(kind, ({ target }) => {
      // A field that a rebuild takes away says once more what it holds, and by then another draft is shown.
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
    // A key that chooses among the characters of an input method is no key of the page.
    if (event.isComposing) return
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
