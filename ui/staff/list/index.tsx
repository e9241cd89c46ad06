import './staff-list.css'
import { LayoutGrid, List } from 'lucide-react'
import { useState } from 'react'
import type { AiStaff } from '#common/staff/records.ts'
import { type Column, ConsoleEmptyState, RecordTable } from '#ui/console/shared/lists/record-table.tsx'
import { listStateOf, searchField, useFilter, useRowInQuestion } from '#ui/console/shared/lists/use-paged-list.ts'
import { useRecordCatalog } from '#ui/console/shared/requests/catalog.ts'
import { formatBeijingTime } from '#ui/kit/dates.ts'
import { StaffPortrait } from '#ui/kit/drawings/index.ts'
import { Button, ConfirmDialog, Failure, PageHead, SearchInput, Segments, useLastShown } from '#ui/kit/parts/index.ts'
import { StaffPreviewDialog } from '../preview/index.tsx'
import { StaffInvitation } from './invitation.tsx'
import { channelsOf, ReceptionSwitch, receptionOf, StaffMenu } from './pieces.tsx'
import { StaffCards } from './staff-cards.tsx'
import { useStaffOperations } from './use-staff-operations.ts'

type View = 'card' | 'list'

type StaffListPageProps = {
  onCreate(): void
  onSelect(record: AiStaff): void
  /** Its opening lacks something, without which it can't receive anybody. */
  onBlank(record: AiStaff): void
}

const dayOf = (seconds: number | undefined) => (seconds === undefined ? '—' : formatBeijingTime(seconds))

/** The shop's AI staff. */
export function StaffListPage({ onCreate, onSelect, onBlank }: StaffListPageProps) {
  const search = useFilter({ q: '' })
  const [view, setView] = useState<View>('card')
  const [previewed, setPreviewed] = useState<AiStaff | null>(null)
  const lastPreviewed = useLastShown(previewed)
  const staff = useRecordCatalog<AiStaff>('staff', search.applied.q)
  const channels = useRecordCatalog('channel')
  const operations = useStaffOperations({ onBlank })

  const list = listStateOf(staff, staff.data?.items ?? [])
  const [leaving, setLeaving] = useRowInQuestion(list.rows)
  const channelNames = new Map(channels.data?.items.map(({ id, name }) => [id, name]))
  const pieces = { operations, onPreview: setPreviewed, onDelete: setLeaving }
  const columns: Column<AiStaff>[] = [
    {
      title: '名称',
      className: 'cut',
      width: '30%',
      cell: record => (
        <span className="beside">
          <StaffPortrait id={record.id} />
          <span className="cut" title={record.name}>
            {record.name}
          </span>
        </span>
      ),
    },
    { title: '接待时间', className: 'one-line', cell: receptionOf },
    { title: '渠道', width: '34%', cell: record => channelsOf(record, channelNames) },
    { title: '更新时间', className: 'one-line', cell: record => dayOf(record.updated_at) },
    { title: '创建时间', className: 'one-line', cell: record => dayOf(record.created_at) },
    { title: '状态', cell: record => <ReceptionSwitch record={record} operations={operations} /> },
    { title: '操作', cell: record => <StaffMenu record={record} {...pieces} /> },
  ]

  async function remove() {
    if (leaving && (await operations.remove(leaving))) setLeaving(null)
  }
  return (
    <section className="staff-list">
      <PageHead title="AI 员工" actions={<Button onClick={onCreate}>新增</Button>} />
      <header className="beside">
        <SearchInput
          aria-label="搜索AI员工"
          placeholder="搜索AI员工名称..."
          {...searchField(search, () => search.apply())}
        />
        <Segments<View>
          label="视图"
          value={view}
          options={[
            { value: 'list', label: <List className="icon" />, name: '列表视图', title: '列表视图' },
            { value: 'card', label: <LayoutGrid className="icon" />, name: '卡片视图', title: '卡片视图' },
          ]}
          onChange={setView}
        />
      </header>
      {staff.data && staff.error && <Failure title="列表没有更新" cause={staff.error.message} />}
      {view === 'card' && list.rows.length > 0 ? (
        <StaffCards rows={list.rows} channelNames={channelNames} onSelect={onSelect} {...pieces} />
      ) : (
        <RecordTable
          label="AI 员工"
          list={list}
          columns={columns}
          loadingText="加载中..."
          empty={search.applied.q ? <ConsoleEmptyState text="暂无数据" /> : <StaffInvitation onCreate={onCreate} />}
          openerLabel={({ name }) => `查看 ${name} 详情`}
          onSelect={onSelect}
        />
      )}

      {lastPreviewed && (
        <StaffPreviewDialog open={previewed !== null} record={lastPreviewed} onClose={() => setPreviewed(null)} />
      )}
      <ConfirmDialog
        open={leaving !== null}
        title="确认删除"
        text="您确定要删除这个 AI 员工吗？此操作不可撤销，删除后将无法恢复。"
        confirmLabel="确认删除"
        destructive
        busy={operations.busy}
        onConfirm={() => void remove()}
        onCancel={() => setLeaving(null)}
      />
    </section>
  )
}
