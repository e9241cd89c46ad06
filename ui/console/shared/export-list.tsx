/*
 * Shows export tasks in a table and lets the user save the file of a finished one. A query
 * supplies the rows, the column builder turns each task into cells, and a download button hands
 * its task to the saving hook, which requests the file by the task's id and reports the result in
 * a toast. The hook's busy flag goes back into the columns, so a running save disables the table's
 * download buttons.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { ExportTask } from '#common/console/customers.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { type Column, RecordTable } from './lists/record-table.tsx'
import { listStateOf } from './lists/use-paged-list.ts'
import { consoleKey } from './requests/catalog.ts'
import { saveExportAs } from './requests/desktop.ts'
import { customerRequest } from './requests/request.ts'
import { timeText } from './times.ts'

/**
 * Any status other than the two named here reads as in progress, even an unfamiliar one.
 */
const exportStatus = (status: string, done: string): string =>
  status === 'succeeded' ? done : status === 'failed' ? '失败' : '进行中'

/** The columns of all lists of export tasks; `onSave` is left out while another file is being saved. */
export const exportColumns = (
  busy: boolean,
  onSave: (task: ExportTask) => void,
  done = '成功',
): Column<ExportTask>[] => [
  { title: '任务ID', className: 'cut', width: '28%', cell: ({ id }) => <span title={id}>{id}</span> },
  {
    title: '状态',
    className: 'one-line',
    cell: ({ status, reason }) => (
      <>
        {exportStatus(status, done)}
        {reason && (
          <p className="small trouble" role="alert">
            {reason}
          </p>
        )}
      </>
    ),
  },
  { title: '创建时间', className: 'one-line', cell: task => timeText(task.created_at) },
  { title: '开始时间', className: 'one-line', cell: task => timeText(task.started_at) },
  { title: '完成时间', className: 'one-line', cell: task => timeText(task.completed_at) },
  {
    title: '操作',
    cell: task =>
      task.status === 'succeeded' && (
        <Button variant="link" disabled={busy} onClick={() => onSave(task)}>
          下载
        </Button>
      ),
  },
]

/** Saves exported files one at a time, and reports the result. */
export function useExportSaving(kind: 'customers' | 'usage') {
  const [busy, setBusy] = useState(false)
  return {
    busy,
    async save({ id }: ExportTask) {
      setBusy(true)
      try {
        const { canceled } = await saveExportAs(id, kind)
        // A canceled save ends silently: it is neither a success nor a failure.
        if (!canceled) toast.success('已保存导出文件')
      } catch (error) {
        toast.error(cleanBridgeError(error, '导出文件暂时无法保存'))
      }
      // Reached after success, cancel and failure alike, because the catch doesn't rethrow.
      // Without it the buttons would stay disabled.
      setBusy(false)
    },
  }
}

export function UsageExports({ busy }: { busy: boolean }) {
  const saving = useExportSaving('usage')
  const query = useQuery({
    queryKey: consoleKey('usage-exports'),
    queryFn: () => customerRequest('GET', '/usage/exports'),
    retry: false,
  })
  // Until the first answer arrives there is no data, so the count below reads 0.
  const rows = query.data?.items ?? []
  return (
    <>
      <RecordTable
        label="导出任务"
        list={listStateOf(query, rows)}
        columns={exportColumns(busy || saving.busy, saving.save)}
        empty="暂无导出任务"
      />
      <p className="small quiet">共{rows.length}条记录</p>
    </>
  )
}
