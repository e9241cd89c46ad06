/*
 * Lays out wide script tables whose cells turn into small editors when clicked. The caller owns
 * the values and passes rows as children; a cell keeps only a draft and hands it back through
 * `onChange` when the edit ends with a save. Thumbnails for a row's references are drawn from a
 * plain list.
 */
import { Image } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { Button } from './buttons.tsx'

export type ScriptTableProps = {
  label: string
  /**
   * Titles serve as React keys, so they must be unique within a table.
   */
  columns: readonly { title: string; width: number | string }[]
  /** The rows of the table's body. */
  children: ReactNode
  /**
   * In pixels; a container narrower than this has to scroll.
   */
  minWidth?: number
}

/** The wide tables of shots and lines; they scroll sideways, with the keyboard too. */
export const ScriptTable = ({ label, columns, children, minWidth = 1000 }: ScriptTableProps) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: a region that scrolls must be reachable with the keyboard
  <section className="script-table" aria-label={label} tabIndex={0}>
    <table className="table" style={{ minWidth }}>
      <caption className="only-spoken">{label}</caption>
      <colgroup>
        {columns.map(({ title, width }) => (
          <col key={title} style={{ width }} />
        ))}
      </colgroup>
      <thead>
        <tr>
          {columns.map(({ title }) => (
            <th key={title} scope="col">
              {title}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>{children}</tbody>
    </table>
  </section>
)

export type EditableScriptCellProps = {
  label: string
  value: string
  /**
   * Gets the draft as a string, for numeric cells too, and also when it equals the old value.
   */
  onChange(value: string): void
  disabled?: boolean
  numeric?: boolean
  suffix?: ReactNode
  placeholder?: string
}

/** A value of a script table that is edited in its place. */
export function EditableScriptCell(props: EditableScriptCellProps) {
  const { label, value, onChange, disabled = false, numeric = false, suffix, placeholder = '点击编辑' } = props
  // Undefined means closed; an empty string is an open editor with nothing in it.
  const [draft, setDraft] = useState<string>()
  // A ref, because it must change at once: closing removes the focused field, and a blur that
  // follows would otherwise save after a cancel.
  const ended = useRef(true)
  const editing = draft !== undefined && !disabled
  // Drops the draft when the cell is disabled, so that enabling it again doesn't reopen an old
  // edit.
  useEffect(() => {
    if (!disabled) return
    ended.current = true
    setDraft(undefined)
  }, [disabled])

  const open = () => {
    ended.current = false
    setDraft(value)
  }
  const end = (save: boolean) => {
    if (ended.current) return
    ended.current = true
    setDraft(undefined)
    // `draft` is still this render's value despite the reset above. A numeric draft of "", "0" or
    // "-1" is dropped without a word, and the old value stays.
    if (save && draft !== undefined && !disabled && (!numeric || Number(draft) > 0)) onChange(draft)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing, Enter and Escape belong to its candidate list.
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape') {
      event.stopPropagation()
      end(false)
    }
    // In the textarea a plain Enter makes a new line, so saving there takes Ctrl or Cmd.
    if (event.key === 'Enter' && (numeric || event.ctrlKey || event.metaKey)) {
      event.preventDefault()
      end(true)
    }
  }

  if (!editing)
    return (
      <button type="button" className="script-cell" aria-label={`编辑${label}`} disabled={disabled} onClick={open}>
        {value ? value : <span className="quiet">{placeholder}</span>}
        {suffix}
      </button>
    )
  // The focus matters: without it there would be no blur to save on. The buttons below prevent
  // mousedown so that the field keeps it.
  const field = { 'aria-label': label, className: 'input', value: draft, autoFocus: true, onKeyDown }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: leaving the whole editor saves
    <div className="script-editor" onBlur={event => !event.currentTarget.contains(event.relatedTarget) && end(true)}>
      {numeric ? (
        <input type="number" step="any" {...field} onChange={event => setDraft(event.target.value)} />
      ) : (
        <textarea rows={5} {...field} onChange={event => setDraft(event.target.value)} />
      )}
      <div className="actions">
        <Button variant="ghost" size="sm" onMouseDown={event => event.preventDefault()} onClick={() => end(false)}>
          取消
        </Button>
        <Button variant="secondary" size="sm" onMouseDown={event => event.preventDefault()} onClick={() => end(true)}>
          保存
        </Button>
      </div>
    </div>
  )
}

/** The pictures that a shot refers to. */
export const ReferenceThumbs = ({ items }: { items: readonly { id: string; url?: string; label: string }[] }) => (
  <div className="reference-thumbs">
    {items.map(({ id, url, label }) => (
      <figure key={id}>
        <Image className="icon" aria-hidden="true" />
        {url && (
          <img src={url} alt="" loading="lazy" onError={event => event.currentTarget.setAttribute('hidden', '')} />
        )}
        <figcaption>{label}</figcaption>
      </figure>
    ))}
  </div>
)
