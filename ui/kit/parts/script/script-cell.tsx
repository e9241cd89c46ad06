import { type FocusEvent, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { Button } from '../buttons.tsx'
import { cellKey, startCellSession } from './cell-session.ts'

export type EditableScriptCellProps = {
  label: string
  value: string
  onChange(value: string): void
  disabled?: boolean
  /** Takes numbers above 0 only; what else is typed is dropped. */
  numeric?: boolean
  suffix?: ReactNode
  placeholder?: string
}

/** A value of a script table that is edited in its place. */
export function EditableScriptCell(props: EditableScriptCellProps) {
  const { label, value, disabled = false, suffix, placeholder = '点击编辑' } = props
  const [editing, setEditing] = useState(false)
  const comesBack = useRef(false)
  if (editing && disabled) setEditing(false)
  if (editing && !disabled)
    return (
      <CellEditor
        {...props}
        onEnd={byHand => {
          comesBack.current = byHand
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
  /** By hand: with a key or a button, so that the focus belongs to the cell again. */
  onEnd(byHand: boolean): void
}

function CellEditor({ label, value, onChange, numeric = false, onEnd }: EditorProps) {
  const [draft, setDraft] = useState(value)
  const [session] = useState(() => startCellSession({ numeric }))
  const editor = useRef<HTMLDivElement>(null)

  const end = (text: string | null, byHand = true) => {
    if (session.end(text, onChange)) onEnd(byHand)
  }
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const does = editor.current?.contains(event.target as Node) && cellKey(event, numeric)
    if (!does) return
    event.preventDefault()
    event.stopPropagation()
    end(does === 'save' ? draft : null)
  })
  // A dialog around the table hears Escape on the document, before any handler of an element inside it.
  useEffect(() => {
    window.addEventListener('keydown', onKey, true)
    return () => window.removeEventListener('keydown', onKey, true)
  }, [])

  const field = { 'aria-label': label, className: 'input', value: draft }
  const writeOn = ({ target }: FocusEvent<HTMLTextAreaElement>) =>
    target.setSelectionRange(target.value.length, target.value.length)
  const staysHere = { size: 'sm', onMouseDown: (event: { preventDefault(): void }) => event.preventDefault() } as const
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only watches the focus leave its controls
    <div
      ref={editor}
      className="script-editor"
      onBlur={(event: FocusEvent) => !event.currentTarget.contains(event.relatedTarget) && end(draft, false)}
    >
      {numeric ? (
        // biome-ignore lint/a11y/noAutofocus: the user just pressed the cell to type here
        <input {...field} type="number" step="any" autoFocus onChange={event => setDraft(event.target.value)} />
      ) : (
        // biome-ignore lint/a11y/noAutofocus: the user just pressed the cell to type here
        <textarea {...field} rows={5} autoFocus onFocus={writeOn} onChange={event => setDraft(event.target.value)} />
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
