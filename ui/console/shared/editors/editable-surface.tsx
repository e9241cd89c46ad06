import {
  type ClipboardEvent,
  type DragEvent,
  type KeyboardEvent,
  type Ref,
  useEffect,
  useImperativeHandle,
  useRef,
} from 'react'
import { breakBehindPicture } from '#ui/kit/selected-picture.ts'
import { useLatest } from '#ui/kit/use-latest.ts'

export type SurfaceHandle = {
  readonly element: HTMLElement | null
  /** Saves the selection, or selects `range`, before something else takes the focus. */
  keepPlace(range?: Range): void
  /** Restores focus and selection. Without a saved selection the caret goes to the start or, with "end", to the end. */
  restorePlace(otherwise?: 'end'): void
  /** Forgets the saved selection, because the content was replaced. */
  forgetPlace(): void
  /** The selection if it lies inside the surface, else null. */
  selection(): Range | null
  /**
   * Runs one of the browser's editing commands at the saved selection, so that it is part of the browser's undo
   * history.
   */
  execute(command: string, argument?: string): void
}

type EditableSurfaceProps = {
  ref: Ref<SurfaceHandle>
  label: string
  disabled?: boolean
  className?: string
  /** `composing` is true during the composition of an input method, whose text can't be refused yet. */
  onInput(composing: boolean): void
  /** Called before `length` more characters are inserted; false prevents it. */
  admits?(length: number): boolean
  /** `html` and `text` of a paste; a drop has only `text`. */
  onPaste(content: { html: string; text: string }): void
  onUndo(): void
  onRedo(): void
  /** Handles the shortcuts for formats. The browser's own handling also knows formats that the text can't contain. */
  onFormat?(format: 'bold' | 'italic' | 'underline'): void
  onPressed?(target: EventTarget): void
}

/**
 * Focuses the surface with the caret behind the last letter. Not behind the element around it: an input method that
 * begins there leaves its first letter in the text.
 */
export function writeOnAt(surface: HTMLElement): void {
  surface.focus()
  let last: Node = surface
  while (last.lastChild) last = last.lastChild
  const range = new Range()
  // An empty paragraph holds a line break.
  if (last.nodeName === 'BR') range.setStartBefore(last)
  else range.setStart(last, last.textContent?.length ?? 0)
  getSelection()?.removeAllRanges()
  getSelection()?.addRange(range)
}

const formats: Readonly<Record<string, 'bold' | 'italic' | 'underline'>> = { b: 'bold', i: 'italic', u: 'underline' }

/** A contenteditable field. The caller sanitises what goes in and what comes out. */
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
    // Selects the range, too, since the selection is read again when the focus is lost.
    if (range) select(range)
    place.current = selection()?.cloneRange() ?? place.current
  }
  function restorePlace(otherwise?: 'end') {
    // A selection made by the previous key press may not have fired selectionchange yet.
    if (document.activeElement === element.current) keepPlace()
    element.current?.focus()
    const kept = inside(place.current)
    if (kept) select(kept)
    else if (otherwise && element.current) writeOnAt(element.current)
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
    // React's `onBeforeInput` is a different event, so the native one is used.
    function check(event: InputEvent) {
      breakBehindPicture(event)
      if (!event.inputType.startsWith('insert') || event.isComposing) return
      const replaced = getSelection()?.toString().length ?? 0
      if (admitting.current?.((event.data?.length ?? 1) - replaced) === false) event.preventDefault()
    }
    surface?.addEventListener('beforeinput', check)
    return () => surface?.removeEventListener('beforeinput', check)
  }, [])

  const keeping = useLatest(keepPlace)
  // On the document, since a selection by mouse may end outside the surface.
  useEffect(() => {
    const keep = () => {
      // While a dialog has the focus, the browser moves the selection arbitrarily.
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
  /** A pasted or dropped file has no text: it must not replace the selection. */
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
