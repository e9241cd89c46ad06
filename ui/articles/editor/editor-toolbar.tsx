/*
 * Draws the formatting toolbar and turns its clicks into commands for the editor. Tables of rows
 * describe the plain buttons, which pass their command to `runEditorAction`; the store
 * `controls.toolbar` brings back the font size and the pressed commands to show. Links and
 * pictures go another way: `beginInsertion` yields the state that opens the dialog. A preview
 * locks the whole bar.
 */
import {
  Bold,
  Image,
  IndentDecrease,
  IndentIncrease,
  Italic,
  Link,
  List,
  ListOrdered,
  type LucideIcon,
  Minus,
  Redo2,
  RemoveFormatting,
  Strikethrough,
  TextAlignCenter,
  TextAlignEnd,
  TextAlignJustify,
  TextAlignStart,
  TextQuote,
  Underline,
  Undo2,
} from 'lucide-react'
import { type MouseEvent, memo, useCallback, useState } from 'react'
import { NativeSelect, oneStop, Tool } from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import type { EditorControls } from './article-editor.ts'
import { editorFontSizes } from './document/index.ts'
import { InsertDialog } from './insert-dialog.tsx'
import { beginInsertion, type Insertion, type InsertKind } from './insertion.ts'
import type { ArticleEditor } from './use-article-editor.ts'
import './editor.css'

/**
 * `command` is both what the editor runs and what `pressed` is searched for; `value` is its
 * argument, as in `formatBlock` with `blockquote`. Rows without `toggles`, such as undo, get no
 * `aria-pressed`, because they have no on or off.
 */
type ToolRow = { label: string; icon: LucideIcon; command: string; value?: string; toggles?: boolean }

const formats: readonly ToolRow[] = [
  { label: '加粗', icon: Bold, command: 'bold', toggles: true },
  { label: '斜体', icon: Italic, command: 'italic', toggles: true },
  { label: '下划线', icon: Underline, command: 'underline', toggles: true },
  { label: '删除线', icon: Strikethrough, command: 'strikeThrough', toggles: true },
  { label: '左对齐', icon: TextAlignStart, command: 'justifyLeft', toggles: true },
  { label: '居中', icon: TextAlignCenter, command: 'justifyCenter', toggles: true },
  { label: '右对齐', icon: TextAlignEnd, command: 'justifyRight', toggles: true },
  { label: '两端对齐', icon: TextAlignJustify, command: 'justifyFull', toggles: true },
  { label: '有序列表', icon: ListOrdered, command: 'insertOrderedList', toggles: true },
  { label: '无序列表', icon: List, command: 'insertUnorderedList', toggles: true },
  { label: '引用', icon: TextQuote, command: 'formatBlock', value: 'blockquote', toggles: true },
  { label: '增加缩进', icon: IndentIncrease, command: 'indent' },
  { label: '减少缩进', icon: IndentDecrease, command: 'outdent' },
]
/**
 * Separate from the other rows because these open a dialog instead of running a command at once.
 */
const insertions: readonly { label: string; icon: LucideIcon; kind: InsertKind }[] = [
  { label: '插入链接', icon: Link, kind: 'link' },
  { label: '插入图片', icon: Image, kind: 'image' },
]
const others: readonly ToolRow[] = [
  { label: '插入分割线', icon: Minus, command: 'insertHorizontalRule' },
  { label: '撤销', icon: Undo2, command: 'undo' },
  { label: '重做', icon: Redo2, command: 'redo' },
  { label: '清除格式', icon: RemoveFormatting, command: 'removeFormat' },
]

/** A press on a button must not take the focus, and with it the selection, out of the editor. */
const keepFocus = (event: MouseEvent) => {
  // The size list is left out, since cancelling the press would keep it from opening.
  if (event.target instanceof Element && event.target.closest('button')) event.preventDefault()
}

/** The formatting toolbar of the open article, shown in the write view's top bar. */
export const EditorToolbar = ({ editor: { controls, preview } }: { editor: ArticleEditor }) => (
  <Toolbar controls={controls} locked={preview !== null} />
)

/** Memoised: the live preview of a generation doesn't render it again. */
const Toolbar = memo(({ controls, locked }: { controls: EditorControls; locked: boolean }) => {
  const { runEditorAction } = controls
  const { fontSize, pressed } = useStore(controls.toolbar)
  const [insertion, setInsertion] = useState<Insertion | null>(null)
  // Stable functions: a new `onPick` would change the ref callback in `ColourTool`, which would
  // detach its listener and attach it again.
  const paint = useCallback((colour: string) => runEditorAction('foreColor', colour), [runEditorAction])
  const mark = useCallback((colour: string) => runEditorAction('hiliteColor', colour), [runEditorAction])
  // Strings, as `fontSize` is compared with them. A size that isn't in the list is put before it
  // as an option of its own, or the select would have no option to show for it.
  const sizes = editorFontSizes.map(String)

  const tool = ({ label, icon: Icon, command, value, toggles }: ToolRow) => (
    <Tool
      key={label}
      label={label}
      {...(toggles && { 'aria-pressed': pressed.includes(command) })}
      onClick={() => runEditorAction(command, value)}
    >
      <Icon className="icon" />
    </Tool>
  )
  // `inert` is what keeps pointer and keyboard out while locked; `aria-disabled` is only the
  // announced state.
  return (
    <div
      className="article-toolbar"
      role="toolbar"
      aria-label="文字格式"
      aria-disabled={locked || undefined}
      inert={locked}
      onMouseDown={keepFocus}
    >
      <NativeSelect
        aria-label="字号"
        title="字号"
        value={fontSize}
        onChange={event => runEditorAction('fontSize', Number(event.target.value))}
      >
        {(sizes.includes(fontSize) ? sizes : [fontSize, ...sizes]).map(size => (
          <option key={size} value={size}>
            {size}px
          </option>
        ))}
      </NativeSelect>
      <ColourTool label="文字颜色" sign="A" first="#374151" onPick={paint} />
      <ColourTool label="背景色" sign="▰" first="#fff4df" onPick={mark} />
      <div className="tools" ref={oneStop}>
        {formats.map(tool)}
        {insertions.map(({ label, icon: Icon, kind }) => (
          <Tool key={label} label={label} onClick={() => setInsertion(beginInsertion(controls, kind))}>
            <Icon className="icon" />
          </Tool>
        ))}
        {others.map(tool)}
      </div>
      {insertion && <InsertDialog controls={controls} insertion={insertion} onClose={() => setInsertion(null)} />}
    </div>
  )
})

type ColourToolProps = { label: string; sign: string; first: string; onPick(colour: string): void }

/** Picks a colour. Listens to the native `change` event, which fires once per choice, as each is an undo step. */
function ColourTool({ label, sign, first, onPick }: ColourToolProps) {
  const [colour, setColour] = useState(first)
  // React's `onChange` follows the native `input` event, which fires while the colour is still
  // being dragged, so the listener is attached by hand through the ref. The returned function
  // takes it off when the input goes or `onPick` changes.
  const hear = useCallback(
    (input: HTMLInputElement | null) => {
      const picked = () => {
        if (!input) return
        // The swatch is coloured from this state, while the input keeps its own value: it has only
        // a `defaultValue`.
        setColour(input.value)
        onPick(input.value)
      }
      input?.addEventListener('change', picked)
      return () => input?.removeEventListener('change', picked)
    },
    [onPick],
  )
  return (
    <label className="tool colour-tool" title={label}>
      <span aria-hidden="true">{sign}</span>
      <i style={{ background: colour }} />
      <input ref={hear} type="color" className="only-spoken" aria-label={label} defaultValue={first} />
    </label>
  )
}
