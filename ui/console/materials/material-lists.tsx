/*
 * Draws the two lists of a materials page: the groups at the side and the table of records. Both
 * take their rows from the parent's list state and report edits and deletions through callbacks,
 * using the same row menu. The table also lets rows be dragged into a new order. That order is
 * held locally and shown at once, then sent to the server as one write, and dropped when the write
 * is done or when the list brings other rows.
 */
import { Ellipsis, GripVertical } from 'lucide-react'
import { useState } from 'react'
import type { Material, MaterialKind } from '#common/console/materials.ts'
import { Button, LoadingFace, Menu, MenuContent, MenuItem, MenuTrigger, useReorder } from '#ui/kit/parts/index.ts'
import { type Column, ListFoot, RecordTable } from '../shared/lists/record-table.tsx'
import type { ListState } from '../shared/lists/use-paged-list.ts'
import { customerRequest } from '../shared/requests/request.ts'
import type { useRecordWrites } from '../shared/requests/use-record-writes.ts'
import { tagChipColor } from '../shared/tag-colors.ts'
import { timeText } from '../shared/times.ts'
import { isFixed, MATERIALS, type useMaterialList } from './materials.ts'

type RowMenuProps = { row: Material; onEdit(row: Material): void; onDelete(row: Material): void }

const RowMenu = ({ row, onEdit, onDelete }: RowMenuProps) => (
  <Menu>
    <MenuTrigger asChild>
      <Button variant="ghost" size="icon" aria-label={`${row.name}操作`}>
        <Ellipsis className="icon" />
      </Button>
    </MenuTrigger>
    <MenuContent align="end">
      <MenuItem onSelect={() => onEdit(row)}>编辑</MenuItem>
      <MenuItem destructive onSelect={() => onDelete(row)}>
        删除
      </MenuItem>
    </MenuContent>
  </Menu>
)

type GroupListProps = {
  name: string
  /** Begins with "全部", whose id is empty. */
  hasAll?: boolean
  list: ListState<Material>
  chosen: string
  onChoose(id: string): void
  onEdit(row: Material): void
  onDelete(row: Material): void
}

export function GroupList({ name, hasAll, list, chosen, onChoose, onEdit, onDelete }: GroupListProps) {
  // Builds the button for "全部" and for real groups alike, so an empty chosen id marks "全部" as
  // current. That entry has no row menu, since there is no record behind it.
  const choice = (id: string, label: string) => (
    <button
      type="button"
      className="row"
      aria-current={id === chosen || undefined}
      title={label}
      onClick={() => onChoose(id)}
    >
      <span className="cut">{label}</span>
    </button>
  )
  return (
    <nav className="material-groups" aria-label={name}>
      <h2>{name}</h2>
      {list.loading && <LoadingFace />}
      {list.failure && (
        <p className="small trouble" role="alert">
          {list.failure}
          <Button variant="link" className="small" onClick={list.retry}>
            重试
          </Button>
        </p>
      )}
      <ul>
        {hasAll && !list.loading && <li className="beside">{choice('', '全部')}</li>}
        {list.rows.map(group => (
          <li key={group.id} className="beside">
            {choice(group.id, group.name)}
            <RowMenu row={group} onEdit={onEdit} onDelete={onDelete} />
          </li>
        ))}
      </ul>
    </nav>
  )
}

/** Sorting sends the order of the whole list, which must fit into one page. */
const MOST_SORTED = 100

const created: Column<Material> = {
  title: '创建时间',
  className: 'time',
  cell: ({ created_at }) => timeText(created_at),
}
/**
 * Just tags are coloured; for other kinds the style stays undefined and the name keeps the colour
 * around it.
 */
const nameIn = (title: string): Column<Material> => ({
  title,
  className: 'name',
  cell: ({ name, kind, data }) => (
    <span title={name} style={{ color: kind === 'tag' ? tagChipColor(data.color) : undefined }}>
      {name}
    </span>
  ),
})
/**
 * Data values are untyped here, so anything that is not a text shows as an empty cell.
 */
const text = (value: unknown) => (typeof value === 'string' ? value : '')

/**
 * The type demands an entry for each kind, so a new kind cannot be left without columns. The table
 * puts the grip and number before these and the actions after them.
 */
const columnsOf: Record<MaterialKind, Column<Material>[]> = {
  tag: [
    nameIn('名称'),
    { title: '使用次数', width: '80px', cell: ({ data }) => Number(data.usage_count ?? 0) },
    created,
  ],
  quick_reply: [nameIn('标题'), created],
  field: [
    nameIn('显示名称'),
    { title: '名称', id: 'key', cell: ({ data }) => text(data.key) },
    { title: '类型', width: '80px', cell: ({ data }) => text(data.type) },
    { title: '描述', cell: ({ data }) => text(data.description) },
  ],
}

type MaterialTableProps = {
  kind: MaterialKind
  list: ReturnType<typeof useMaterialList>
  writes: ReturnType<typeof useRecordWrites>
  onEdit(row: Material): void
  onDelete(row: Material): void
}

export function MaterialTable({ kind, list, writes, onEdit, onDelete }: MaterialTableProps) {
  /** The order that the user has just made, until a newer answer contains it. */
  const [sorted, setSorted] = useState<{ before: readonly Material[]; rows: Material[] } | null>(null)
  // Compares the array itself, not its contents: as soon as the list holds another array, the
  // local order no longer applies and the newer rows are shown.
  const rows = sorted?.before === list.rows ? sorted.rows : list.rows
  // Sorting is off while a write runs, away from the first page, and above the limit: 100 records
  // can be sorted, 101 cannot. Otherwise the order sent would cover just a part of the list.
  const order = useReorder({
    list: rows,
    idOf: ({ id }) => id,
    nameOf: ({ name }) => name,
    disabled: writes.busy || list.offset > 0 || list.total > MOST_SORTED,
    onChange: next => setSorted({ before: list.rows, rows: next }),
    async onDone(next) {
      // The new order travels as the order of the keys, each id with the version the user saw.
      // JavaScript keeps keys as inserted unless they look like whole numbers, so the ids must
      // not.
      const versions = Object.fromEntries(next.map(({ id, version }) => [id, version]))
      await writes.run(() => customerRequest('PUT', `/materials/${kind}/order`, { versions }))
      // Comes after the write, because dropping the local order sooner would show the old one
      // while the request is under way.
      setSorted(null)
    },
  })
  const columns: Column<Material>[] = [
    {
      title: '',
      id: 'grip',
      width: '44px',
      className: 'grip',
      cell: row => {
        // A row that cannot be moved gets no key handler, and its absence is what disables the
        // grip.
        const keys = order.keys(row)
        return (
          <button type="button" className="tool" aria-label="拖拽排序" disabled={!('onKeyDown' in keys)} {...keys}>
            <GripVertical className="icon" />
          </button>
        )
      },
    },
    {
      title: '序号',
      width: '64px',
      // Counts across pages and follows the local order during a drag: with an offset of 20 the
      // third row gets 20 + 2 + 1 = 23, and the very first gets "01". The lookup goes by identity,
      // so the table must be given these same row objects.
      cell: row => String(list.offset + rows.indexOf(row) + 1).padStart(2, '0'),
    },
    ...columnsOf[kind],
    {
      title: '操作',
      width: '64px',
      className: 'at-hand',
      // Fixed rows get no menu, so they offer neither editing nor deleting.
      cell: row => !isFixed(row) && <RowMenu row={row} onEdit={onEdit} onDelete={onDelete} />,
    },
  ]
  // The table receives the list with its rows replaced by the local order, while the foot needs
  // the untouched list state. The status line voices the progress of sorting for screen readers.
  return (
    <div className="material-rows">
      <RecordTable
        label={MATERIALS[kind].title}
        list={{ ...list, rows }}
        columns={columns}
        empty={MATERIALS[kind].empty}
        loadingText="正在加载资料…"
        rowProps={order.place}
      />
      <p className="only-spoken" role="status">
        {order.status}
      </p>
      {list.total > 0 && <ListFoot {...list} />}
    </div>
  )
}
