/*
 * Shows the list of automatic Douyin plans with its filters, row actions, a dialog for new plans
 * and one for details. Resources supply the Douyin accounts, which feed the account filter, the
 * account column and the plan dialog. Filter inputs change only the typed values; the list reads
 * the applied ones, so a search has to apply them and then return to the first page. The row menus
 * and the plan dialog share one `writes` object.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import {
  OUTREACH_STATUS_LABELS,
  type OutreachRecord,
  REACH_PLAN_TYPES,
  type ReachPlanType,
  reachAudienceLabel,
  reachTriggerLabel,
} from '#common/channels/outreach.ts'
import { type Column, FilterButtons, RecordTable, SizedFoot } from '#ui/console/shared/lists/record-table.tsx'
import { searchField, useFilter } from '#ui/console/shared/lists/use-paged-list.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { useRecordWrites } from '#ui/console/shared/requests/use-record-writes.ts'
import { formatLocalDateTime } from '#ui/kit/dates.ts'
import { Button, Input, NativeSelect, PageHead } from '#ui/kit/parts/index.ts'
import { OutreachDetailDialog } from './outreach-detail-dialog.tsx'
import {
  noOutreachFilter,
  OutreachRowMenu,
  ResourcesFailure,
  useOutreachList,
  useOutreachResources,
} from './outreach-list.tsx'
import { PlanDialog } from './plan-dialog.tsx'

/**
 * The spread must come first, so that this page's own wording for 'pending' wins over the common
 * label.
 */
const reviewed: Readonly<Record<string, string>> = { ...OUTREACH_STATUS_LABELS, pending: '审核中' }
/**
 * Limits the filter to these three, in this order. The status column isn't limited: it looks up
 * any status in `reviewed` and falls back to the raw id.
 */
const statuses = (['pending', 'active', 'closed'] as const).map(id => [id, reviewed[id] ?? id] as const)
const planTypes = Object.entries(REACH_PLAN_TYPES)

/** Plans that send messages on Douyin when something happens. */
export function AutoReachPage() {
  const resources = useOutreachResources()
  // Empty until the resources arrive. Rows that load earlier show "—" as their account, and so do
  // rows whose account is no longer among these.
  const accounts = resources.data?.channel.filter(({ platform }) => platform === 'douyin') ?? []
  const filter = useFilter(noOutreachFilter)
  const { list, onSize } = useOutreachList('auto_reach', filter.applied)
  const writes = useRecordWrites({ rule: 'with time-out', saved: '计划已提交，等待渠道回执' })
  // `count` serves as the dialog's key, so each opening starts with a fresh form. The first click
  // gives { count: 1, open: true }, closing gives { count: 1, open: false }, and the next click
  // gives count 2. Closing keeps the count, so the dialog stays mounted and is told to close
  // rather than vanishing.
  const [opening, setOpening] = useState({ count: 0, open: false })
  // The row whose details are open; null closes the dialog.
  const [detail, setDetail] = useState<OutreachRecord | null>(null)
  // Going back to the first page matters because the new result may have fewer pages than the one
  // the user was on.
  const search = () => {
    filter.apply()
    list.first()
  }
  // A plain function that returns elements, not a component. A component defined in here would be
  // a new type on every render, and React would remount the select each time.
  const choice = (label: string, first: string, field: 'plan_type' | 'channel_id' | 'status', options: Choices) => (
    <NativeSelect
      aria-label={label}
      value={filter.typed[field]}
      onChange={event => filter.type({ [field]: event.target.value })}
    >
      <Options first={first} options={options} />
    </NativeSelect>
  )

  const columns: Column<OutreachRecord>[] = [
    { title: '计划名称', className: 'words', cell: ({ name }) => <span title={name}>{name}</span> },
    { title: '计划类型', cell: ({ data }) => REACH_PLAN_TYPES[data.plan_type as ReachPlanType] ?? data.plan_type },
    {
      title: '渠道账号',
      className: 'phrase',
      // The row holds only the account's id, so its name is looked up among the Douyin accounts.
      cell: ({ data }) => accounts.find(({ id }) => id === data.channel_id)?.name ?? '—',
    },
    { title: '发送人群', className: 'phrase', cell: ({ data }) => reachAudienceLabel(reachOf(data)) },
    { title: '触发方式', className: 'phrase', cell: ({ data }) => reachTriggerLabel(reachOf(data)) },
    { title: '发送时机', cell: ({ data }) => data.operation?.send_time ?? '—' },
    { title: '创建时间', className: 'state', cell: ({ created_at }) => formatLocalDateTime(created_at) },
    { title: '更新时间', className: 'state', cell: ({ updated_at }) => formatLocalDateTime(updated_at) },
    { title: '触达人数', className: 'number', cell: ({ data }) => data.operation?.reached_count ?? '—' },
    { title: '留资人数', className: 'number', cell: ({ data }) => data.operation?.lead_count ?? '—' },
    { title: '状态', className: 'state at-hand', cell: ({ status }) => reviewed[status] ?? status },
    {
      title: '操作',
      className: 'at-hand',
      // The menu gets the whole row, and `onDetail` stores that same row, so the detail dialog has
      // its id and name without another lookup.
      cell: row => <OutreachRowMenu kind="auto_reach" row={row} writes={writes} onDetail={() => setDetail(row)} />,
    },
  ]

  return (
    <section className="outreach stack" aria-label="自动触达">
      <PageHead
        title="自动触达"
        actions={
          <Button
            disabled={!resources.data}
            onClick={() => setOpening(({ count }) => ({ count: count + 1, open: true }))}
          >
            <Plus className="icon" />
            新建计划
          </Button>
        }
      />
      <search className="beside filters">
        <Input aria-label="搜索计划名称" placeholder="搜索计划名称" {...searchField(filter, search)} />
        {choice('计划类型', '请选择计划类型', 'plan_type', planTypes)}
        {choice(
          '抖音账号',
          '请选择抖音账号',
          'channel_id',
          accounts.map(({ id, name }) => [id, name]),
        )}
        {choice('状态', '请选择状态', 'status', statuses)}
        <FilterButtons
          onReset={() => {
            // Resetting takes effect at once, without a click on search, and needs the same return
            // to the first page as `search`.
            filter.clear()
            list.first()
          }}
          onSearch={search}
        />
      </search>
      <ResourcesFailure resources={resources} />
      <RecordTable label="自动触达计划" list={list} columns={columns} empty="暂无数据" loadingText="加载中…" />
      <SizedFoot {...list} onSize={onSize} />
      {opening.count > 0 && (
        <PlanDialog
          key={opening.count}
          open={opening.open}
          accounts={accounts}
          writes={writes}
          onClose={() => setOpening(current => ({ ...current, open: false }))}
        />
      )}
      <OutreachDetailDialog kind="auto_reach" row={detail} onClose={() => setDetail(null)} />
    </section>
  )
}

type Choices = readonly (readonly [string, string])[]

/**
 * Fills in the type and crowd for records that lack them, so that both label functions get
 * complete input: `{}` becomes short_video and intent. Null isn't replaced, as defaults apply to
 * undefined only. `PlanDetail` uses the same defaults; keep them equal, or list and details would
 * describe one plan differently.
 */
const reachOf = ({ plan_type = 'short_video', crowd_type = 'intent' }: OutreachRecord['data']) => ({
  plan_type,
  crowd_type,
})
