import {
  type ClipboardEvent,
  type DragEvent,
  type KeyboardEvent,
  type Ref,
  useEffect,
  useImperativeHandle,
  useRef,
} from 'react'
import { useLatest } from '#ui/kit/use-latest.ts'

export type SurfaceHandle = {
  readonly element: HTMLElement | null
  /** Keeps where the user is, or goes to `range`, before something else takes the focus. */
  keepPlace(range?: Range): void
  /** Brings the focus and the selection back; where none was kept, to the start or, if asked, to the end. */
  restorePlace(otherwise?: 'end'): void
  /** The text was put there anew: no place in it is where the user was. */
  forgetPlace(): void
  /** The selection inside the surface, or none. */
  selection(): Range | null
  /** Runs one of the browser's editing commands at the kept place; its own undo history knows it. */
  execute(command: string, argument?: string): void
}

export type EditableSurfaceProps = {
  ref: Ref<SurfaceHandle>
  label: string
  disabled?: boolean
  className?: string
  /** `spelling`: an input method is still at it, and its text can't be refused yet. */
  onInput(spelling: boolean): void
  /** Before `length` more characters stand there; false refuses them. */
  admits?(length: number): boolean
  /** `html` and `text` of what is pasted; a drop gives its text only. */
  onPaste(content: { html: string; text: string }): void
  onUndo(): void
  onRedo(): void
  /** The keys for formats, in place of what the browser would do: it also knows some that a text can't hold. */
  onFormat?(format: 'bold' | 'italic' | 'underline'): void
  onPressed?(target: EventTarget): void
}

const formats: Readonly<Record<string, 'bold' | 'italic' | 'underline'>> = { b: 'bold', i: 'italic', u: 'underline' }

/** A text that is edited where it stands. What goes into it and what comes out is the caller's to clean. */
export function EditableSurface(props: EditableSurfaceProps) {
  const {
    ref,
    label,
    disabled = false,
    className,
    onInput,
    admits,
    onPaste,
    onUndo,
    onRedo,
    onFormat,
    onPressed,
  } = props
  const element = useRef<HTMLDivElement>(null)
  const place = useRef<Range | null>(null)

  const inside = (range: Range | null | undefined) =>
    range && element.current?.contains(range.commonAncestorContainer) ? range : null
  function selection(): Range | null {
    const now = getSelection()
    return inside(now?.rangeCount ? now.getRangeAt(0) : null)
  }
  function select(range: Range) {
    const now = getSelection()
    now?.removeAllRanges()
    now?.addRange(range)
  }
  function keepPlace(range?: Range) {
    // Selected, too: what takes the focus next reads it once more.
    if (range) select(range)
    place.current = selection()?.cloneRange() ?? place.current
  }
  function restorePlace(otherwise?: 'end') {
    // A selection made by the key before this one may not have been told yet.
    if (document.activeElement === element.current) keepPlace()
    element.current?.focus()
    const kept = inside(place.current)
    if (kept) select(kept)
    else if (otherwise && element.current) {
      getSelection()?.selectAllChildren(element.current)
      getSelection()?.collapseToEnd()
    }
  }
  useImperativeHandle(ref, () => ({
    get element() {
      return element.current
    },
    keepPlace,
    restorePlace,
    forgetPlace() {
      place.current = null
    },
    selection,
    execute(command, argument) {
      document.execCommand(command, false, argument)
    },
  }))

  const admitting = useLatest(admits)
  useEffect(() => {
    const surface = element.current
    // React's event of this name is another one.
    function check(event: InputEvent) {
      if (!event.inputType.startsWith('insert') || event.isComposing) return
      const replaced = getSelection()?.toString().length ?? 0
      if (admitting.current?.((event.data?.length ?? 1) - replaced) === false) event.preventDefault()
    }
    surface?.addEventListener('beforeinput', check)
    return () => surface?.removeEventListener('beforeinput', check)
  }, [])

  const keeping = useLatest(keepPlace)
  // A selection may also end outside, where the button of the mouse is let go.
  useEffect(() => {
    const keep = () => {
      // Behind a dialog the browser moves it as it likes.
      if (document.activeElement === element.current) keeping.current()
    }
    document.addEventListener('selectionchange', keep)
    return () => document.removeEventListener('selectionchange', keep)
  }, [])
  function onKeyDown(event: KeyboardEvent) {
    if (!(event.ctrlKey || event.metaKey) || event.altKey) return
    const key = event.key.toLowerCase()
    const format = formats[key]
    const run = key === 'y' || (key === 'z' && event.shiftKey) ? onRedo : key === 'z' ? onUndo : null
    if (!run && !(format && onFormat)) return
    event.preventDefault()
    if (run) run()
    else if (format) onFormat?.(format)
  }
  /** A file brings no words: what is selected stays. */
  function take(html: string, text: string) {
    if (html || text) onPaste({ html, text })
  }
  function paste(event: ClipboardEvent) {
    event.preventDefault()
    take(event.clipboardData.getData('text/html'), event.clipboardData.getData('text/plain'))
  }
  function drop(event: DragEvent) {
    event.preventDefault()
    take('', event.dataTransfer.getData('text/plain'))
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: formatted text doesn't fit into a text area
    <div
      ref={element}
      className={className}
      role="textbox"
      tabIndex={0}
      aria-multiline="true"
      aria-label={label}
      aria-disabled={disabled || undefined}
      contentEditable={!disabled}
      suppressContentEditableWarning
      onInput={event => onInput((event.nativeEvent as InputEvent).isComposing)}
      onCompositionEnd={() => onInput(false)}
      onKeyDown={onKeyDown}
      onBlur={() => keepPlace()}
      onPaste={paste}
      onDragOver={event => event.preventDefault()}
      onDrop={drop}
      onClick={event => onPressed?.(event.target)}
    />
  )
}
