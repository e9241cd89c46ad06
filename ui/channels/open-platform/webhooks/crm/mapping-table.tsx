/*
 * Renders the table in which a CRM's fields are mapped, with an input for numeric outside IDs and
 * the wording for values taken from Morvia. The table holds no state: the caller passes finished
 * cells and callbacks, and hears about add, edit and remove through them.
 */
import { Pencil, Plus, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, NumberInput, RemoveTool, Table, Tool } from '#ui/kit/parts/index.ts'

/**
 * Compared with `count`, not with `rows.length`, so built-in rows that a caller puts in front
 * don't use up the limit. With 99 stored rows the add button works; at 100 it is disabled.
 */
const MOST_ROWS = 100

/**
 * `id` serves as the React key, so it must be unique among all rows of one table, built-in ones
 * included. Cells are nodes so that a caller can put an input in them.
 */
type MappingRow = {
  id: string
  name: ReactNode
  fieldId: ReactNode
  value: ReactNode
  /** Rows that somebody has added can be changed and removed again. */
  edit?: { name: string; onEdit(): void; onRemove(): void }
}

type MappingTableProps = {
  label: string
  /** What the CRM calls its fields. */
  subject: string
  idTitle: string
  rows: readonly MappingRow[]
  /** How many of them are stored. */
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
 * Callers know "no number" as undefined while the input uses null, so it is converted both ways.
 * Only null and undefined count as none: a 0 stays 0 where `min` allows it.
 */
type OutsideIdInputProps = {
  label: string
  value: number | undefined
  min?: number
  onChange(value: number | undefined): void
}

/** A number that the CRM knows something by; an emptied field is none. */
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

/** How a value of Morvia stands in a table. */
export const valueText = (label: string): string => `Morvia字段 - ${label}`
