import type { SurfaceHandle } from '../shared/editable-surface.tsx'
import { sanitizeRichHtml } from './sanitize.ts'

export const LONGEST = 20_000

/** The surface before, between and after the two edits of one removal of colour. */
type Removal = { before: string; between: string; after: string }
const MOST_REMOVALS = 100

/**
 * What the toolbar does to the text. Every change is made by the browser's own commands, so that its undo history holds
 * all of them; a change that would make the message too long is taken back.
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

  const live = () => surface()?.element ?? null
  const markup = () => live()?.innerHTML ?? ''

  /** Takes what stands on the surface as the message, unless it has grown too long: then the edit is taken back. */
  function sync() {
    surface()?.keepPlace()
    const html = sanitizeRichHtml('', live())
    if (html.length > LONGEST && html.length > last.length) {
      surface()?.execute('undo')
      tooLong()
      return
    }
    last = html
    changed(html)
  }

  function run(command: string, argument?: string, forced = false) {
    const handle = surface()
    const element = live()
    if (!handle || !element || (disabled() && !forced)) return
    const editable = element.contentEditable
    if (forced) element.contentEditable = 'true'
    try {
      handle.restorePlace()
      const noted = markup()
      handle.execute(command, argument)
      if (command === 'undo' || command === 'redo') {
        const reached = markup()
        const other = command === 'undo' ? 'after' : 'before'
        // One removal of colour was two edits for the browser, and is one step for the user.
        const isHalf = removals.some(removal => removal.between === reached && removal[other] === noted)
        if (isHalf) handle.execute(command)
      }
    } finally {
      if (forced) element.contentEditable = editable
    }
    sync()
  }

  /** Takes the colours of the selection away; bold and italic stay, inside it and around it. */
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
    const copy = document.createElement('div')
    copy.append(range.cloneContents())
    const around = new Set<string>()
    const start = range.commonAncestorContainer
    for (let node: Node | null = start; node && node !== live(); node = node.parentNode) around.add(node.nodeName)
    for (const element of copy.querySelectorAll<HTMLElement>('*')) {
      element.style.color = ''
      if (element.tagName === 'FONT') element.removeAttribute('color')
    }
    let html = sanitizeRichHtml(copy.innerHTML)
    if (around.has('B') || around.has('STRONG')) html = `<strong>${html}</strong>`
    if (around.has('I') || around.has('EM')) html = `<em>${html}</em>`

    const before = markup()
    handle.execute('removeFormat')
    const between = markup()
    handle.execute('insertHTML', html)
    const after = markup()
    if (before !== between && between !== after)
      removals = [...removals, { before, between, after }].slice(-MOST_REMOVALS)
    sync()
  }

  return {
    run,
    sync,
    removeColor,
    /** Puts a message from outside on the surface; true when that was another one. */
    load(value: string): boolean {
      const element = live()
      const html = sanitizeRichHtml(value)
      if (!element || html === last) return false
      element.innerHTML = html
      last = html
      removals = []
      return true
    },
  }
}
