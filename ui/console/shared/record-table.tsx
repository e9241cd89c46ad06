/*
 * Shows records in a table whose columns the caller defines, and draws a loading, failure or empty
 * view in its place when there are no rows to show. The list's state comes in ready-made: nothing
 * here fetches, and retrying or turning a page just calls back to the owner. Table and footer
 * share no state, so the caller has to feed both from the same list.
 */
import './shared.css'
import { Inbox } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, FailedFace, LoadingFace, Table } from '#ui/kit/parts/index.ts'
import type { ListState } from './use-paged-list.ts'

export type Column<Row> = {
  title: ReactNode
  /** Stable where the title isn't text. */
  id?: string
  cell(row: Row): ReactNode
  className?: string
  width?: string
}

export const ConsoleEmptyState = ({ text }: { text: string }) => (
  <div className="console-empty">
    <Inbox className="icon" aria-hidden="true" />
    <p>{text}</p>
  </div>
)

export type RecordTableProps<Row extends { id: string }> = {
  label: string
  list: ListState<Row>
  columns: readonly Column<Row>[]
  empty: ReactNode
  onOpen?(row: Row): void
}

/** A list of records with its faces: on the way, failed, empty. A refresh leaves what is seen where it is. */
export function RecordTable<Row extends { id: string }>({
  label,
  list,
  columns,
  empty,
  onOpen,
}: RecordTableProps<Row>) {
  // The order of these checks matters: the number of rows counts only once loading and failure are
  // ruled out, so a list that is still unread isn't announced as empty.
  if (list.loading) return <LoadingFace />
  if (list.failure) return <FailedFace title="暂时无法读取" text={list.failure} onRetry={list.retry} />
  if (list.rows.length === 0) return typeof empty === 'string' ? <ConsoleEmptyState text={empty} /> : empty
  // Serves as React key for col, th and td alike. An element as title would become "[object
  // Object]", so two such columns without `id` would share one key.
  const idOf = ({ id, title }: Column<Row>) => id ?? String(title)
  return (
    <div className="record-table scrolls">
      <Table aria-label={label}>
        <colgroup>
          {columns.map(column => (
            <col key={idOf(column)} style={{ width: column.width }} />
          ))}
        </colgroup>
        <thead>
          <tr>
            {columns.map(column => (
              <th key={idOf(column)} scope="col" className={column.className}>
                {column.title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {list.rows.map(row => (
            <tr key={row.id} onDoubleClick={onOpen && (() => onOpen(row))}>
              {columns.map(column => (
                <td key={idOf(column)} className={column.className}>
                  {column.cell(row)}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </Table>
    </div>
  )
}

export type ListFootProps = {
  total: number
  offset: number
  hasNext: boolean
  next(): void
  previous(): void
}

/**
 * `total` is only displayed: going back depends on `offset`, going on depends on `hasNext`.
 */
export const ListFoot = ({ total, offset, hasNext, next, previous }: ListFootProps) => (
  <footer className="list-foot">
    <span className="small quiet">共{total}条记录</span>
    <Button variant="ghost" size="sm" disabled={offset === 0} onClick={previous}>
      上一页
    </Button>
    <Button variant="ghost" size="sm" disabled={!hasNext} onClick={next}>
      下一页
    </Button>
  </footer>
)
