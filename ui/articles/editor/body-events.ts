import { followKeyPress, type KeyPress } from '#ui/kit/presses/held-keys.ts'
import { breakBehindPicture, selectPicture } from '#ui/kit/selected-picture.ts'
import { handleClipboard } from './clipboard.ts'
import {
  breakInBox,
  type CommandValue,
  type EditorHistory,
  hideTheme,
  keepOneLine,
  showTheme,
  sizeMarked,
  tidyBody,
} from './document/index.ts'
import { offerLines } from './offered-line.ts'

export type EditorBody = {
  readonly body: HTMLElement
  readonly history: EditorHistory
  /** The editor itself is changing the body: the resulting input events are ignored. */
  applying: boolean
  /** An empty line offered next to a box (see `offerLines`); not part of the article until it is used. */
  offered: HTMLElement | null
}

type BodyHandlers = {
  /** Called after each change by the user, with the key press that it belongs to. */
  changed(press?: KeyPress): void
  run(command: string, value?: CommandValue, press?: KeyPress): void
  selected(range: Range | null): void
  /** A composition has begun, or its word is in the body and was passed to `changed`. */
  compose(composing: boolean): void
}

/** Undo and redo shortcuts, which would otherwise trigger the browser's own history. */
function historyKey({ ctrlKey, metaKey, altKey, shiftKey, key }: KeyboardEvent): 'undo' | 'redo' | null {
  if (!(ctrlKey || metaKey) || altKey) return null
  if (key.toLowerCase() === 'z') return shiftKey ? 'redo' : 'undo'
  return key.toLowerCase() === 'y' ? 'redo' : null
}

/** Whether the input stays inside one text node: then no text moves between blocks, and the theme needn't be hidden. */
const staysInText = (event: InputEvent) =>
  /^(?:format|insertText|insertCompositionText|delete)/.test(event.inputType) &&
  event.getTargetRanges().every(({ startContainer, endContainer }) => startContainer === endContainer)

/** Handles the events of the editor's body. Returns a function that removes the listeners. */
export function handleBodyEvents(open: EditorBody, { changed, run, selected, compose }: BodyHandlers): () => void {
  const { body, history } = open
  const page = body.ownerDocument
  const life = new AbortController()
  const { signal } = life
  const press = followKeyPress(body, signal)
  const note = () => {
    try {
      history.before()
    } catch {
      // The body is already invalid, and the user has been told.
    }
  }
  offerLines(open, note, signal)
  // No history entry for an offered line: undoing the first text in it removes the line, too.
  const before = () => open.offered !== null || note()
  const settle = (by: KeyPress | undefined) => {
    showTheme(page)
    keepOneLine(body)
    tidyBody(body)
    changed(by)
    compose(false)
  }
  const endedBoxLine = () => {
    open.applying = true
    try {
      return breakInBox(body)
    } finally {
      open.applying = false
    }
  }

  body.addEventListener(
    'beforeinput',
    event => {
      if (open.applying) return
      if (event.inputType === 'historyUndo' || event.inputType === 'historyRedo') {
        event.preventDefault()
        run(event.inputType === 'historyUndo' ? 'undo' : 'redo')
        return
      }
      if (!event.isComposing) before()
      breakBehindPicture(event)
      if (event.inputType === 'insertParagraph' && endedBoxLine()) {
        event.preventDefault()
        settle(press())
        return
      }
      if (!staysInText(event)) hideTheme(page)
    },
    { signal },
  )
  body.addEventListener(
    'input',
    event => {
      sizeMarked(body)
      // Asks the event: a composition whose text was replaced ends without a `compositionend`.
      if (event.isComposing) showTheme(page)
      else if (!open.applying) settle(press())
    },
    { signal },
  )
  /** The key that began the composition. The one that ends it may be held and go on writing, which is another step. */
  let composedBy: KeyPress | undefined
  body.addEventListener(
    'compositionstart',
    () => {
      before()
      composedBy = press()
      compose(true)
    },
    { signal },
  )
  body.addEventListener(
    'compositionend',
    () => {
      settle(composedBy)
    },
    { signal },
  )
  body.addEventListener(
    'keydown',
    event => {
      const command = historyKey(event)
      if (!command) return
      event.preventDefault()
      if (!event.isComposing) run(command)
    },
    { signal },
  )
  body.addEventListener(
    'click',
    ({ target }) => {
      if ((target as Node).nodeName === 'IMG') selectPicture(target as Node)
    },
    { signal },
  )
  // A closed dialog returns the focus to the frame only, where keys reach no text.
  page.defaultView?.addEventListener('focus', () => body.focus({ preventScroll: true }), { signal })
  handleClipboard(body, (command, value) => run(command, value, press()), signal)
  page.addEventListener(
    'selectionchange',
    () => {
      const selection = page.getSelection()
      selected(selection?.rangeCount ? selection.getRangeAt(0) : null)
    },
    { signal },
  )
  return () => life.abort()
}
