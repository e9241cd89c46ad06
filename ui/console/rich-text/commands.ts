import type { SurfaceHandle } from '../shared/editors/editable-surface.tsx'
import { sanitizeRichHtml } from '../shared/rich-text.ts'

const LONGEST = 20_000

/** The markup before, between and after the two browser edits that make up one removal of colour. */
type Removal = { before: string; between: string; after: string }
const MOST_REMOVALS = 100

/**
 * The toolbar's commands. Every change goes through the browser's editing commands, so that its undo history stays
 * complete. A change that would make the message too long is undone.
 */
export function createRichCommands(options: {
  surface(): SurfaceHandle | null
  disabled(): boolean
  changed(html: string): void
  tooLong(): void
}) {
  const { surface, disabled, changed, tooLong } = options
  let removals: Removal[] = []
  let last = ''
  /** Input events of our own edits are ignored until all of them are done. */
  let running = false

  const live = () => surface()?.element ?? null
  const markup = () => live()?.innerHTML ?? ''
  const read = () => sanitizeRichHtml('', live())
  const isTooLong = (html: string) => html.length > LONGEST && html.length > last.length

  function alone(work: () => void) {
    running = true
    try {
      work()
    } finally {
      running = false
    }
  }
  /** Reports the surface's content as the message. */
  function emit(html = read()) {
    surface()?.keepPlace()
    last = html
    changed(html)
  }

  function run(command: string, argument?: string, forced = false) {
    const handle = surface()
    const element = live()
    if (!handle || !element || (disabled() && !forced)) return
    const editable = element.contentEditable
    if (forced) element.contentEditable = 'true'
    alone(() => {
      try {
        handle.restorePlace()
        const noted = markup()
        handle.execute(command, argument)
        if (command === 'undo' || command === 'redo') settleStep(handle, command, noted)
        else if (isTooLong(read())) {
          handle.execute('undo')
          tooLong()
        }
      } finally {
        if (forced) element.contentEditable = editable
      }
    })
    emit()
  }
  function settleStep(handle: SurfaceHandle, command: 'undo' | 'redo', noted: string) {
    const reached = markup()
    // The page has a single undo history for all its fields: a step that was made in another field is reversed again.
    if (reached === noted) return handle.execute(command === 'undo' ? 'redo' : 'undo')
    const other = command === 'undo' ? 'after' : 'before'
    // Removing a colour took two browser edits, which the user undoes as one step.
    if (removals.some(removal => removal.between === reached && removal[other] === noted)) handle.execute(command)
  }

  /** Removes the colours of the selection but keeps bold and italic, inside it and around it. */
  function removeColor() {
    const handle = surface()
    if (!handle || disabled()) return
    handle.restorePlace()
    const range = handle.selection()
    if (!range || range.collapsed) {
      const active = ['bold', 'italic'].filter(command => document.queryCommandState(command))
      run('removeFormat')
      for (const command of active) if (!document.queryCommandState(command)) run(command)
      return
    }
    const html = uncolored(range, live())
    const before = markup()
    let between = before
    alone(() => {
      handle.execute('removeFormat')
      between = markup()
      handle.execute('insertHTML', html)
    })
    const after = markup()
    if (isTooLong(read())) {
      alone(() => {
        if (between !== after) handle.execute('undo')
        if (before !== between) handle.execute('undo')
      })
      tooLong()
    } else if (before !== between && between !== after)
      removals = [...removals, { before, between, after }].slice(-MOST_REMOVALS)
    emit()
  }

  return {
    run,
    removeColor,
    /** Takes over what the user has typed or edited on the surface. */
    sync(composing = false) {
      if (running) return
      let html = read()
      if (isTooLong(html)) {
        // Only an input method can exceed the limit; its text is before the caret and is deleted from there.
        if (composing) return
        alone(() => {
          for (let left = html.length - last.length; left > 0 && isTooLong(html); left--) {
            surface()?.execute('delete')
            html = read()
          }
        })
        tooLong()
      }
      emit(html)
    },
    /** Whether `length` more characters fit. */
    admits(length: number): boolean {
      if (last.length + length <= LONGEST) return true
      tooLong()
      return false
    },
    /** Replaces the surface's content with a message from outside. */
    load(value: string) {
      const element = live()
      if (!element || value === last) return
      const html = sanitizeRichHtml(value)
      if (html === last) return
      element.innerHTML = html
      last = html
      removals = []
    },
  }
}

/** The markup of a range without colours, wrapped in the bold and italic that surround it. */
function uncolored(range: Range, surface: Element | null): string {
  const copy = document.createElement('div')
  copy.append(range.cloneContents())
  for (const element of copy.querySelectorAll<HTMLElement>('*')) {
    element.style.color = ''
    if (element.tagName === 'FONT') element.removeAttribute('color')
  }
  const around = new Set<string>()
  for (let node: Node | null = range.commonAncestorContainer; node && node !== surface; node = node.parentNode)
    around.add(node.nodeName)
  let html = sanitizeRichHtml(copy.innerHTML)
  if (around.has('B') || around.has('STRONG')) html = `<strong>${html}</strong>`
  if (around.has('I') || around.has('EM')) html = `<em>${html}</em>`
  return html
}
