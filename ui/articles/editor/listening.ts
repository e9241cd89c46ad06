import { takeClipboard } from './clipboard.ts'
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
  /** The editor itself changes the body; the events of that are no second change. */
  applying: boolean
  /** An input method is spelling: its letters are no text yet. */
  composing: boolean
  /** An empty line that waits for text; no part of the article yet. */
  offered: HTMLElement | null
}

type Hearing = {
  /** The user has changed the body. */
  changed(): void
  run(command: string, value?: CommandValue): void
  selected(range: Range | null): void
}

/** Keys that the browser would answer with a history of its own, which knows nothing of ours. */
function historyKey({ ctrlKey, metaKey, altKey, shiftKey, key }: KeyboardEvent): 'undo' | 'redo' | null {
  if (!(ctrlKey || metaKey) || altKey) return null
  if (key.toLowerCase() === 'z') return shiftKey ? 'redo' : 'undo'
  return key.toLowerCase() === 'y' ? 'redo' : null
}

/** Most keys change letters of one text, and then the browser moves nothing that could bring its old look along. */
const staysInText = (event: InputEvent) =>
  /^(?:format|insertText|insertCompositionText|delete)/.test(event.inputType) &&
  event.getTargetRanges().every(({ startContainer, endContainer }) => startContainer === endContainer)

/** Turns what happens in the frame into changes of the article. Returns how to stop. */
export function listenToBody(open: EditorBody, { changed, run, selected }: Hearing): () => void {
  const { body, history } = open
  const page = body.ownerDocument
  const life = new AbortController()
  const { signal } = life
  const note = () => {
    try {
      history.before()
    } catch {
      // What the body holds breaks a rule already, and the user has been told.
    }
  }
  offerLines(open, note, signal)
  // Undoing the first letters in an offered line takes the line back, too.
  const before = () => open.offered !== null || note()
  const settle = () => {
    showTheme(page)
    keepOneLine(body)
    tidyBody(body)
    changed()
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
      if (!open.composing) before()
      if (event.inputType === 'insertParagraph' && endedBoxLine()) {
        event.preventDefault()
        settle()
        return
      }
      if (!staysInText(event)) hideTheme(page)
    },
    { signal },
  )
  body.addEventListener(
    'input',
    () => {
      sizeMarked(body)
      if (open.composing) showTheme(page)
      else if (!open.applying) settle()
    },
    { signal },
  )
  body.addEventListener(
    'compositionstart',
    () => {
      before()
      open.composing = true
    },
    { signal },
  )
  body.addEventListener(
    'compositionend',
    () => {
      open.composing = false
      settle()
    },
    { signal },
  )
  body.addEventListener(
    'keydown',
    event => {
      const command = historyKey(event)
      if (!command) return
      event.preventDefault()
      if (!open.composing) run(command)
    },
    { signal },
  )
  takeClipboard(body, run, signal)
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
