/*
 * Asks for an export of the customers in the table and lists the export tasks. The button opens a
 * question; confirming sends the filters and columns, and the new task goes to the owner through
 * `onMade`. If the outcome is unclear, the same button queries the earlier request instead of
 * sending another. The list is a separate page that loads tasks in steps and saves their files
 * through the shared export code.
 */
import { ArrowLeft, Download } from 'lucide-react'
import { useState } from 'react'
import type { CustomerFilter, ExportTask } from '#common/console/customers.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  AlertDialog,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  Button,
  PageHead,
} from '#ui/kit/parts/index.ts'
import { exportColumns, useExportSaving } from '../shared/export-list.tsx'
import { ListFoot, RecordTable } from '../shared/lists/record-table.tsx'
import { usePagedList } from '../shared/lists/use-paged-list.ts'
import { customerRequest } from '../shared/requests/request.ts'
import { usePendingRequest } from '../shared/requests/use-pending-request.ts'

type CustomerExport = { filters: CustomerFilter; columns: string[] }

type CustomerExportButtonProps = {
  /** The filters and columns of the table. */
  wanted: CustomerExport
  disabled: boolean
  /** Before the question: applies what is typed in the search, so that `wanted` is what the user sees. */
  onAsk(): void
  onMade(task: ExportTask): void
}

/**
 * The limit for one export: with 120 columns the user is told so and the first 100 are sent, with
 * exactly 100 nothing is said.
 */
const MOST_COLUMNS = 100

export function CustomerExportButton({ wanted, disabled, onAsk, onMade }: CustomerExportButtonProps) {
  const [asking, setAsking] = useState(false)
  const request = usePendingRequest({
    rule: 'standard',
    // The key comes from the pending request and goes along with the body, apart from the filters
    // and columns.
    send: (body: CustomerExport, key) => customerRequest('POST', '/customer-exports', body, key),
  })
  const { busy, unclear } = request
  async function make() {
    // Read when the user confirms, not when the dialog opens, so it includes what `onAsk` has
    // changed by then.
    const { filters, columns } = wanted
    if (!unclear && columns.length > MOST_COLUMNS) toast.info(`最多导出${MOST_COLUMNS}列，后面的列不会导出`)
    // `unclear` is the value of the render in which the button was pressed. A query sends no
    // columns, which is why the notice about the limit is left out for it.
    const outcome = await (unclear
      ? request.query()
      : request.send({ filters, columns: columns.slice(0, MOST_COLUMNS) }))
    if (outcome.state === 'refused' || outcome.state === 'unclear') return void toast.error(outcome.message)
    // Other outcomes leave the dialog open without a message.
    if (outcome.state !== 'done') return
    // Set directly: after a query, the `close` of this render would still see `unclear` as true
    // and do nothing.
    setAsking(false)
    onMade(outcome.value)
  }
  // Escape comes through here too, so the question stays until the outcome is known.
  const close = () => {
    if (!busy && !unclear) setAsking(false)
  }
  return (
    <>
      <Button
        variant="outline"
        size="sm"
        disabled={disabled}
        onClick={() => {
          onAsk()
          setAsking(true)
        }}
      >
        <Download className="icon" />
        导出
      </Button>
      <AlertDialog open={asking} onOpenChange={next => !next && close()}>
        <AlertDialogContent>
          <AlertDialogHeader>
            <AlertDialogTitle>确认导出顾客</AlertDialogTitle>
            <AlertDialogDescription>
              您确定要导出当前筛选条件下的顾客数据吗？导出可能需要一些时间，完成后您可以在导出列表中下载文件。
            </AlertDialogDescription>
          </AlertDialogHeader>
          {unclear && <p role="alert">提交结果待确认，请查询原导出请求。</p>}
          <AlertDialogFooter>
            <Button variant="outline" disabled={busy || unclear} onClick={close}>
              取消
            </Button>
            <Button busy={busy} onClick={make}>
              {busy ? '提交中…' : unclear ? '查询原导出请求' : '确认导出'}
            </Button>
          </AlertDialogFooter>
        </AlertDialogContent>
      </AlertDialog>
    </>
  )
}

/** The export tasks with their files. */
export function CustomerExports({ onBack }: { onBack(): void }) {
  // One saving state serves the whole table: its `busy` and `save` are handed to the columns.
  const saving = useExportSaving('customers')
  const list = usePagedList<ExportTask>({
    key: ['customer-exports'],
    read: offset => customerRequest('GET', `/customer-exports?offset=${offset}&limit=100`),
  })
  return (
    <section className="customer-exports">
      <PageHead
        lead={
          <Button variant="ghost" onClick={onBack}>
            <ArrowLeft className="icon" />
            顾客中心
          </Button>
        }
        title="导出任务"
      />
      <RecordTable
        label="导出任务"
        list={list}
        columns={exportColumns(saving.busy, saving.save, '已完成')}
        empty="暂无数据"
        loadingText="正在加载导出任务…"
      />
      <ListFoot {...list} />
    </section>
  )
}
