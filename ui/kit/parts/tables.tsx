import { Image } from 'lucide-react'
import {
  type ComponentProps,
  type FocusEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react'
import { Button } from './buttons.tsx'
import { classes } from './classes.ts'
import { onLeave } from './fields/typed-values.tsx'

/** A table of records; number columns carry the class `number`. */
export const Table = ({ className, ...rest }: ComponentProps<'table'>) => (
  <table {...rest} className={classes('table', className)} />
)

export type PagerProps = { page: number; pages: number; onPage(page: number): void }

/** Turns the pages of a long list; pages count from 1. */
export const Pager = ({ page, pages, onPage }: PagerProps) => (
  <nav className="pager" aria-label="分页">
    <Button variant="ghost" size="sm" disabled={page <= 1} onClick={() => onPage(page - 1)}>
      上一页
    </Button>
    <span aria-live="polite">
      {page} / {pages}
    </span>
    <Button variant="ghost" size="sm" disabled={page >= pages} onClick={() => onPage(page + 1)}>
      下一页
    </Button>
  </nav>
)

export type ScriptTableProps = {
  label: string
  columns: readonly { title: string; width: number | string }[]
  /** The rows of the table's body. */
  children: ReactNode
  minWidth?: number
}

/** The wide tables of shots and lines. They scroll sideways, also by the keyboard. */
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

/** The reference pictures of a shot. */
export const ReferenceThumbs = ({ items }: { items: readonly { id: string; url?: string; label: string }[] }) => (
  <div className="reference-thumbs">
    {items.map(({ id, url, label }) => (
      <figure key={id}>
        <Image className="icon" aria-hidden="true" />
        {url && (
          <img
            key={url}
            src={url}
            alt=""
            loading="lazy"
            onError={event => event.currentTarget.setAttribute('hidden', '')}
          />
        )}
        <figcaption>{label}</figcaption>
      </figure>
    ))}
  </div>
)

export type EditableScriptCellProps = {
  label: string
  value: string
  onChange(value: string): void
  disabled?: boolean
  /** Accepts only numbers above 0; other input is dropped. */
  numeric?: boolean
  suffix?: ReactNode
  placeholder?: string
}

/** A cell of a script table that is edited in place. */
export function EditableScriptCell(props: EditableScriptCellProps) {
  const { label, value, disabled = false, suffix, placeholder = '点击编辑' } = props
  const [editing, setEditing] = useState(false)
  const comesBack = useRef(false)
  if (editing && disabled) setEditing(false)
  if (editing && !disabled)
    return (
      <CellEditor
        {...props}
        onEnd={focused => {
          comesBack.current = focused
          setEditing(false)
        }}
      />
    )
  return (
    <button
      ref={button => {
        if (button && comesBack.current) button.focus()
        comesBack.current = false
      }}
      type="button"
      className="script-cell"
      aria-label={`编辑${label}`}
      aria-description={value}
      disabled={disabled}
      onClick={() => setEditing(true)}
    >
      {value || <span className="quiet">{placeholder}</span>}
      {suffix}
    </button>
  )
}

type EditorProps = EditableScriptCellProps & {
  /** True when the editing ended with the focus still in the editor: the cell then gets it back. */
  onEnd(focused: boolean): void
}

/** Puts the caret behind the text. */
const writeOn = (area: HTMLTextAreaElement | null) => area?.setSelectionRange(area.value.length, area.value.length)

function CellEditor({ label, value, onChange, numeric = false, onEnd }: EditorProps) {
  const [draft, setDraft] = useState(value)
  const [session] = useState(() => startCellSession({ numeric }))
  const editor = useRef<HTMLDivElement>(null)

  const end = (text: string | null, focused = true) => {
    if (session.end(text, onChange)) onEnd(focused)
  }
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const does = editor.current?.contains(event.target as Node) && cellKey(event, numeric)
    if (!does) return
    event.preventDefault()
    event.stopPropagation()
    end(does === 'save' ? draft : null)
  })
  // Listens on the window in the capture phase: a surrounding dialog handles Escape on the document, before any handler
  // of an element inside it.
  useEffect(() => {
    window.addEventListener('keydown', onKey, true)
    return () => window.removeEventListener('keydown', onKey, true)
  }, [])

  const field = { 'aria-label': label, className: 'input', value: draft }
  const staysHere = { size: 'sm', onMouseDown: (event: { preventDefault(): void }) => event.preventDefault() } as const
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only listens for the focus leaving its controls
    <div
      ref={editor}
      className="script-editor"
      // After `leaveField`, whose event isn't trusted, the focus is still here.
      onBlur={(event: FocusEvent) =>
        !event.currentTarget.contains(event.relatedTarget) && onLeave(() => end(draft, !event.isTrusted))(event)
      }
    >
      {numeric ? (
        // biome-ignore lint/a11y/noAutofocus: the user just pressed the cell to type here
        <input {...field} type="number" step="any" autoFocus onChange={event => setDraft(event.target.value)} />
      ) : (
        // biome-ignore lint/a11y/noAutofocus: the user just pressed the cell to type here
        <textarea {...field} rows={5} autoFocus ref={writeOn} onChange={event => setDraft(event.target.value)} />
      )}
      <div className="actions">
        <Button {...staysHere} variant="ghost" onClick={() => end(null)}>
          取消
        </Button>
        <Button {...staysHere} variant="secondary" onClick={() => end(draft)}>
          保存
        </Button>
      </div>
    </div>
  )
}

type Key = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'isComposing'>

/** What a key does in a cell's editor; Enter without Ctrl or Command breaks the line of a text. */
export function cellKey({ key, ctrlKey, metaKey, isComposing }: Key, numeric: boolean): 'save' | 'cancel' | undefined {
  if (isComposing) return
  if (key === 'Escape') return 'cancel'
  if (key === 'Enter' && (numeric || ctrlKey || metaKey)) return 'save'
}

const isPositive = (text: string) => Number.isFinite(Number(text)) && Number(text) > 0

/** One editing session of a cell. Only the first end counts: the blur after 保存 or 取消 changes nothing more. */
export function startCellSession({ numeric }: { numeric: boolean }) {
  let ended = false
  return {
    /** Stores the draft if it is valid (null cancels); true if this call ended the session. */
    end(draft: string | null, store: (value: string) => void): boolean {
      if (ended) return false
      ended = true
      if (draft !== null && (!numeric || isPositive(draft))) store(draft)
      return true
    },
  }
}
