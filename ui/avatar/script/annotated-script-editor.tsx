/*
 * Renders the section in which the user edits the copy to be spoken: an editable field, a toolbar
 * for marks, a list of marks and a letter count. One editor object, made on the first render,
 * holds the working state; the parts call its methods, and the section draws what useStore reads
 * from its store. Text and marks come in from the page through take and go back out through
 * onChange. AnnotationMenu is drawn while the store has an open menu.
 */
import { ChevronDown, CircleHelp, Redo2, Undo2, X } from 'lucide-react'
import { type KeyboardEvent, type MouseEvent, memo, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { TextRange, VoiceAnnotation } from '#common/creation/voice.ts'
import { annotationLabel } from '#ui/creation/model/voice/annotations.ts'
import { codePoints } from '#ui/creation/model/voice/text-offsets.ts'
import { newHexId } from '#ui/kit/cloud/hex.ts'
import { Button, classes, oneStop, Tool, Tooltip, TooltipContent, TooltipTrigger } from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { AnnotationMenu } from './annotation-menu.tsx'
import { createScriptEditor, type MenuKind, MOST_LETTERS, type ScriptEditor, TOO_LONG } from './model/editor.ts'
import { menuOf } from './model/menus.ts'
import { attachField } from './script-field.ts'
import './script.css'

export type AnnotatedScriptEditorProps = {
  text: string
  annotations: readonly VoiceAnnotation[]
  speechProfile: string
  onChange(text: string, annotations: readonly VoiceAnnotation[]): void
  /** What the user has selected, in code points. */
  onSelection?(range: TextRange): void
}

/** Edits the copy to be spoken, with marks for readings, pauses and emphasis. */
export function AnnotatedScriptEditor(props: AnnotatedScriptEditorProps) {
  const { text, annotations, speechProfile } = props
  // The editor outlives many renders, so its callbacks look up the page's current props here when
  // they are called. Passing props.onChange directly would tie the editor to the function from the
  // first render.
  const page = useLatest(props)
  // The initialiser runs for the first render's state, so later changes of text or annotations
  // don't build a new editor and lose its undo steps. They reach it through take below.
  const [editor] = useState(() =>
    createScriptEditor(
      { text, annotations },
      {
        onChange: (text, annotations) => page.current.onChange(text, annotations),
        onSelection: range => page.current.onSelection?.(range),
        now: () => Date.now(),
        newId: newHexId,
        windowSize: () => ({ width: innerWidth, height: innerHeight }),
      },
    ),
  )
  // Hands the page's text and marks to the editor whenever either changes, in a layout effect so
  // that it happens before the browser paints.
  useLayoutEffect(() => editor.take({ text, annotations }), [editor, text, annotations])

  const { script, menu, message, canUndo, canRedo } = useStore(editor.store)
  // Clears a message after 2.5 seconds. The effect depends on the message, so a different one
  // cancels the running timer and gets its full time; unmounting cancels it too.
  useEffect(() => {
    if (!message) return
    const timer = setTimeout(() => editor.say(''), 2500)
    return () => clearTimeout(timer)
  }, [editor, message])

  // Counts code points, as the mark ranges do, not UTF-16 units: '😀好' counts as 2 here, while its
  // string length is 3.
  const { length } = codePoints(script.text)
  /** Copies from other screens may exceed the limit. */
  const isTooLong = length > MOST_LETTERS

  return (
    <section className="sheet copy-editor" aria-label="配音文案" onKeyDown={event => travelByKey(event, editor)}>
      <div className="beside">
        <h2>配音文案</h2>
        <Help />
        <Tool label="撤销" className="push" disabled={!canUndo} onClick={editor.undo}>
          <Undo2 className="icon" />
        </Tool>
        <Tool label="重做" disabled={!canRedo} onClick={editor.redo}>
          <Redo2 className="icon" />
        </Tool>
      </div>
      <Toolbar editor={editor} open={menu?.mark ? undefined : menu?.kind} />
      <ScriptField editor={editor} />
      <div className="stack">
        <MarkList annotations={script.annotations} editor={editor} />
        <p className={classes('beside small', isTooLong ? 'trouble' : 'quiet')}>
          <span role="status">{message?.text ?? (isTooLong && TOO_LONG)}</span>
          <span className="push">
            {length} / {MOST_LETTERS}
          </span>
        </p>
      </div>
      {menu && <AnnotationMenu menu={menu} editor={editor} speechProfile={speechProfile} />}
    </section>
  )
}

/** Undo and redo by keyboard anywhere in the editor, except in input fields, which have their own. */
function travelByKey(event: KeyboardEvent, { undo, redo, isComposing }: ScriptEditor) {
  // undo, redo and isComposing are taken off the editor and called bare, so they must work without
  // `this`. The same holds for the undo and redo passed straight to the buttons.
  const { key, ctrlKey, metaKey, shiftKey, altKey, target } = event
  // The menu is drawn in document.body, but React passes its key events up to this section as
  // well. Without this check, Ctrl+Z in the menu's reading or pause field would undo a step of the
  // script instead of the typing.
  const isOwn = target instanceof HTMLInputElement || target instanceof HTMLSelectElement
  // While an input method is composing, the keys belong to it. Alt is left out so that
  // combinations with it keep their own meaning.
  if (isOwn || isComposing() || altKey || !(ctrlKey || metaKey)) return
  // With Shift held the key arrives as 'Z', so case is dropped before comparing.
  const letter = key.toLowerCase()
  if (letter !== 'z' && letter !== 'y') return
  // Stops the browser's own undo in the editable field, which would run beside the editor's.
  event.preventDefault()
  // Ctrl+Y and Ctrl+Shift+Z both redo, and plain Ctrl+Z undoes; Cmd works in place of Ctrl.
  if (letter === 'y' || shiftKey) redo()
  else undo()
}

const Help = () => (
  <Tooltip delayDuration={200}>
    <TooltipTrigger className="tool" aria-label="配音文案标注帮助">
      <CircleHelp className="icon" />
    </TooltipTrigger>
    <TooltipContent side="bottom" className="stack">
      <p>
        <b>选择文字：</b>在文案中按住鼠标拖动，选中要标记的词句。
      </p>
      <p>
        <b>重音与读音：</b>选中文字后，点击上方「重音」或「读音」进行标记。
      </p>
      <p>
        <b>停顿与呼吸：</b>
        点击文字间隙放置光标，再选择「停顿」时长或「呼吸」方式；若已选中文字，会插在选中内容之后。
      </p>
      <p className="dim">点击已添加的标记可调整，也可在下方标记列表中删除。</p>
    </TooltipContent>
  </Tooltip>
)

/**
 * The kinds that open a menu, in the order of their buttons. Emphasis isn't among them, because it
 * has nothing to choose and is applied at once.
 */
const openers: readonly [kind: MenuKind, label: string][] = [
  ['reading', '读音'],
  ['pause', '停顿'],
  ['breath', '呼吸'],
  ['performance', '更多表演'],
]

/**
 * `open` is the kind whose menu was opened to add a mark. It is undefined while a menu changes an
 * existing mark, so no button then looks expanded.
 */
function Toolbar({ editor, open }: { editor: ScriptEditor; open: MenuKind | undefined }) {
  // Keeps the focus, and with it the selection that a press applies to, in the field.
  const stay = (event: MouseEvent) => event.preventDefault()
  return (
    <div ref={oneStop} className="toolbar" role="toolbar" aria-label="文案标注" onMouseDown={stay}>
      <Button variant="ghost" size="sm" onClick={() => editor.applyAnnotation('emphasis')}>
        重音
      </Button>
      {openers.map(([kind, label]) => (
        <Button
          key={kind}
          variant="ghost"
          size="sm"
          aria-haspopup="menu"
          aria-expanded={open === kind}
          onClick={({ currentTarget }) => {
            // A second press closes the menu. This relies on the menu's pointerdown listener
            // skipping expanded buttons: if it closed the menu first, this click would find
            // nothing open and open it again.
            if (open === kind) editor.closeMenu(true)
            else editor.openAnnotationMenu(kind, currentTarget.getBoundingClientRect())
          }}
        >
          {label}
          <ChevronDown className="icon" />
        </Button>
      ))}
    </div>
  )
}

function ScriptField({ editor }: { editor: ScriptEditor }) {
  const field = useRef<HTMLDivElement>(null)
  // Attaches the editor to the element before the first paint. Aborting the signal on cleanup
  // tells attachField's work to end, so a remount starts with a new controller. The div below has
  // no React children, so React has no content of its own to put back over what is edited there.
  useLayoutEffect(() => {
    const mounted = new AbortController()
    if (field.current) attachField(field.current, editor, mounted.signal)
    return () => mounted.abort()
  }, [editor])
  return (
    // biome-ignore lint/a11y/useSemanticElements: a text area can't show marks
    <div
      ref={field}
      className="copy scrolls"
      role="textbox"
      tabIndex={0}
      aria-multiline="true"
      aria-label="配音文案"
      aria-placeholder="输入配音文案"
      contentEditable="plaintext-only"
      suppressContentEditableWarning
      spellCheck={false}
    />
  )
}

/**
 * The list renders nothing at all without marks, so no empty list is left for screen readers.
 */
type MarkListProps = { annotations: readonly VoiceAnnotation[]; editor: ScriptEditor }

/** All marks, in the order in which they were made. */
const MarkList = ({ annotations, editor }: MarkListProps) =>
  annotations.length > 0 && (
    <ul ref={oneStop} className="marks scrolls">
      {annotations.map(mark => (
        <MarkEntry key={mark.id} id={mark.id} source={mark.source} label={annotationLabel(mark)} editor={editor} />
      ))}
    </ul>
  )

/**
 * Plain strings and the one editor object, so that memo's shallow comparison holds. Taking the
 * whole mark as a prop would render an entry again whenever its object is replaced.
 */
type MarkEntryProps = { id: string; source: string; label: string; editor: ScriptEditor }

/** Memoised: typing shifts the marks, but not what is shown of them here. */
const MarkEntry = memo(function MarkEntry({ id, source, label, editor }: MarkEntryProps) {
  function open({ currentTarget }: MouseEvent) {
    // Looks the mark up at the click, since an entry that wasn't rendered again knows nothing of
    // shifted positions. If the mark has gone meanwhile, the click does nothing.
    const mark = editor.store.read().script.annotations.find(mark => mark.id === id)
    if (!mark) return
    editor.selectAnnotation(mark)
    editor.openAnnotationMenu(menuOf(mark), currentTarget.getBoundingClientRect(), mark, mark)
  }
  // `detail` is the click count, which is 0 when a button is pressed by keyboard.
  function remove({ currentTarget, detail }: MouseEvent) {
    // The neighbour is found before the removal, while the entry is still in the list. Of marks A,
    // B and C, deleting B leads to C and deleting C leads to B; a sole mark has no neighbour and
    // the focus isn't moved.
    const entry = currentTarget.parentElement
    const neighbour = entry?.nextElementSibling ?? entry?.previousElementSibling
    // Relies on the delete button being the last child of its entry; anything added after it would
    // get the focus instead.
    const next = neighbour?.querySelector<HTMLElement>(':scope > :last-child')
    editor.removeAnnotation(id)
    // By keyboard: focuses the next mark's delete button.
    if (detail === 0) next?.focus()
  }
  return (
    <li className="tag">
      <button type="button" className="cut" onClick={open}>
        {source && `${source} · `}
        {label}
      </button>
      <button
        type="button"
        aria-label={`删除${label}`}
        // Keeps the caret in the text when a mark is deleted with the mouse.
        onMouseDown={event => event.preventDefault()}
        onClick={remove}
      >
        <X className="icon" />
      </button>
    </li>
  )
})
