/*
 * Provides the table, the id input and the dialog for mapping CRM fields to values of this
 * program. The owner keeps the rows: the table only reports adding, editing and removing, and the
 * dialog edits a copy of one entry and hands it back through onConfirm. Closing without confirming
 * leaves the owner's entry as it was.
 */
import { Pencil, Plus, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Options } from '#ui/console/shared/options.tsx'
import {
  Button,
  Dialog,
  DialogContent,
  DialogFooter,
  DialogTitle,
  Field,
  Input,
  NativeSelect,
  NumberInput,
  Radios,
  RemoveTool,
  Table,
  Tool,
  useHeldWork,
  useLastShown,
} from '#ui/kit/parts/index.ts'

/**
 * At 99 stored rows another can be added; from 100 on the button is disabled.
 */
const MOST_ROWS = 100

/**
 * The cells are ready-made nodes, so the owner can put text in one row and an input in another.
 * The plain name in edit is needed for the labels of the tools.
 */
type MappingRow = {
  id: string
  name: ReactNode
  fieldId: ReactNode
  value: ReactNode
  /** Only for rows that the user has added. */
  edit?: { name: string; onEdit(): void; onRemove(): void }
}

type MappingTableProps = {
  label: string
  /** The CRM's word for its fields. */
  subject: string
  idTitle: string
  /**
   * May hold rows that aren't stored, which is why the limit is checked against count and not
   * against the length of this list.
   */
  rows: readonly MappingRow[]
  /** The number of stored rows. */
  count: number
  onAdd(): void
}

export const MappingTable = ({ label, subject, idTitle, rows, count, onAdd }: MappingTableProps) => (
  <div className="stack">
    <Table aria-label={label} className="mapping-table">
      <thead>
        <tr>
          <th scope="col">{subject}</th>
          <th scope="col">{idTitle}</th>
          <th scope="col">取值方式</th>
          <th scope="col">操作</th>
        </tr>
      </thead>
      <tbody>
        {rows.map(({ id, name, fieldId, value, edit }) => (
          <tr key={id}>
            <td>{name}</td>
            <td>{fieldId}</td>
            <td>{value}</td>
            <td>
              {edit && (
                <span className="beside tools">
                  <Tool label={`编辑${subject}${edit.name}`} onClick={edit.onEdit}>
                    <Pencil className="icon" />
                  </Tool>
                  <RemoveTool label={`删除${subject}${edit.name}`} onClick={edit.onRemove}>
                    <Trash2 className="icon" />
                  </RemoveTool>
                </span>
              )}
            </td>
          </tr>
        ))}
      </tbody>
    </Table>
    <Button variant="outline" size="sm" className="start" disabled={count >= MOST_ROWS} onClick={onAdd}>
      <Plus className="icon" />
      添加一条
    </Button>
  </div>
)

/**
 * The owner works with undefined for an empty input, while NumberInput uses null, so the component
 * converts both ways. An id of 0 isn't mistaken for empty, provided that min allows it.
 */
type OutsideIdInputProps = {
  label: string
  value: number | undefined
  min?: number
  onChange(value: number | undefined): void
}

/** An id from the CRM. Undefined if the input is empty. */
export const OutsideIdInput = ({ label, value, min = 1, onChange }: OutsideIdInputProps) => (
  <NumberInput<null>
    aria-label={label}
    placeholder="请输入"
    min={min}
    max={9_999_999_999}
    empty={null}
    value={value ?? null}
    onChange={id => onChange(id ?? undefined)}
  />
)

/** The text for a mapped value of this program. */
export const valueText = (label: string): string => `Morvia字段 - ${label}`

/** Maps a CRM field to a field of this program or to a fixed text. */
export type MappingEntry = { name: string; id: string; mode: 'field' | 'fixed'; key: string; text: string }

/**
 * Shared by all new rows, so it must not be mutated. The form copies it on each change.
 */
export const newEntry: MappingEntry = { name: '', id: '', mode: 'field', key: '', text: '' }

type MappingDialogProps = {
  /** Null while the dialog is closed. */
  entry: MappingEntry | null
  title: string
  /** The labels of the CRM field's name and id. */
  nameLabel: string
  idLabel: string
  idProps: { inputMode?: 'numeric'; maxLength: number }
  values: readonly (readonly [key: string, label: string])[]
  /** Values that other rows use and that may occur only once. */
  taken?: readonly string[]
  /** The error if some values couldn't be loaded. */
  trouble?: string
  /**
   * Gets the entry as typed, before the name is trimmed for onConfirm.
   */
  isReady(entry: MappingEntry): boolean
  onConfirm(entry: MappingEntry): void
  onClose(): void
}

/**
 * The form is rendered from shown, not from entry, so it doesn't require entry to be non-null
 * while the dialog closes.
 */
export function MappingDialog({ entry, title, onClose, ...form }: MappingDialogProps) {
  const shown = useLastShown(entry)
  return (
    <Dialog open={entry !== null} onOpenChange={next => !next && onClose()}>
      <DialogContent className="mapping-dialog" aria-describedby={undefined}>
        <DialogTitle>{title}</DialogTitle>
        {shown && <MappingForm {...form} start={shown} onClose={onClose} />}
      </DialogContent>
    </Dialog>
  )
}

type MappingFormProps = Omit<MappingDialogProps, 'entry' | 'title'> & { start: MappingEntry }

function MappingForm(props: MappingFormProps) {
  const { start, nameLabel, idLabel, idProps, values, taken = [], trouble, isReady, onConfirm, onClose } = props
  // The start entry is read only when the form mounts. Passing another one to a mounted form
  // doesn't replace what has been typed.
  const [entry, setEntry] = useState(start)
  // Compares objects, not contents: each change makes a new object, so the work counts as held
  // from the first edit, even if the old text is typed back.
  useHeldWork(entry !== start)
  // Switching the mode keeps both key and text, so the user can switch back without loss. The
  // confirmed entry may therefore carry both, and its receiver must go by mode. A key in taken
  // stays selectable if it is the row's own: with start.key a and taken [a, b], only b is
  // disabled.
  const change = (part: Partial<MappingEntry>) => setEntry({ ...entry, ...part })
  return (
    <>
      <Field label={nameLabel}>
        <Input maxLength={160} value={entry.name} onChange={event => change({ name: event.target.value })} />
      </Field>
      <Field label={idLabel}>
        <Input {...idProps} value={entry.id} onChange={event => change({ id: event.target.value })} />
      </Field>
      <fieldset className="stack">
        <legend>取值方式</legend>
        <Radios
          label="取值方式"
          value={entry.mode}
          options={[
            { value: 'field', label: 'Morvia字段' },
            { value: 'fixed', label: '固定值' },
          ]}
          onChange={mode => change({ mode })}
        />
      </fieldset>
      {entry.mode === 'field' ? (
        <Field label="Morvia字段" error={trouble}>
          <NativeSelect value={entry.key} onChange={event => change({ key: event.target.value })}>
            <Options first="请选择" options={values} isDisabled={key => taken.includes(key) && key !== start.key} />
          </NativeSelect>
        </Field>
      ) : (
        <Field label="固定值">
          <Input maxLength={2000} value={entry.text} onChange={event => change({ text: event.target.value })} />
        </Field>
      )}
      <DialogFooter>
        <Button variant="outline" onClick={onClose}>
          取消
        </Button>
        <Button disabled={!isReady(entry)} onClick={() => onConfirm({ ...entry, name: entry.name.trim() })}>
          确定
        </Button>
      </DialogFooter>
    </>
  )
}
