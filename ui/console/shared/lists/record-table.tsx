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
  loadingText?: string
  onOpen?(row: Row): void
  /** Rows that open something beside the table; `current` is the one that is open. */
  onSelect?(row: Row): void
  /** What a row's button is called, where its first cell doesn't say what it opens. */
  openerLabel?(row: Row): string
  current?: string
  /** A list that grows while it is scrolled. Only what is in sight is drawn. */
  growing?: Growing
  /** For rows that can be dragged. */
  rowProps?(row: Row): ComponentProps<'tr'>
}

type Growing = {
  more(): void
  /** Below the last row: what is on its way, or why nothing more came. */
  foot?: ReactNode
}

/** A list of records with its faces: on the way, failed, empty. A refresh leaves what is seen where it is. */
export function RecordTable<Row extends { id: string }>(props: RecordTableProps<Row>) {
  const { list, empty, loadingText } = props
  if (list.loading) return <LoadingFace label={loadingText} />
  if (list.failure) return <FailedFace title="暂时无法读取" text={list.failure} onRetry={list.retry} />
  if (list.rows.length === 0) return typeof empty === 'string' ? <ConsoleEmptyState text={empty} /> : empty
  return <Rows {...props} />
}

/** A control of its own in a row, or in a menu that it has opened, isn't the row. */
const isOnRow = ({ target, currentTarget }: MouseEvent<HTMLElement>) =>
  target instanceof Element &&
  currentTarget.contains(target) &&
  !target.closest('button:not(.row-opener), label, input, a')

const ROW = 56
/** How near the end of the list the next rows are asked for. */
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
  // A tall window may show all that is there without ever being scrolled.
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked again whenever rows have come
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
    <div ref={scroller} className="record-table scrolls" data-growing={growing && ''} onScroll={growing && askForMore}>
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

/** Stands for the rows that are out of sight. */
const Gap = ({ height }: { height: number }) => height > 0 && <tr className="gap" style={{ height }} />

export type ListFootProps = {
  total: number
  offset: number
  hasNext: boolean
  next(): void
  previous(): void
  /** Which page it is, from 1, where that is told. */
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

/** How many rows a page has, as the user chooses. */
export const usePageSize = () => useState(20)

export type SizedFootProps = ListFootProps & { size: number; onSize(size: number): void }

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

/** A further page that can't be read is told in place of the list, like the first one. */
export const withFurtherFailure = <Row,>(list: GrowingList<Row>): ListState<Row> =>
  list.moreFailed ? { ...list, failure: list.moreFailed, retry: () => void list.more() } : list

/** How many there are, and the next ones at a press. */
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

export type FilterButtonsProps = { onReset(): void; onSearch(): void; disabled?: boolean }

/** The end of a filter: what is typed counts once "搜索" is pressed. */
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
