import { codePoints } from '#ui/creation/model/voice/text-offsets.ts'
import type { MenuKind, ScriptEditor } from '../model/editor.ts'
import { drawScript } from './drawing.ts'
import { placeCaret, revealCaret } from './placing.ts'
import { readCaret, readShown } from './reading.ts'

/** Makes an editable element the field of a script until `signal` ends it: the browser writes, the editor decides. */
export function attachField(field: HTMLElement, editor: ScriptEditor, signal: AbortSignal): void {
  const { store } = editor
  const copy = () => store.read().script.text
  let drawn = store.read().script
  let { place: placed } = store.read()

  /** `dirty`: the browser has changed the field since it was drawn. */
  function draw(dirty = false) {
    const { script, place } = store.read()
    if (editor.isComposing()) return
    if (dirty || script !== drawn) {
      drawn = script
      const caret = document.activeElement === field ? readCaret(field, script.text) : undefined
      if (drawScript(field, script) && caret) placeCaret(field, script.text, caret)
    }
    if (!place || place === placed) return
    placed = place
    placeCaret(field, script.text, place)
    field.focus({ preventScroll: true })
    revealCaret(field)
  }

  /** Takes over what the field shows, however it came there. */
  function handleInput(typing = true) {
    const shown = readShown(field)
    editor.handleInput(shown, readCaret(field, shown.text), typing)
    draw(true)
  }
  ...
}
