/*
 * Shows the export tasks as a table with a way back to the customers. The paged list fetches the
 * tasks and feeds both the table and its foot, so the two agree on what has been loaded. Saving a
 * file runs beside it and reaches the rows through the columns.
 */
import { ArrowLeft } from 'lucide-react'
import type { ExportTask } from '#common/console/customers.ts'
import { Button, PageHead } from '#ui/kit/parts/index.ts'
import { ListFoot, RecordTable } from '../../shared/lists/record-table.tsx'
import { usePagedList } from '../../shared/lists/use-paged-list.ts'
import { customerRequest } from '../../shared/requests/request.ts'
import { exportColumns, useExportSaving } from '../../usage/export-list.tsx'

/** The exports that were asked for, and their files. */
export function CustomerExports({ onBack }: { onBack(): void }) {
  const saving = useExportSaving('customers')
  const list = usePagedList<ExportTask>({
    key: ['customer-exports'],
    // Pages are addressed by offset, 100 tasks at a time; the paged list decides which offset
    // comes next.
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
