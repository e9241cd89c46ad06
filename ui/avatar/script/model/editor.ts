import type { TextRange, VoiceAnnotation } from '#common/creation/voice.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { codePoints, snapToGraphemes } from '#ui/creation/model/voice/text-offsets.ts'
import type { KeyPress } from '#ui/kit/presses/held-keys.ts'
import { createStore } from '#ui/kit/store.ts'
import {
  coversWords,
  followField,
  type MarkFields,
  type MarkType,
  type Script,
  type Shown,
  withMark,
} from './script.ts'

export const MOST_LETTERS = 5000
export const TOO_LONG = `文案最多${MOST_LETTERS}字`
const MOST_STEPS = 100
/** Keystrokes within this time are undone together (ms). */
const ONE_RUN = 650

/** A selection in the copy; `past` is the number of marks between characters that stand before it. */
export type Caret = TextRange & { past: number }

export type MenuKind = 'reading' | 'pause' | 'breath' | 'performance' | 'mark'
export type OpenMenu = {
  kind: MenuKind
  range: TextRange
  /** The mark that it was opened for. */
  mark?: VoiceAnnotation
  x: number
  y: number
}

type EditorState = {
  script: Script
  canUndo: boolean
  canRedo: boolean
  menu: OpenMenu | null
  /** A new object for every message, so that a repeated one restarts its timer. */
  message: { text: string } | null
  /** A selection that the field must apply, together with the focus; a new object each time. */
  place: Caret | null
}

type EditorNeeds = {
  onChange(text: string, annotations: readonly VoiceAnnotation[]): void
  onSelection(range: TextRange): void
  now(): number
  newId(): string
  windowSize(): { width: number; height: number }
}

export type ScriptEditor = ReturnType<typeof createScriptEditor>

/** The state and the operations of the script editor; the field and the controls around it only draw them. */
export function createScriptEditor(given: Script, needs: EditorNeeds) {
  type Step = { script: Script; caret: Caret }
  const steps: Record<'undo' | 'redo', Step[]> = { undo: [], redo: [] }
  let lastTyping = Number.NEGATIVE_INFINITY
  /** The key press that made the last edit. A held key is a single undo step. */
  let lastPress: KeyPress | undefined
  /** The last selection in the field. It is kept after a blur: toolbar and menu apply to it. */
  let caret: Caret | undefined
  let reported: TextRange | undefined
  let composing = false
  /** A script that came from the page during an input method's composition. */
  let waiting: Script | undefined

  const store = createStore<EditorState>({
    script: given,
    canUndo: false,
    canRedo: false,
    menu: null,
    message: null,
    place: null,
  })
  const { read, set } = store

  const say = (text: string) => set({ message: text ? { text } : null })
  const selection = (): Caret => ({ start: 0, end: 0, past: 0, ...caret })
  const present = (): Step => ({ script: read().script, caret: selection() })
  const place = () => ({ place: selection() })

  /** Must be called before every edit. */
  function pushUndoStep(typing = false, press?: KeyPress) {
    const now = needs.now()
    const goesOn = (typing && now - lastTyping <= ONE_RUN) || (press !== undefined && press === lastPress)
    if (!goesOn) steps.undo = [...steps.undo, present()].slice(-MOST_STEPS)
    lastTyping = typing ? now : Number.NEGATIVE_INFINITY
    lastPress = press
    steps.redo = []
  }

  function commit(script: Script, more: Partial<EditorState> = {}) {
    set({ ...more, script, canUndo: steps.undo.length > 0, canRedo: steps.redo.length > 0 })
    needs.onChange(script.text, script.annotations)
  }

  const travel = (from: 'undo' | 'redo', to: 'undo' | 'redo') => () => {
    const step = steps[from].pop()
    if (!step) return
    steps[to].push(present())
    lastTyping = Number.NEGATIVE_INFINITY
    lastPress = undefined
    caret = step.caret
    commit(step.script, { menu: null, ...place() })
  }

  /** Stores a new selection and reports it. */
  function remember(next: Caret) {
    caret = next
    const { start, end } = next
    if (start === reported?.start && end === reported.end) return
    reported = { start, end }
    needs.onSelection(reported)
  }

  /** Takes over the page's script, which mostly repeats what was just reported. */
  function take(script: Script) {
    waiting = composing ? script : undefined
    const own = read().script
    if (composing || (script.text === own.text && deepEqual(script.annotations, own.annotations))) return
    if (caret) caret = { ...caret, ...snapToGraphemes(script.text, caret.start, caret.end) }
    set({ script, menu: null })
  }

  return {
    store,
    say,
    take,
    remember,

    /** The start or the end of an input method's composition, during which nothing is read or drawn. */
    compose(on: boolean) {
      composing = on
    },
    isComposing: () => composing,

    /** Applies what the field shows after an edit, which may have been made by a key. */
    handleInput(shown: Shown, next?: Caret, typing = true, press?: KeyPress) {
      const { script } = read()
      const late = waiting
      waiting = undefined
      const length = codePoints(shown.text).length
      // A text over the limit can still be shortened.
      if (length > MOST_LETTERS && length > codePoints(script.text).length) {
        set(place())
        return say(TOO_LONG)
      }
      const edited = followField(script, shown)
      if (edited !== script) {
        pushUndoStep(typing && edited.text !== script.text, press)
        if (next) remember(next)
        commit(edited)
      } else if (late) take(late)
    },

    undo: travel('undo', 'redo'),
    redo: travel('redo', 'undo'),

    openAnnotationMenu(
      kind: MenuKind,
      anchor: { left: number; bottom: number },
      range: TextRange | undefined = caret,
      mark?: VoiceAnnotation,
    ) {
      if (!range) return say('请先选词或放置光标')
      if (kind === 'reading' && range.start === range.end) return say('请先选中要修改读音的词')
      const { width, height } = needs.windowSize()
      const x = Math.max(12, Math.min(anchor.left, width - 330))
      const y = Math.max(12, Math.min(anchor.bottom + 7, height - 350))
      set({ menu: { kind, range, mark, x, y } })
    },

    /** `back` restores the field's focus and selection. */
    closeMenu(back = false) {
      if (read().menu) set({ menu: null, ...(back && place()) })
    },

    /** Marks the range that the menu was opened for, or else the selection. */
    applyAnnotation(type: MarkType, fields: MarkFields = {}, everywhere = false) {
      const { script, menu } = read()
      const range = menu?.range ?? caret
      if (!range) return say('请先选词或放置光标')
      if (coversWords(type) && range.start === range.end) return say('请先选中要标注的词语')
      pushUndoStep()
      // The caret goes behind the new mark, so that typing continues there.
      remember({ start: range.start, end: range.end, past: Number.POSITIVE_INFINITY })
      const annotations = withMark(script, { type, range, fields, edited: menu?.mark, everywhere }, needs.newId)
      commit({ ...script, annotations }, { menu: null, ...place() })
    },

    removeAnnotation(id: string) {
      const { script, menu } = read()
      pushUndoStep()
      const annotations = script.annotations.filter(mark => mark.id !== id)
      commit({ ...script, annotations }, { menu: null, ...(menu && place()) })
    },

    /** Selects the words of a mark, or puts the caret at its place. */
    selectAnnotation({ start, end }: VoiceAnnotation) {
      remember({ start, end, past: Number.POSITIVE_INFINITY })
      set(place())
    },
  }
}
