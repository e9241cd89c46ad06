/*
 * Turns a table into a CSV file in the background. Creating an export only stores a job with the
 * workspace and the request body; when the job finishes, the `rows` function given by the caller
 * reads the records, and the text is kept in the job's result. The list and the download read that
 * job back. The job kind is registered while the routes are built, before a request can create a
 * job of it.
 */
import type { PlainRecord } from '#common/checks.ts'
import type { ExportTask } from '#common/console/customers.ts'
import type { Core } from '../../core/core.ts'
import type { Job } from '../../core/jobs.ts'
import { type Route, refusal } from '../../core/route.ts'
import { type OnRequest, pageOf } from '../console-route.ts'
import type { Records, Workspace } from '../records.ts'

/** Escapes a cell, also against being run as a formula by a spreadsheet. */
function cell(value: unknown): string {
  // The apostrophe is put in before any quoting, so it ends up inside the quotes: `=A1,B1` becomes
  // `"'=A1,B1"`. A negative number gets one too; null and undefined give an empty cell.
  const text = (Array.isArray(value) ? value.join('、') : String(value ?? '')).replace(/^(?=[=+\-@\t\r])/, "'")
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}
/**
 * The leading byte order mark lets spreadsheets recognise the text as UTF-8.
 */
const csv = (rows: readonly unknown[][]) => `\uFEFF${rows.map(row => row.map(cell).join(',')).join('\r\n')}\r\n`

type Exporting = {
  kind: 'customers' | 'usage'
  /** Below the console's root; the finished file is at `<path>/<id>/download`. */
  path: '/customer-exports' | '/usage/exports'
  rows(records: Records, body: PlainRecord): unknown[][]
}

/** Tables exported in the background. They contain the data of the moment at which they are finished. */
export const exportRoutes = (
  on: OnRequest,
  { jobs, clock }: Pick<Core, 'jobs' | 'clock'>,
  recordsOf: (workspace: Workspace) => Records,
  { kind, path, rows }: Exporting,
): Route[] => {
  const name = `console_${kind}`
  const stages = [
    { stage: 'queued', label: '等待导出', ms: 1000 },
    { stage: 'writing', label: '正在导出', ms: 2500 },
  ]
  jobs.kind(name, {
    stages,
    finish({ id, request }) {
      const { workspace, body } = request as { workspace: Workspace; body: PlainRecord }
      const records = recordsOf(workspace)
      records.logChange(name, id)
      return { content: csv(rows(records, body)), completed_at: Math.floor(clock() / 1000) }
    },
  })

  function view(job: Job): ExportTask {
    const { status, progress } = jobs.view(job)
    // Times go out in whole seconds: a job made at 5400 ms has created_at 5 and, once past the
    // queue, started_at 6.
    const created_at = Math.floor(job.at / 1000)
    return {
      id: job.id,
      status,
      created_at,
      ...(status === 'failed' && { reason: '导出失败，请稍后重新导出' }),
      ...(progress.stage !== 'queued' && { started_at: created_at + 1 }),
      ...(job.end && { completed_at: Number(job.end.result?.completed_at ?? created_at + 1) }),
    }
  }
  // A user's jobs can belong to several kinds and workspaces, so the list and the download both
  // apply this test.
  const belongs = (workspace: Workspace) => (job: Job) =>
    job.kind === name && (job.request.workspace as Workspace).id === workspace.id

  return [
    on(
      'POST',
      path,
      ({ workspace, userId }, { body }) =>
        view(jobs.create({ owner: userId, kind: name, key: null, request: { workspace, body }, paid: false })),
      { create: true },
    ),
    on('GET', path, ({ workspace, userId }, { query }) => {
      const { items, total } = pageOf(jobs.list(userId).filter(belongs(workspace)).reverse(), query)
      return { items: items.map(view), total }
    }),
    on('GET', `${path}/<id>/download`, ({ workspace, userId }, { params }) => {
      const job = jobs.get(userId, params.id)
      const content = job.end?.result?.content
      // A job of another workspace and one without content yet get the same 404.
      if (!belongs(workspace)(job) || typeof content !== 'string') throw refusal(404, '导出文件不存在或尚未完成')
      return { filename: `${kind === 'usage' ? '用量' : '顾客'}-${job.id.slice(0, 8)}.csv`, content }
    }),
  ]
}
