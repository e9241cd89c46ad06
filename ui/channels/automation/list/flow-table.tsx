/*
 * Loads the automation flows page by page and shows them in a table whose rows can be reordered,
 * switched and acted on. `useFlows` turns the applied filter into a paged request, and its result
 * goes into `FlowTable` as `flows`, next to `writes`, whose busy flag locks the controls.
 * Switching a flow and storing a new order happen here, while opening, copying, scoping and
 * deleting are left to the callbacks. A dragged order lives in local state and lies over the
 * loaded rows until it is cleared or the list changes.
 */
import { Ellipsis, GripVertical } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { AutomationResources, FlowPage, StoredFlow } from '#common/channels/flows/records.ts'
import { searchedText } from '#common/checks.ts'
import { type Column, ListFoot, RecordTable } from '#ui/console/shared/lists/record-table.tsx'
import { useFilter, usePagedList } from '#ui/console/shared/lists/use-paged-list.ts'
import { customerRequest, onceMore, saveRecord } from '#ui/console/shared/requests/request.ts'
import type { useRecordWrites } from '#ui/console/shared/requests/use-record-writes.ts'
import { Button, Checkbox, Menu, MenuContent, MenuItem, MenuTrigger, useReorder } from '#ui/kit/parts/index.ts'
import { describeAutomationFlow, describeAutomationScope } from '../describe.ts'

const PAGE = 100
/**
 * The status `all` has no entry, so the `?? ''` in the request leaves the condition out. With
 * `enabled`, the second page asks for `offset=100&limit=100&enabled=true`.
 */
const enabledBy: Readonly<Record<string, string>> = { enabled: '&enabled=true', disabled: '&enabled=false' }

/** The list of flows with its filter. `revision` belongs to the order of the flows. */
export function useFlows() {
  const filter = useFilter({ q: '', status: 'all' })
  const { q, status } = filter.applied
  const list = usePagedList<StoredFlow, FlowPage>({
    key: ['automation', q, status],
    read: offset =>
      customerRequest(
        'GET',
        `/automations?q=${encodeURIComponent(searchedText(q))}&offset=${offset}&limit=${PAGE}${enabledBy[status] ?? ''}`,
      ),
    size: PAGE,
    retry: onceMore,
  })
  // Judged by the applied filter, which is also the one in the request, so the flag fits the rows
  // on show. The revision is 0 until an answer has come.
  return { filter, list, isFiltered: q !== '' || status !== 'all', revision: list.answer?.order_revision ?? 0 }
}

type FlowTableProps = {
  flows: ReturnType<typeof useFlows>
  resources: AutomationResources | undefined
  writes: ReturnType<typeof useRecordWrites>
  empty: ReactNode
  onOpen(row: StoredFlow): void
  onCopy(row: StoredFlow): void
  onScope(row: StoredFlow): void
  onDelete(row: StoredFlow): void
}

export function FlowTable({ flows, resources, writes, empty, ...on }: FlowTableProps) {
  const { list, isFiltered, revision } = flows
  /** Optimistic update: the new order, shown until a newer list arrives. */
  const [sorted, setSorted] = useState<{ before: readonly StoredFlow[]; rows: StoredFlow[] } | null>(null)
  // Compares the arrays by identity: the local order counts only for the very rows it was made
  // from. As soon as `list.rows` is another array, the loaded order wins, even if `sorted` is
  // still set.
  const rows = sorted?.before === list.rows ? sorted.rows : list.rows
  // Storing an order sends the ids and versions of the rows on show, so a partial list must not
  // get that far. With 130 flows the first page holds 100 rows, `total` differs from
  // `rows.length`, and reordering is off.
  const order = useReorder({
    list: rows,
    idOf: ({ id }) => id,
    nameOf: ({ name }) => name,
    // Only a complete list can be reordered.
    disabled: writes.busy || isFiltered || list.offset > 0 || list.total !== rows.length,
    onChange: next => setSorted({ before: list.rows, rows: next }),
    async onDone(next) {
      // Pairs each id with the version its row had in this list, for example `{ a: 3, b: 1 }`.
      const versions = Object.fromEntries(next.map(({ id, version }) => [id, version]))
      await writes.run(() =>
        customerRequest('PUT', '/automations/order', { revision, versions }).catch(error => {
          // Brings back the loaded order, then throws the error on, so that `writes.run` still
          // sees the request fail.
          setSorted(null)
          throw error
        }),
      )
      setSorted(null)
    },
  })
  // Sends the whole data with only `enabled` turned round. A flow without the member counts as
  // off, just as the switch shows it, and is turned on.
  const turn = (row: StoredFlow) =>
    writes.run(() => saveRecord('automation', row.name, { ...row.data, enabled: !row.data.enabled }, row))

  // The number column counts across pages: the third row at offset 100 shows 100 + 2 + 1 = 103. It
  // looks the row up in `rows`, so the numbers follow a dragged order at once.
  const columns: Column<StoredFlow>[] = [
    {
      title: '',
      id: 'grip',
      width: '44px',
      className: 'grip',
      cell(row) {
        // The grip is disabled when these props bring no `onKeyDown`, so its state comes from
        // `useReorder` and needs no second check here.
        const keys = order.keys(row)
        return (
          <button
            type="button"
            className="tool"
            aria-label={`拖拽排序 ${row.name}`}
            disabled={!('onKeyDown' in keys)}
            {...keys}
          >
            <GripVertical className="icon" />
          </button>
        )
      },
    },
    { title: '序号', width: '56px', cell: row => list.offset + rows.indexOf(row) + 1 },
    {
      title: '规则名称',
      className: 'name',
      cell: row => (
        <Button variant="link" disabled={writes.busy} title={row.name} onClick={() => on.onOpen(row)}>
          <span className="cut">{row.name}</span>
        </Button>
      ),
    },
    {
      title: '状态',
      width: '64px',
      cell: row => (
        <Checkbox
          role="switch"
          label={<span className="only-spoken">{row.name}状态</span>}
          checked={row.data.enabled === true}
          disabled={writes.busy}
          onChange={() => void turn(row)}
        />
      ),
    },
    { title: '规则说明', className: 'words', cell: ({ data }) => describeAutomationFlow(data, resources) },
    {
      title: '生效范围',
      className: 'scope',
      cell: row => (
        <Button variant="ghost" size="sm" disabled={writes.busy} onClick={() => on.onScope(row)}>
          {describeAutomationScope(row.data)}
        </Button>
      ),
    },
    {
      title: '操作',
      width: '56px',
      cell: row => (
        <Menu>
          <MenuTrigger asChild>
            <Button variant="ghost" size="icon" aria-label={`${row.name}操作`} disabled={writes.busy}>
              <Ellipsis className="icon" />
            </Button>
          </MenuTrigger>
          <MenuContent align="end">
            <MenuItem onSelect={() => on.onOpen(row)}>编辑自动化</MenuItem>
            <MenuItem onSelect={() => on.onCopy(row)}>复制</MenuItem>
            <MenuItem destructive onSelect={() => on.onDelete(row)}>
              删除
            </MenuItem>
          </MenuContent>
        </Menu>
      ),
    },
  ]
  return (
    <>
      <RecordTable
        label="自动化列表"
        list={{ ...list, rows }}
        columns={columns}
        empty={empty}
        loadingText="加载中…"
        rowProps={order.place}
      />
      <p className="only-spoken" role="status">
        {order.status}
      </p>
      {list.total > 0 && <ListFoot {...list} disabled={writes.busy} />}
    </>
  )
}
