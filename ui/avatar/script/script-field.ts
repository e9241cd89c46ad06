import { deepEqual } from '#common/deep-equal.ts'
import { codePoints } from '#ui/creation/model/voice/text-offsets.ts'
import { followKeyPress } from '#ui/kit/presses/held-keys.ts'
import { drawScript, placeCaret, readCaret, readShown, revealCaret } from './field-content.ts'
import type { Caret, ScriptEditor } from './model/editor.ts'
import { menuOf } from './model/menus.ts'

/**
 * Connects a contenteditable element with the editor until `signal` aborts: the browser edits the DOM, the editor
 * accepts or reverts it.
 */
export function attachField(field: HTMLElement, editor: ScriptEditor, signal: AbortSignal): void {
  const { store } = editor
  const script = () => store.read().script
  const press = followKeyPress(field, signal)
  const caretNow = () => readCaret(field, script().text)

  let drawn = script()
  let placed = store.read().place
  /** The browser has changed the field since it was drawn. */
  let touched = true

  function draw() {
    const { script, place } = store.read()
    if (editor.isComposing()) return
    if (touched || script !== drawn) {
      touched = false
      drawn = script
      const caret = document.activeElement === field ? caretNow() : undefined
      if (drawScript(field, script) && caret) placeCaret(field, script.text, caret)
    }
    if (!place || place === placed) return
    placed = place
    placeCaret(field, script.text, place)
    field.focus({ preventScroll: true })
    revealCaret(field)
  }

  /** Reads the field after a change and passes its content to the editor. */
  function handleInput(typing = true) {
    touched = true
    const shown = readShown(field)
    editor.handleInput(shown, readCaret(field, shown.text), typing, press())
    draw()
  }

  /** Replaces the selection with text, as one undo step. */
  function insertText(text: string) {
    const selection = getSelection()
    if (!selection || !caretNow()) return
    remember()
    const range = selection.getRangeAt(0)
    range.deleteContents()
    const written = new Text(text)
    range.insertNode(written)
    selection.collapse(written, written.length)
    handleInput(false)
    revealCaret(field)
  }

  function remember() {
    const caret = editor.isComposing() || document.activeElement !== field ? undefined : caretNow()
    if (caret) editor.remember(caret)
  }

  const on = <Type extends keyof HTMLElementEventMap>(type: Type, act: (event: HTMLElementEventMap[Type]) => void) =>
    field.addEventListener(type, act, { signal })

  const newLine = () => insertText('\n')
  const commands = new Map<string, () => void>([
    ['insertParagraph', newLine],
    ['insertLineBreak', newLine],
    ['historyUndo', editor.undo],
    ['historyRedo', editor.redo],
  ])
  on('beforeinput', event => {
    if (event.isComposing) return
    remember()
    const command = commands.get(event.inputType)
    if (!command) return
    event.preventDefault()
    command()
  })
  on('input', () => {
    if (!editor.isComposing()) handleInput()
  })
  on('compositionstart', () => {
    remember()
    editor.compose(true)
  })
  on('compositionend', () => {
    editor.compose(false)
    handleInput()
  })

  /** Copy, cut and paste handle plain text only. */
  function copy(event: ClipboardEvent): boolean {
    const caret = caretNow()
    // A pause can be selected alone. It gives no text, but would give its HTML.
    if (!caret || getSelection()?.isCollapsed) return false
    event.clipboardData?.setData('text/plain', codePoints(script().text).slice(caret.start, caret.end).join(''))
    event.preventDefault()
    return true
  }
  on('copy', copy)
  on('cut', event => {
    if (copy(event)) insertText('')
  })
  on('paste', event => {
    event.preventDefault()
    const text = event.clipboardData?.getData('text/plain').replaceAll('\r\n', '\n')
    if (text) insertText(text)
  })

  const markAt = ({ target }: Event) => {
    const element = target instanceof Element ? target.closest<HTMLElement>('[data-mark]') : null
    const mark = script().annotations.find(({ id }) => id === element?.dataset.mark)
    return element && mark && { element, mark, isPoint: element instanceof HTMLInputElement }
  }
  let before: Caret | undefined
  on('mousedown', event => {
    before = caretNow()
    if (markAt(event)?.isPoint) event.preventDefault()
  })
  on('click', event => {
    const hit = markAt(event)
    if (!hit) return
    const { element, mark, isPoint } = hit
    // A drag that selects words inside a mark opens no menu.
    const caret = caretNow()
    const selects = caret && caret.start < caret.end && !deepEqual(caret, before)
    if (selects && !isPoint) return
    const kind = isPoint || mark.type === 'reading' ? menuOf(mark) : 'mark'
    // Deferred: after a click on selected text the browser clears the selection only later, and takes the focus.
    setTimeout(() => {
      remember()
      editor.openAnnotationMenu(kind, element.getBoundingClientRect(), mark, mark)
    })
  })

  document.addEventListener('selectionchange', remember, { signal })
  // Under load `selectionchange` may come only after the user's next key or click.
  on('keyup', remember)
  on('mouseup', remember)
  signal.addEventListener('abort', store.subscribe(draw))
  draw()
}
