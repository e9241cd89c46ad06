/*
 * Lists the mass-send tasks for WeCom accounts and swaps the whole page for an editor while a task
 * is created or copied. `editing` holds the form to start from, and the editor appears once the
 * resources have loaded as well. The parent is told whenever the editor opens or closes. List and
 * editor use the same `writes` object, which is reset when the editor closes.
 */
import { Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import { OUTREACH_STATUS_LABELS, type OutreachRecord } from '#common/channels/outreach.ts'
import { type Column, ConsoleEmptyState, RecordTable, SizedFoot } from '#ui/console/shared/lists/record-table.tsx'
import { useRecordWrites } from '#ui/console/shared/requests/use-record-writes.ts'
import { formatLocalDateTime } from '#ui/kit/dates.ts'
import { Button, PageHead } from '#ui/kit/parts/index.ts'
import { OutreachDetailDialog } from './outreach-detail-dialog.tsx'
import { OutreachRowMenu, ResourcesFailure, useOutreachList, useOutreachResources } from './outreach-list.tsx'
import { TaskEditor } from './task-editor.tsx'
import { newTask, type TaskForm, taskCopyOf } from './task-form.ts'

/** Tasks that send one message to many customers of the shop's WeCom accounts. */
export function MassSendPage({ onEditorChange }: { onEditorChange(open: boolean): void }) {
  const resources = useOutreachResources()
  // Only WeCom accounts can send these tasks. Before the resources load, the list is empty and the
  // account column shows dashes.
  const accounts = resources.data?.channel.filter(({ platform }) => platform === 'wecom') ?? []
  const { list, onSize } = useOutreachList('mass_send')
  const writes = useRecordWrites({ rule: 'with time-out', saved: '任务已提交，等待渠道回执' })
  // Null means that the list is shown. A copy can be requested from a row before the resources are
  // there; the request is kept here, and the editor opens when they arrive.
  const [editing, setEditing] = useState<{ start: TaskForm; isCopy: boolean } | null>(null)
  const [detail, setDetail] = useState<OutreachRecord | null>(null)

  // The list stays visible until the resources have loaded, so that the user can still navigate away.
  const isEditing = editing !== null && resources.data !== undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: the console is notified once per change
  useEffect(() => {
    // The cleanup also runs when the page unmounts, so the parent doesn't go on believing that an
    // editor is open after the user has left.
    onEditorChange(isEditing)
    return () => onEditorChange(false)
  }, [isEditing])

  // This early return must stay below all hooks, since React needs the same hooks in the same
  // order on every render. `throwOnError` makes a failed refetch reject, so the editor learns of
  // the failure instead of receiving old data as if it were new.
  if (editing && resources.data)
    return (
      <TaskEditor
        {...editing}
        accounts={accounts}
        resources={resources.data}
        onReadResources={() => resources.refetch({ throwOnError: true }).then(({ data }) => data)}
        writes={writes}
        onClose={() => {
          // The list uses the same `writes`, so the editor's state is dropped before the list
          // returns.
          writes.forget()
          setEditing(null)
        }}
      />
    )

  const columns: Column<OutreachRecord>[] = [
    { title: '任务名称', className: 'words', cell: ({ name }) => <span title={name}>{name}</span> },
    { title: '状态', className: 'state', cell: ({ status }) => OUTREACH_STATUS_LABELS[status] ?? status },
    {
      title: '发送账号',
      className: 'phrase',
      // Follows the order of the loaded accounts, not that of the task. Ids without a loaded
      // account are left out, and if no name remains, the cell shows a dash.
      cell: ({ data }) =>
        accounts
          .filter(({ id }) => data.channel_ids?.includes(id))
          .map(({ name }) => name)
          .join('、') || '—',
    },
    {
      title: '群发结果',
      // The failed part appears only if the count is known, and 0 counts as known: 12 sent and 0
      // failed gives "12 / 失败 0", while an empty operation gives just "—".
      cell: ({ data: { operation = {} } }) =>
        `${operation.sent_count ?? '—'}${operation.failed_count === undefined ? '' : ` / 失败 ${operation.failed_count}`}`,
    },
    {
      title: '执行时间',
      className: 'phrase',
      // Tests for truth, so a time of 0 shows as a dash, just like a missing one.
      cell: ({ data }) => (data.operation?.executed_at ? formatLocalDateTime(data.operation.executed_at) : '—'),
    },
    { title: '创建时间', className: 'phrase', cell: ({ created_at }) => formatLocalDateTime(created_at) },
    {
      title: '操作',
      className: 'at-hand',
      // Copying puts a form made from the row into `editing`, marked as a copy; the button for a
      // new task sets the same state from `newTask()`. Both ways lead to the same editor.
      cell: row => (
        <OutreachRowMenu
          kind="mass_send"
          row={row}
          writes={writes}
          onDetail={() => setDetail(row)}
          onCopy={() => setEditing({ start: taskCopyOf(row), isCopy: true })}
        />
      ),
    },
  ]
  return (
    <section className="outreach stack" aria-label="企微群发任务">
      <PageHead
        title="企微群发任务"
        actions={
          <Button disabled={!resources.data} onClick={() => setEditing({ start: newTask(), isCopy: false })}>
            <Plus className="icon" />
            新增任务
          </Button>
        }
      />
      <p className="quiet">企微官方对于群发管控比较严格，请结合账号运营情况设置群发任务频率/目标人群等，避免被风控</p>
      <ResourcesFailure resources={resources} />
      <RecordTable
        label="企微群发任务"
        list={list}
        columns={columns}
        empty={
          <>
            <ConsoleEmptyState text="暂无数据" />
            <p className="quiet centred">当前还没有群发任务</p>
          </>
        }
        loadingText="加载中…"
      />
      <SizedFoot {...list} onSize={onSize} />
      <OutreachDetailDialog kind="mass_send" row={detail} onClose={() => setDetail(null)} />
    </section>
  )
}
