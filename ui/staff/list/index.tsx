/*
 * Shows the AI staff as cards or as a table, with search, preview, copying, deletion and a switch
 * for reception. The page loads staff and channels separately and joins them by channel id when it
 * draws. Both views use the same menu and switch, and these act through one shared operations
 * object, whose busy flag disables them in all rows at once. Deleting takes two steps: the menu
 * only chooses the record, and the confirmation carries it out.
 */
import './staff-list.css'
import { Ellipsis, LayoutGrid, List } from 'lucide-react'
import { useId, useState } from 'react'
import type { AiStaff } from '#common/staff/records.ts'
import { type Column, ConsoleEmptyState, RecordTable } from '#ui/console/shared/lists/record-table.tsx'
import {
  listStateOf,
  searchFieldWithoutButton,
  useFilter,
  useRowInQuestion,
} from '#ui/console/shared/lists/use-paged-list.ts'
import { useRecordCatalog } from '#ui/console/shared/requests/catalog.ts'
import { formatBeijingTime } from '#ui/kit/dates.ts'
import { StaffPortrait } from '#ui/kit/drawings/index.ts'
import {
  Button,
  Checkbox,
  ConfirmDialog,
  Failure,
  Menu,
  MenuContent,
  MenuItem,
  MenuTrigger,
  PageHead,
  SearchInput,
  Segments,
  Tool,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { StaffPreviewDialog } from '../preview/index.tsx'
import { type StaffOperations, useStaffOperations } from './use-staff-operations.ts'

type View = 'card' | 'list'

type StaffListPageProps = {
  onCreate(): void
  onSelect(record: AiStaff): void
  /** The staff member can't be switched on, because its greeting still contains a placeholder. */
  onBlank(record: AiStaff): void
}

/**
 * Compares with undefined instead of testing for truth, so a time of 0 would still be formatted.
 */
const dayOf = (seconds: number | undefined) => (seconds === undefined ? '—' : formatBeijingTime(seconds))

/** The list of AI staff. */
export function StaffListPage({ onCreate, onSelect, onBlank }: StaffListPageProps) {
  const search = useFilter({ q: '' })
  const [view, setView] = useState<View>('card')
  // Null closes the preview. lastPreviewed keeps the record so that the dialog still has something
  // to show while it closes; before the first preview no dialog is mounted.
  const [previewed, setPreviewed] = useState<AiStaff | null>(null)
  const lastPreviewed = useLastShown(previewed)
  // The applied search text is part of the request, so the rows arrive already filtered.
  const staff = useRecordCatalog<AiStaff>('staff', search.applied.q)
  const channels = useRecordCatalog('channel')
  const operations = useStaffOperations({ onBlank })

  const list = listStateOf(staff, staff.data?.items ?? [])
  // The record that the confirmation asks about, or null while it is closed.
  const [leaving, setLeaving] = useRowInQuestion(list.rows)
  // Is empty until the channels have loaded; until then channelsOf shows a dash for each channel
  // id.
  const channelNames = new Map(channels.data?.items.map(({ id, name }) => [id, name]))
  // Goes to the menus of the table as well as to the cards, so both views offer the same actions.
  const pieces = { operations, onPreview: setPreviewed, onDelete: setLeaving }
  const columns: Column<AiStaff>[] = [
    {
      title: '名称',
      className: 'cut',
      width: '30%',
      // The name is cut to the column's width, so the title holds it in full.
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

  // A removal that didn't succeed leaves the confirmation open, with the same record still chosen.
  async function remove() {
    if (leaving && (await operations.remove(leaving))) setLeaving(null)
  }
  // Cards are drawn only if there are rows. Otherwise the table takes over in both views, because
  // it has the loading text and the empty state. That state depends on the search: a search
  // without a match gets a plain text, a list without staff the invitation. The failure above the
  // list appears only if older data is still there to be shown beneath it.
  return (
    <section className="staff-list">
      <PageHead title="AI 员工" actions={<Button onClick={onCreate}>新增</Button>} />
      <header className="beside">
        <SearchInput aria-label="搜索AI员工" placeholder="搜索AI员工名称..." {...searchFieldWithoutButton(search)} />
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
      {staff.data && staff.error && (
        <Failure
          title="列表没有更新"
          cause={staff.error.message}
          action={
            <Button variant="outline" size="sm" busy={staff.isFetching} onClick={list.retry}>
              重试
            </Button>
          }
        />
      )}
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

/**
 * The record is left out because each card passes its own to the menu and the switch.
 */
type StaffCardsProps = Omit<StaffPieceProps, 'record'> & {
  rows: readonly AiStaff[]
  channelNames: ReadonlyMap<string, string>
  onSelect(record: AiStaff): void
}

/**
 * Only the button around the name opens the staff member, so the menu and the switch beside it
 * need no guard against opening it. rest carries the operations and the callbacks that StaffMenu
 * needs.
 */
const StaffCards = ({ rows, channelNames, onSelect, ...rest }: StaffCardsProps) => (
  <ul className="staff-cards" aria-label="AI 员工">
    {rows.map(record => (
      <li key={record.id}>
        <StaffPortrait id={record.id} size={72} />
        <button type="button" aria-label={`查看 ${record.name} 详情`} onClick={() => onSelect(record)}>
          <b className="cut" title={record.name}>
            {record.name}
          </b>
        </button>
        <StaffMenu record={record} {...rest} />
        <p className="cut quiet" title={channelsOf(record, channelNames)}>
          {channelsOf(record, channelNames)}
        </p>
        <div className="beside">
          {receptionOf(record)}
          <ReceptionSwitch record={record} operations={rest.operations} />
        </div>
        <small className="small quiet">更新于 {formatBeijingTime(record.updated_at, true)}</small>
      </li>
    ))}
  </ul>
)

/** The props that rows and cards share. */
type StaffPieceProps = {
  record: AiStaff
  /**
   * Shared by all rows, so one running operation blocks the switch, copying and deletion
   * everywhere.
   */
  operations: StaffOperations
  onPreview(record: AiStaff): void
  /**
   * Only asks for the deletion; the page removes the record after the confirmation.
   */
  onDelete(record: AiStaff): void
}

/**
 * Missing hours count as 'all', so a record without the field is shown as available all day.
 */
const receptionOf = ({ data }: AiStaff) => ((data.hours ?? 'all') === 'all' ? '全天接待' : '按时段接待')

/**
 * An id without a known name becomes a dash: c1 and c2 with only c1 known as A give "A、—". Missing
 * and empty channel_ids both end in the text for no channels, because undefined and the empty
 * string are both falsy.
 */
export const channelsOf = ({ data }: AiStaff, names: ReadonlyMap<string, string>) =>
  data.channel_ids?.map(id => names.get(id) ?? '—').join('、') || '一个渠道都没有添加'

/** Not an optimistic update: the switch moves only after the cloud has confirmed the change. */
const ReceptionSwitch = ({ record, operations }: Pick<StaffPieceProps, 'record' | 'operations'>) => (
  <Checkbox
    role="switch"
    label={<span className="only-spoken">{record.name}接待开关</span>}
    checked={record.data.enabled === true}
    disabled={operations.busy}
    onChange={enabled => void operations.receive(record, enabled)}
  />
)

/**
 * Previewing stays possible during a running operation, while copying and deleting wait. The copy
 * item has its own aria-label, so the note on what isn't copied is read as its description and not
 * as part of its name.
 */
function StaffMenu({ record, operations, onPreview, onDelete }: StaffPieceProps) {
  // Every row has its own menu, so a fixed id for the note could occur more than once on the page.
  const helpId = useId()
  return (
    <Menu>
      <MenuTrigger asChild>
        <Tool label={`${record.name}操作`} tip="更多操作">
          <Ellipsis className="icon" />
        </Tool>
      </MenuTrigger>
      <MenuContent align="end" className="staff-menu">
        <MenuItem onSelect={() => onPreview(record)}>预览</MenuItem>
        <MenuItem
          aria-label="复制"
          aria-describedby={helpId}
          disabled={operations.busy}
          onSelect={() => void operations.copy(record)}
        >
          <span>
            复制
            <small id={helpId} className="small quiet">
              以下两类数据不会被复制：工作范围 - 接待渠道；AI人设 - 业务知识、技能 - 业务知识
            </small>
          </span>
        </MenuItem>
        <MenuItem destructive disabled={operations.busy} onSelect={() => onDelete(record)}>
          删除
        </MenuItem>
      </MenuContent>
    </Menu>
  )
}

/** Portraits for the empty list. These ids give three different faces. */
const candidates = ['b', 'a', 'e']

/** Replaces the empty list. */
const StaffInvitation = ({ onCreate }: { onCreate(): void }) => (
  <section className="face staff-invitation">
    <div aria-hidden="true">
      {candidates.map(id => (
        <StaffPortrait key={id} id={id} size={96} />
      ))}
    </div>
    <h2>暂无数据</h2>
    <p>招一位懂你这行的 AI 员工：替你回复顾客、留下联系方式，随时在岗。</p>
    <Button variant="secondary" onClick={onCreate}>
      从行业模板挑选
    </Button>
  </section>
)
