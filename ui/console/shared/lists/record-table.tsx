import '../shared.css'
import { useVirtualizer } from '@tanstack/react-virtual'
import { Inbox } from 'lucide-react'
import { type ComponentProps, type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { Button, FailedFace, LoadingFace, NativeSelect, Table } from '#ui/kit/parts/index.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { Options } from '../options.tsx'
import type { ListState } from './use-paged-list.ts'

export type Column<Row> = {
  title: ReactNode
  /** The column's React key; needed if the title isn't text. */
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

type RecordTableProps<Row extends { id: string }> = {
  label: string
  list: ListState<Row>
  columns: readonly Column<Row>[]
  empty: ReactNode
  loadingText?: string
  onOpen?(row: Row): void
  /** A click on a row opens something beside the table; `current` is the id of the open row. */
  onSelect?(row: Row): void
  /** The accessible name of a row's button, if its first cell doesn't say what it opens. */
  openerLabel?(row: Row): string
  current?: string
  /** Infinite scrolling, with only the visible rows rendered. */
  growing?: Growing
  /** Attributes of the rows, such as those for drag and drop. */
  rowProps?(row: Row): ComponentProps<'tr'>
}

type Growing = {
  more(): void
  /** Shown below the last row: a spinner, or why further rows couldn't be loaded. */
  foot?: ReactNode
}

/** A table of records, or in its place the loading, error or empty state. A refetch keeps the rows on the screen. */
export function RecordTable<Row extends { id: string }>(props: RecordTableProps<Row>) {
  const { list, empty, loadingText } = props
  if (list.loading) return <LoadingFace label={loadingText} />
  if (list.failure) return <FailedFace title="暂时无法读取" text={list.failure} onRetry={list.retry} />
  if (list.rows.length === 0) return typeof empty === 'string' ? <ConsoleEmptyState text={empty} /> : empty
  return <Rows {...props} />
}

/** A click on the row itself, and not on one of its controls or in a menu that one of them has opened. */
const isOnRow = ({ target, currentTarget }: MouseEvent<HTMLElement>) =>
  target instanceof Element &&
  currentTarget.contains(target) &&
  !target.closest('button:not(.row-opener), label, input, a')

const ROW = 56
/** Pixels before the end of the list at which further rows are fetched. */
const NEAR = 100

function Rows<Row extends { id: string }>(props: RecordTableProps<Row>) {
  const { label, list, columns, onOpen, onSelect, openerLabel, current, growing, rowProps } = props
  const { rows } = list
  const scroller = useRef<HTMLDivElement>(null)
  const inSight = useVirtualizer({
    count: rows.length,
    enabled: growing !== undefined,
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW,
    getItemKey: at => rows[at]?.id ?? at,
    overscan: 8,
  })
  const drawn = growing ? inSight.getVirtualItems() : rows.map((_, index) => ({ index, start: 0, end: 0 }))
  const below = growing ? inSight.getTotalSize() - (drawn.at(-1)?.end ?? 0) : 0

  const askForMore = () => {
    const area = scroller.current
    if (area && area.scrollHeight - area.scrollTop - area.clientHeight < NEAR) growing?.more()
  }
  const asking = useLatest(askForMore)
  // In a tall window the first rows may leave nothing to scroll.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when rows were added
  useEffect(() => asking.current(), [rows.length])

  const idOf = ({ id, title }: Column<Row>) => id ?? String(title)
  const cellOf = (column: Column<Row>, row: Row) =>
    onSelect && column === columns[0] ? (
      <button type="button" className="row-opener" aria-label={openerLabel?.(row)}>
        {column.cell(row)}
      </button>
    ) : (
      column.cell(row)
    )
  return (
    <div ref={scroller} className="record-table" data-growing={growing && ''} onScroll={growing && askForMore}>
      <Table
        aria-label={label}
        style={{ ['--columns' as string]: columns.length }}
        aria-rowcount={growing && list.total + 1}
      >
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
          <Gap height={drawn[0]?.start ?? 0} />
          {drawn.map(({ index }) => {
            const row = rows[index]
            return (
              row && (
                <tr
                  {...rowProps?.(row)}
                  key={row.id}
                  ref={growing && inSight.measureElement}
                  data-index={growing && index}
                  aria-current={row.id === current || undefined}
                  onClick={onSelect && (event => isOnRow(event) && onSelect(row))}
                  onDoubleClick={onOpen && (() => onOpen(row))}
                >
                  {columns.map(column => (
                    <td key={idOf(column)} className={column.className}>
                      {cellOf(column, row)}
                    </td>
                  ))}
                </tr>
              )
            )
          })}
          <Gap height={below} />
        </tbody>
      </Table>
      {growing?.foot}
    </div>
  )
}

/** Takes the place of the rows that aren't rendered. */
const Gap = ({ height }: { height: number }) => height > 0 && <tr className="gap" style={{ height }} />

type ListFootProps = {
  total: number
  offset: number
  hasNext: boolean
  next(): void
  previous(): void
  /** The page's number from 1, if it is shown. */
  page?: number
  disabled?: boolean
}

export const ListFoot = ({ total, offset, hasNext, next, previous, page, disabled = false }: ListFootProps) => (
  <footer className="list-foot">
    <span className="small quiet">共{total}条记录</span>
    <Button variant="ghost" size="sm" disabled={disabled || offset === 0} onClick={previous}>
      上一页
    </Button>
    {page !== undefined && <span>{page}</span>}
    <Button variant="ghost" size="sm" disabled={disabled || !hasNext} onClick={next}>
      下一页
    </Button>
  </footer>
)

const sizes = [20, 50, 100].map(size => [String(size), String(size)] as const)

/** The user's choice of rows for each page. */
export const usePageSize = () => useState(20)

type SizedFootProps = ListFootProps & { size: number; onSize(size: number): void }

export const SizedFoot = ({ size, onSize, ...foot }: SizedFootProps) => (
  <div className="sized-foot">
    <span className="small quiet">每页显示</span>
    <NativeSelect aria-label="每页显示" value={String(size)} onChange={event => onSize(Number(event.target.value))}>
      <Options options={sizes} />
    </NativeSelect>
    <span className="small quiet">条</span>
    <ListFoot {...foot} />
  </div>
)

type GrowingList<Row> = ListState<Row> & { hasMore: boolean; loadingMore: boolean; moreFailed: string; more(): unknown }

/** Shows the failure of a further page in place of the list, like that of the first one. */
export const withFurtherFailure = <Row,>(list: GrowingList<Row>): ListState<Row> =>
  list.moreFailed ? { ...list, failure: list.moreFailed, retry: () => void list.more() } : list

/** The number of records, and a button that loads more. */
export const MoreFoot = <Row,>({ list }: { list: GrowingList<Row> }) => (
  <footer className="list-foot">
    <span className="small quiet">共{list.total}条记录</span>
    {list.hasMore && (
      <Button variant="ghost" size="sm" busy={list.loadingMore} onClick={() => void list.more()}>
        加载更多
      </Button>
    )}
  </footer>
)

type FilterButtonsProps = { onReset(): void; onSearch(): void; disabled?: boolean }

/** The buttons at the end of a filter: its input is applied by "搜索". */
export const FilterButtons = ({ onReset, onSearch, disabled }: FilterButtonsProps) => (
  <>
    <Button variant="ghost" size="sm" onClick={onReset}>
      重置
    </Button>
    <Button variant="secondary" size="sm" disabled={disabled} onClick={onSearch}>
      搜索
    </Button>
  </>
)
